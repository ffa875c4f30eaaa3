import type { Path } from '../engine'
import type { TextPoint } from '../selection/types'
import { type BlockState, childrenOf } from '../state/blockState'

export type Records = readonly BlockState[]

/** A record that holds text. */
export type TextRecord = Extract<BlockState, { readonly text: string }>

/** The indexes that lead to a record, from the top-level one down. */
export type Position = readonly number[]

/** A place in the text of a record, or in the language of a code block. */
export interface Place {
  readonly at: Position
  readonly offset: number
  readonly isLanguage?: boolean
}

export const placeOf = ({ path, offset }: TextPoint): Place => ({
  at: path.filter((key) => typeof key === 'number'),
  offset,
  isLanguage: path.at(-1) === 'lang',
})

export function pointOf({ at, offset, isLanguage }: Place): TextPoint {
  const path = at.flatMap((index, depth): Path => (depth === 0 ? [index] : ['children', index]))
  return { path: isLanguage ? [...path, 'meta', 'lang'] : [...path, 'text'], offset }
}

export const isSamePosition = (a: Position, b: Position): boolean => a.join() === b.join()

export function recordAt(records: Records, at: Position): BlockState | undefined {
  let record: BlockState | undefined
  for (const index of at) record = (record ? childrenOf(record) : records)[index]
  return record
}

export function textRecordAt(records: Records, at: Position): TextRecord {
  const record = recordAt(records, at)
  if (!record || !('text' in record)) throw new Error(`No text stands at ${at.join('.')}`)
  return record
}

/** The first or the last text of the records; null when they hold none. */
export function edgeText(records: Records, edge: 'first' | 'last'): Position | null {
  const at: number[] = []
  for (let siblings = records; ; ) {
    const index = edge === 'first' ? 0 : siblings.length - 1
    const record = siblings[index]
    if (!record) return null
    at.push(index)
    if ('text' in record) return at
    siblings = childrenOf(record)
  }
}

/** The text that follows another in the document. */
export function textAfter(records: Records, at: Position): Position | null {
  for (let depth = at.length - 1; depth >= 0; depth--) {
    const parent = recordAt(records, at.slice(0, depth))
    const siblings = parent ? childrenOf(parent) : records
    for (let index = (at[depth] ?? 0) + 1; index < siblings.length; index++) {
      const below = edgeText(siblings.slice(index, index + 1), 'first')
      if (below) return [...at.slice(0, depth), index, ...below.slice(1)]
    }
  }
  return null
}

/** A record of its own each time: records are told apart by their identity. */
export const paragraph = (text = ''): TextRecord => ({ name: 'paragraph', text })

export const withText = <Leaf extends TextRecord>(record: Leaf, text: string): Leaf => ({ ...record, text })

export const withChildren = <Container extends BlockState>(record: Container, children: Records): Container =>
  Object.assign({}, record, { children })

/** Puts records in the place of one. A container that loses all it held goes too. */
export function replaceAt(records: Records, [index = 0, ...below]: Position, replacement: Records): Records {
  const record = records[index]
  let next = replacement
  if (record && below.length > 0) {
    const children = replaceAt(childrenOf(record), below, replacement)
    next = children.length > 0 ? [withChildren(record, children)] : []
  }
  return records.slice(0, index).concat(next, records.slice(index + 1))
}

/** Where a record stands that lies in one of the top-level records from `first` to `last`. */
export function positionOf(records: Records, record: BlockState, first: number, last: number): Position {
  for (let index = Math.max(0, first); index <= last; index++) {
    const candidate = records[index]
    if (candidate === record) return [index]
    const children = candidate ? childrenOf(candidate) : []
    const below = positionOf(children, record, 0, children.length - 1)
    if (below.length > 0) return [index, ...below]
  }
  return []
}

/** Rows and cells: a table keeps its shape, whatever is taken out of it. */
export const isTablePart = ({ name }: BlockState): boolean => name === 'table.row' || name === 'table.cell'

/** The table around a cell. */
export const tableAround = (cell: Position): Position => cell.slice(0, -2)

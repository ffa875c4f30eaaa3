import { type AnyListState, type BlockState, isAnyListState, type TableState } from './blockState'
import type { Stretch } from './sourceOfRecords'

type Records = readonly BlockState[]
type LongBlock = AnyListState | TableState

/** Some items of a list, or rows of a table, with the lines that they were read from. */
interface Part {
  readonly children: Records
  readonly text: string
}

/** The children from one index to another, and the parts, from `first` to `last`, in whose place they stand. */
interface Region {
  readonly from: number
  readonly to: number
  readonly first: number
  readonly last: number
}

/**
 * Changes `text`, the lines of `source`, into those of `edited`; null when that fails. `below` is the line that follows them.
 */
type Edit = (text: string, source: BlockState, edited: BlockState, below: string | undefined) => string | null

const PART_LENGTH = 32
/** A shorter block is compared as a whole. */
const SHORTEST = 4 * PART_LENGTH

const ITEM_START = /^( *)((?:[-+*]|\d{1,9}[.)])(?:$|\t| {1,4}(?! )| ))/

const isLongBlock = (state: BlockState | undefined): state is LongBlock =>
  state !== undefined &&
  (isAnyListState(state) || state.name === 'table') &&
  state.children.length >= SHORTEST

/** The lines of a long list or table in parts, so that after an edit only the changed part is compared. */
export class LongSource {
  private static readonly known = new WeakMap<Stretch, LongSource | null>()

  /** Null for a short block, and where its items are hard to tell from one another. */
  static of(stretch: Stretch): LongSource | null {
    const known = LongSource.known.get(stretch)
    if (known !== undefined) return known
    const [block, ...others] = stretch.records
    const parts =
      isLongBlock(block) && others.length === 0 ? readParts(block, stretch.text.split('\n')) : null
    const source = parts && isLongBlock(block) ? new LongSource(block, parts) : null
    LongSource.known.set(stretch, source)
    return source
  }

  private readonly places: ReadonlyMap<BlockState | undefined, number>
  /** What was written of regions, by their last child. */
  private readonly written = new WeakMap<BlockState, { readonly edited: LongBlock; readonly text: string }>()

  private constructor(
    private readonly block: LongBlock,
    private readonly parts: readonly Part[],
  ) {
    this.places = new Map(parts.map(({ children }, index) => [children[0], index]))
  }

  /** The lines of the block as it is now, in pieces; null when it has become another kind of list. */
  edit(now: BlockState | undefined, edit: Edit): string[] | null {
    if (!isLongBlock(now) || !isSameKind(this.block, now)) return null
    // Behind a new item, all have other numbers.
    if (now.name === 'order-list' && now.children.length !== this.block.children.length) return null
    const pieces: string[] = []
    for (const region of this.regionsOf(now)) {
      const text = this.isIntact(now, region)
        ? this.parts[region.first]?.text
        : this.textOf(region, now, edit)
      if (text === null || text === undefined) return null
      if (region.from < region.to) pieces.push(pieces.length > 0 ? `\n${text}` : text)
    }
    return pieces
  }

  private isIntact({ children }: LongBlock, { from, to, first, last }: Region): boolean {
    const own = this.parts[first]?.children
    return (
      last === first + 1 &&
      own?.length === to - from &&
      own.every((child, index) => child === children[from + index])
    )
  }

  private regionsOf(now: LongBlock): Region[] {
    const regions: Region[] = []
    let [from, first] = [0, 0]
    const end = (to: number, last: number) => {
      if (to === from && last === first) return
      // What was added between two parts follows the one above it.
      const above = last === first ? regions.pop() : undefined
      regions.push({ from: above?.from ?? from, to, first: above?.first ?? first, last })
    }
    for (let index = 0; index < now.children.length; ) {
      const place = this.places.get(now.children[index]) ?? -1
      const to = index + (this.parts[place]?.children.length ?? 0)
      const part = { from: index, to, first: place, last: place + 1 }
      if (place >= first && this.isIntact(now, part)) {
        end(index, place)
        regions.push(part)
        ;[from, first] = [to, place + 1]
        index = to
      } else index++
    }
    end(now.children.length, this.parts.length)
    return regions
  }

  private textOf({ from, to, first, last }: Region, now: LongBlock, edit: Edit): string | null {
    const source = partOf(this.block, first * PART_LENGTH, last * PART_LENGTH)
    const edited = partOf(now, from, to)
    const [child] = edited.children.slice(-1)
    const known = child && this.written.get(child)
    if (known && isSamePart(known.edited, edited)) return known.text
    const lines = this.parts.slice(first, last).map(({ text }) => text)
    // Only below a header are lines read as rows.
    const header = now.name === 'table' && from > 0 ? this.header : []
    const next = this.parts[last]?.text.split('\n', 1)[0]
    const changed = edit([...header, ...lines].join('\n'), source, edited, next)
    const below = /(?:\n[ \t>]*)*$/.exec(lines.at(-1) ?? '')?.[0] ?? ''
    const text = changed === null ? null : changed.split('\n').slice(header.length).join('\n') + below
    if (child && text !== null) this.written.set(child, { edited, text })
    return text
  }

  private get header(): readonly string[] {
    return this.parts[0]?.text.split('\n').slice(0, 2) ?? []
  }
}

function readParts(block: LongBlock, lines: readonly string[]): Part[] | null {
  const { children } = block
  const starts = block.name === 'table' ? startsOfRows(lines) : startsOfItems(lines)
  if (starts.length !== children.length) return null
  const parts: Part[] = []
  for (let first = 0; first < children.length; first += PART_LENGTH)
    parts.push({
      children: children.slice(first, first + PART_LENGTH),
      text: lines.slice(starts[first], starts[first + PART_LENGTH]).join('\n'),
    })
  return parts
}

/** Below the header stand dashes. */
const startsOfRows = (lines: readonly string[]): number[] => [...lines.keys()].filter((row) => row !== 1)

/** An item begins to the left of what the one above it holds. */
function startsOfItems(lines: readonly string[]): number[] {
  const starts: number[] = []
  let content = Number.POSITIVE_INFINITY
  for (const [row, line] of lines.entries()) {
    const [, indent = '', marker = ''] = ITEM_START.exec(line) ?? []
    if (!marker || indent.length >= content) continue
    starts.push(row)
    content = indent.length + marker.length
  }
  return starts
}

/** The items or rows between two indexes as a block of their own; a table has its header, too. */
export function partOf(block: LongBlock, from: number, to: number): LongBlock {
  switch (block.name) {
    case 'table':
      return {
        ...block,
        children: [...block.children.slice(0, from && 1), ...block.children.slice(from, to)],
      }
    case 'bullet-list':
      return { ...block, children: block.children.slice(from, to) }
    case 'order-list':
      return { ...block, meta: countedFrom(block.meta, from), children: block.children.slice(from, to) }
    case 'task-list':
      return {
        ...block,
        meta: 'ordered' in block.meta ? countedFrom(block.meta, from) : block.meta,
        children: block.children.slice(from, to),
      }
  }
}

function countedFrom<Meta extends { readonly start: number }>(meta: Meta, from: number): Meta {
  return { ...meta, start: meta.start + from }
}

const withoutMarkers = (block: LongBlock): string =>
  JSON.stringify('meta' in block ? { ...block.meta, sourceMarkers: [] } : null)

const isSameKind = (a: LongBlock, b: LongBlock): boolean =>
  a.name === b.name && withoutMarkers(a) === withoutMarkers(b)

const isSamePart = (a: LongBlock, b: LongBlock): boolean =>
  a.children.length === b.children.length &&
  a.children.every((child, index) => child === b.children[index]) &&
  isSameKind(a, b)

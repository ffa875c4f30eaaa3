import type { Path } from '../engine'
import { type BlockState, childrenOf } from '../state/blockState'
import { applyOperation } from '../state/operations'
import { codePointLength } from '../utils/textDiff'
import type { TextPoint } from './types'

/**
 * Finds the caret's place in the other form of the document: a mark is put into the one form, the form is turned into
 * the other, and the mark is looked for there. Letters and digits are what Markdown leaves alone.
 */
const MARK = 'kIvOcUrSoRzZqAnChOr9x7kPvWb'

/** A place in Markdown text, as editors of plain text have it. */
export interface SourcePosition {
  /** Counted from 0. */
  readonly line: number
  /** In UTF-16 units. */
  readonly ch: number
}

export interface IndexCursor {
  readonly anchor: SourcePosition
  readonly focus: SourcePosition
}

/** The place in the blocks that `read` makes of the Markdown; null when the text has no such line. */
export function pointAtSource(
  markdown: string,
  { line, ch }: SourcePosition,
  read: (markdown: string) => readonly BlockState[],
): TextPoint | null {
  const lines = markdown.split('\n')
  const text = lines[line]
  if (text === undefined) return null
  const column = Number.isInteger(ch) ? Math.max(0, Math.min(ch, text.length)) : 0
  return findMark(read(lines.with(line, text.slice(0, column) + MARK + text.slice(column)).join('\n')))
}

function findMark(records: readonly BlockState[], path: Path = []): TextPoint | null {
  for (const [index, state] of records.entries()) {
    const place = [...path, index]
    const inText = 'text' in state ? state.text.indexOf(MARK) : -1
    if (inText >= 0) return { path: [...place, 'text'], offset: inText }
    const inLanguage = state.name === 'code-block' ? state.meta.lang.indexOf(MARK) : -1
    if (inLanguage >= 0) return { path: [...place, 'meta', 'lang'], offset: inLanguage }
    const found = findMark(childrenOf(state), [...place, 'children'])
    if (found) return found
  }
  return null
}

/** The place in the Markdown that `write` makes of the records; null when they have no such text. */
export function sourceOfPoint(
  records: readonly BlockState[],
  { path, offset }: TextPoint,
  write: (records: readonly BlockState[]) => string,
): SourcePosition | null {
  const text = textAt(records, path)
  if (text === null) return null
  const before = codePointLength(text.slice(0, offset))
  const markdown = write(applyOperation(records, [...path, { es: before ? [before, MARK] : [MARK] }]))
  const index = markdown.indexOf(MARK)
  if (index < 0) return null
  const lineStart = markdown.lastIndexOf('\n', index) + 1
  return { line: markdown.slice(0, lineStart).split('\n').length - 1, ch: index - lineStart }
}

function textAt(records: readonly BlockState[], path: Path): string | null {
  let value: unknown = records
  for (const key of path) {
    if (typeof value !== 'object' || value === null) return null
    value = Reflect.get(value, key)
  }
  return typeof value === 'string' ? value : null
}

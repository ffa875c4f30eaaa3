import type { Path } from '../engine'
import { applyOperation } from '../state/applyOperation'
import { isBlankParagraph } from '../state/blockBoundaries'
import { type BlockState, childrenOf } from '../state/blockState'
import { isBlank } from '../utils/markdown/blanks'
import { codePointLength } from '../utils/textDiff'
import { sameSpot } from './sameSpot'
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
  /** The caret is in an empty paragraph, which Markdown does not have: what is written there is to stand apart. */
  readonly isInEmptyParagraph?: true
}

/** How many lines above a place that no text stands for may lead to one. */
const REACH = 3

/** The marks that open blocks on a line, and the cells of a table. */
const OPENING_MARKS = /^(?:\s|>|\||(?:[-+*]|\(?[\da-z]{1,9}[.)]|\[[ x]\]|\[\^[^\]]*\]:)(?=\s))*/i

/** What closes a line behind its text. */
const CLOSING_MARKS = /(?<![\s|])[\s|]*$/

/**
 * The place in the records for one in the Markdown that they are read from. Where no text stands, as on a blank line or in
 * the mark of a list, it is the nearest. Null when the Markdown has no such line.
 */
export function pointAtSource(
  markdown: string,
  position: SourcePosition,
  records: readonly BlockState[],
  read: (markdown: string) => readonly BlockState[],
): TextPoint | null {
  const lines = markdown.split('\n')
  for (const { line, ch } of placesNear(lines, position)) {
    const text = lines[line] ?? ''
    const marked = lines.with(line, text.slice(0, ch) + MARK + text.slice(ch)).join('\n')
    const point = findMark(read(marked), records)
    if (point) return point
  }
  return null
}

/** Inside a mark of the syntax, a letter would make another document: then it is tried behind the mark, and further up. */
function* placesNear(lines: readonly string[], { line, ch }: SourcePosition): Generator<SourcePosition> {
  const text = lines[line]
  if (text === undefined) return
  const column = Number.isInteger(ch) ? Math.max(0, Math.min(ch, text.length)) : 0
  yield { line, ch: column }
  const textStart = OPENING_MARKS.exec(text)?.[0].length ?? 0
  if (column < textStart) yield { line, ch: textStart }
  for (const near of [...Array.from({ length: REACH + 1 }, (_, distance) => line - distance), line + 1])
    if (lines[near]?.trim()) yield { line: near, ch: lines[near].replace(CLOSING_MARKS, '').length }
}

/**
 * The place in the records for a blank line of their Markdown. Code and formulas have such lines; below all texts it is an
 * empty paragraph, which the records may still lack. Null between two texts.
 */
export function pointAtBlankLine(
  markdown: string,
  line: number,
  records: readonly BlockState[],
  read: (markdown: string) => readonly BlockState[],
): TextPoint | null {
  const lines = markdown.split('\n')
  const own = lines[line]
  if (own === undefined || !isBlank(own)) return null
  if (isBlank(lines.slice(line).join(''))) {
    const last = read([...lines.slice(0, line), '', own + MARK].join('\n')).at(-1)
    const end = isBlankParagraph(records.at(-1)) ? records.length - 1 : records.length
    if (last?.name === 'paragraph' && last.text === MARK) return { path: [end, 'text'], offset: 0 }
  }
  const point = findMark(read(lines.with(line, own + MARK).join('\n')), records)
  const text = point && textAt(records, point.path)
  return point && text !== null && isBlank(lineAt(text, point.offset)) ? point : null
}

const lineAt = (text: string, offset: number): string =>
  `${text.slice(0, offset).split('\n').at(-1)}${text.slice(offset).split('\n', 1)[0]}`

/** What is saved of a text can have other blanks, and a backslash where it would be read as syntax. */
const comparable = (text: string): string => text.replace(/[\s\\]+/g, '')

/**
 * The place in the records for the mark in their Markdown; null when the mark has made another document. Both have the same
 * texts in the same order. Only the records have empty paragraphs, and one of these can part a list that is one in the Markdown.
 */
function findMark(marked: readonly BlockState[], records: readonly BlockState[]): TextPoint | null {
  const own = textsOf(records).values()
  for (const { text } of textsOf(marked)) {
    const isFilled = !isBlank(text.replace(MARK, ''))
    let same = own.next().value
    while (isFilled && same && isBlank(same.text)) same = own.next().value
    const offset = text.indexOf(MARK)
    if (offset < 0) continue
    if (!same || offset > same.text.length) return null
    const isSame = comparable(same.text).startsWith(comparable(text.slice(0, offset)))
    return isSame ? { path: same.path, offset } : null
  }
  return null
}

/**
 * The place in the Markdown that `write` makes of the records, or in the `source` that they were read from; null when they
 * have no such text.
 */
export function sourceOfPoint(
  records: readonly BlockState[],
  { path, offset }: TextPoint,
  write: (records: readonly BlockState[]) => string,
  source?: string,
): SourcePosition | null {
  const text = textAt(records, path)
  if (text === null) return null
  const before = codePointLength(text.slice(0, offset))
  // What follows the next block does not change the place.
  const beginning = records.slice(0, Number(path[0]) + 2)
  const marked = write(applyOperation(beginning, [...path, { es: before ? [before, MARK] : [MARK] }]))
  const index = marked.lastIndexOf(MARK)
  if (index < 0) return null
  if (source === undefined) return positionAt(marked, index)
  if (isEmptyParagraph(records, path))
    return positionAt(source, lineBelow(marked.slice(0, index).trimEnd(), source))
  return positionAt(source, sameSpot(marked.slice(0, index), marked.slice(index + MARK.length), source))
}

/** Whether a place is in a top-level paragraph without a text. */
export const isEmptyParagraph = (records: readonly BlockState[], path: Path): boolean =>
  path.length === 2 && isBlankParagraph(records[Number(path[0])])

/** The offset of the line below a text or, where nothing else follows, of the last one. */
function lineBelow(text: string, source: string): number {
  if (!text) return 0
  const end = source.indexOf('\n', sameSpot(text, '\n', source))
  return end < 0 || isBlank(source.slice(end)) ? source.length : end + 1
}

function positionAt(text: string, offset: number): SourcePosition {
  let [line, lineStart] = [0, 0]
  for (let end = text.indexOf('\n'); end >= 0 && end < offset; end = text.indexOf('\n', lineStart)) {
    line++
    lineStart = end + 1
  }
  return { line, ch: offset - lineStart }
}

/** The text of a block, or the language of a code block. */
export function textAt(records: readonly BlockState[], path: Path): string | null {
  let value: unknown = records
  for (const key of path) {
    if (typeof value !== 'object' || value === null) return null
    value = Reflect.get(value, key)
  }
  return typeof value === 'string' ? value : null
}

export interface BlockText {
  readonly path: Path
  readonly text: string
}

/** The texts of the blocks, and the languages of code blocks, in their order. */
export function textsOf(records: readonly BlockState[], path: Path = []): BlockText[] {
  return records.flatMap((state, index) => {
    const place = [...path, index]
    if (!('text' in state)) return textsOf(childrenOf(state), [...place, 'children'])
    const own = { path: [...place, 'text'], text: state.text }
    const hasLanguage = state.name === 'code-block' && state.meta.type === 'fenced'
    return hasLanguage ? [{ path: [...place, 'meta', 'lang'], text: state.meta.lang }, own] : [own]
  })
}

import { HEADING_LEVELS, type HeadingLevel, toBullet } from '../../config/blockKinds'
import type { KivoOptions } from '../../config/options'
import { onOneLine, withoutBreakMark } from '../../inline/oneLine'
import type { BlockState, ListItemState } from '../../state/blockState'
import { minSpacesAfterMarker, parseListMarker, toListDelimiter } from '../../utils/listMarker'
import { commonEnd, commonStart } from '../../utils/textDiff'

/** A block made of a text that holds its syntax. */
export interface TypedBlock {
  readonly state: BlockState
  /** The lines above and below the block, where there are any. */
  readonly before?: string
  readonly after?: string
  /** Where the block's own text begins in the whole. */
  readonly start: number
}

interface ChangedText {
  readonly text: string
  /** The text from before it was typed in; undefined when it was changed in another way. */
  readonly before?: string | undefined
  /** The record of the block whose text it is. */
  readonly host: BlockState
  readonly isInListItem: boolean
}

type ShortcutOptions = Pick<KivoOptions, 'preferLooseListItem' | 'fancyLists' | 'multilineBlockquote'>

type Kind = 'bullet' | 'task' | 'ordered' | 'heading' | 'underline' | 'quote' | 'code' | 'rule'

/** The box that makes a task of a list item, with what is between its brackets. No file keeps empty lines before it. */
export const TASK_MARKER = /^(?:[ \t]*\n)* {0,3}\[([x ])\] {1,4}/i

/** The syntax of each kind. On one line the first that fits counts, and the first line that has any. */
const SYNTAX: readonly (readonly [Kind, RegExp])[] = [
  ['bullet', /^ {0,3}([*+-]) {1,4}/],
  ['task', TASK_MARKER],
  ['ordered', /^ {0,3}(\d{1,9})([.)]) {1,4}/],
  ['heading', /^ {0,3}(#{1,6})(?=[ \t]|$)/],
  ['underline', /(?<!^)\n {0,3}(?:={3,}|-{3,})(?: *$| +(?=\n))/],
  ['quote', /^ {0,3}>(?=.) */],
  ['code', /^ {4}/],
  ['rule', /^ {0,3}(?:\* *\* *\*|- *- *-|_ *_ *_)[ *_-]*$/],
]

/** These stand at the start of a text, or are made of all of it. */
const OF_WHOLE_TEXT: ReadonlySet<Kind> = new Set(['task', 'underline', 'code'])

const FANCY_MARKER = /^ {0,3}(\((?:[a-z\d]+|#)\)|(?:[a-z]+|#)[.)])( {1,4})/i

/** The end of a line, if the next one may open a block. */
const BEFORE_OPENING = /\n(?= {0,3}[-*+_#>\d])/g

/** A line that opens a block. */
interface Opening {
  readonly kind: Kind
  readonly marker: RegExpExecArray
  /** Where the line begins. */
  readonly start: number
}

/**
 * What a text has become by the syntax that it holds now: another block, a task of the list that it stands in, or a plain
 * paragraph. Null when it is what its block is already.
 */
export function typedBlock(
  changed: ChangedText,
  options: ShortcutOptions,
): TypedBlock | 'task' | 'paragraph' | null {
  const { text, host } = changed
  const opening = findOpening(changed)
  switch (opening?.kind) {
    case 'bullet':
    case 'ordered':
      return list(text, opening, options)
    case 'rule':
      if (/^(?: *\*)+ *$|^(?: *-)+ *$|^(?: *_)+ *$/.test(opening.marker[0]))
        return host.name === 'thematic-break'
          ? null
          : ofLine(text, opening, (line) => ({ name: 'thematic-break', text: line }))
  }
  const fancy = options.fancyLists && host.name === 'paragraph' ? fancyList(changed, options) : null
  if (fancy) return fancy

  switch (opening?.kind) {
    case 'task':
      return host.name === 'paragraph' ? 'task' : 'paragraph'
    case 'heading':
      return heading(text, opening, host)
    case 'underline':
      return underlinedHeading(text, opening, host)
    case 'quote':
      // A fence of such marks is being typed.
      return options.multilineBlockquote && /^ {0,3}>+$/.test(text) ? 'paragraph' : quote(text, opening, host)
    case 'code':
      return indentedCode(text)
    default:
      return 'paragraph'
  }
}

function findOpening(changed: ChangedText): Opening | null {
  const { text } = changed
  for (const start of linesThatMayOpen(text)) {
    const lineEnd = text.indexOf('\n', start)
    const line = text.slice(start, lineEnd < 0 ? undefined : lineEnd)
    for (const [kind, pattern] of SYNTAX) {
      const isOfWholeText = OF_WHOLE_TEXT.has(kind)
      const marker = isOfWholeText && start > 0 ? null : pattern.exec(isOfWholeText ? text : line)
      if (marker && (start === 0 || interruptsParagraph(kind, marker, line, changed)))
        return { kind, marker, start }
    }
  }
  return null
}

/** Whether what a text opens a block with has come, or become another, since it was `before`. */
export function isMarkerChanged(changed: ChangedText & { readonly before: string }): boolean {
  const { text, before } = changed
  const opening = findOpening(changed)
  const source = opening?.marker[0] ?? FANCY_MARKER.exec(text)?.[0] ?? ''
  // The blank behind the marks makes a heading of them. One that is there only because a word was deleted does not.
  const blank = opening?.kind === 'heading' && text.length > before.length ? 1 : 0
  const end = (opening ? opening.start + opening.marker.index : 0) + source.length + blank
  // Of code, the blanks are all of it.
  const start = end - blank - (source.trimStart() || source).length
  const first = commonStart(before, text, Math.min(before.length, text.length))
  const last = text.length - commonEnd(before, text, Math.min(before.length, text.length) - first)
  return first < end && last > start
}

/** Where the first line begins, and those further down that begin like a block. */
function* linesThatMayOpen(text: string): Generator<number> {
  yield 0
  for (const { index } of text.matchAll(BEFORE_OPENING)) yield index + 1
}

/**
 * Below the first line of a paragraph, "1986. What a year" is no list unless somebody means it to be: the marker has just
 * been typed.
 */
function interruptsParagraph(
  kind: Kind,
  marker: RegExpExecArray,
  line: string,
  { text, before }: ChangedText,
): boolean {
  if (kind !== 'bullet' && kind !== 'ordered') return true
  const isPlain = kind === 'ordered' && marker[1] !== '1'
  return (
    (!isPlain && line.length > marker[0].length) ||
    (before !== undefined && countMarkers(text) > countMarkers(before))
  )
}

const linesAbove = (text: string, start: number): string =>
  start > 0 ? withoutBreakMark(text.slice(0, start - 1)) : ''

const countMarkers = (text: string): number => text.match(/^ {0,3}(?:\d{1,9}[.)]|[*+-]) {1,4}/gm)?.length ?? 0

const oneItem = (text: string): readonly ListItemState[] => [
  { name: 'list-item', children: [{ name: 'paragraph', text }] },
]

function list(text: string, { kind, marker, start }: Opening, options: ShortcutOptions): TypedBlock {
  const textStart = start + marker[0].length
  const children = oneItem(text.slice(textStart))
  const loose = options.preferLooseListItem
  const [, first = '', delimiter] = marker
  const state: BlockState =
    kind === 'ordered'
      ? {
          name: 'order-list',
          meta: { start: Number(first), loose, delimiter: toListDelimiter(delimiter) },
          children,
        }
      : {
          name: 'bullet-list',
          meta: { marker: toBullet(first), loose },
          children,
        }
  return { state, before: linesAbove(text, start).trim(), start: textStart }
}

/** A list counted with letters, roman numerals or "#", or with its numbers in parentheses. */
function fancyList({ text, isInListItem }: ChangedText, options: ShortcutOptions): TypedBlock | null {
  const [prefix = '', written = '', blanks = ''] = FANCY_MARKER.exec(text) ?? []
  const marker = parseListMarker(written)
  const rest = text.slice(prefix.length)
  if (!marker || blanks.length < minSpacesAfterMarker(marker, rest) || (isInListItem && marker.value !== 1))
    return null
  const { value, style, delimiter } = marker
  const meta = {
    loose: options.preferLooseListItem,
    start: value,
    delimiter,
    ...(style !== 'decimal' && { style }),
  }
  return { state: { name: 'order-list', meta, children: oneItem(rest) }, start: prefix.length }
}

/** The opening line as a block, between the lines around it. */
function ofLine(text: string, { start }: Opening, toState: (line: string) => BlockState): TypedBlock {
  const lineEnd = text.indexOf('\n', start)
  const end = lineEnd < 0 ? text.length : lineEnd
  return {
    state: toState(lineEnd < 0 ? text.slice(start) : withoutBreakMark(text.slice(start, end))),
    before: linesAbove(text, start),
    after: text.slice(end + 1),
    start,
  }
}

const levelOf = (signs: string): HeadingLevel => HEADING_LEVELS[signs.length - 1] ?? 1

function heading(text: string, opening: Opening, host: BlockState): TypedBlock | null {
  const level = levelOf(opening.marker[1] ?? '#')
  if (host.name === 'atx-heading' && host.meta.level === level) return null
  return ofLine(text, opening, (line) => ({ name: 'atx-heading', meta: { level }, text: line }))
}

function underlinedHeading(text: string, { marker }: Opening, host: BlockState): TypedBlock | null {
  const underline = marker[0].slice(1)
  const level = underline.includes('=') ? 1 : 2
  if (host.name === 'setext-heading' && host.meta.level === level) return null
  return {
    state: {
      name: 'setext-heading',
      meta: { level },
      syntax: { underline },
      text: text.slice(0, marker.index),
    },
    after: text.slice(marker.index + marker[0].length + 1),
    start: 0,
  }
}

function quote(text: string, { marker, start }: Opening, host: BlockState): TypedBlock {
  const textStart = start + marker[0].length
  const quoted = text.slice(textStart)
  const signs = host.name === 'atx-heading' ? /^ {0,3}(#{1,6})(?=[ \t]|$)/.exec(quoted)?.[1] : undefined
  const child: BlockState =
    host.name === 'setext-heading'
      ? { ...host, text: quoted }
      : signs
        ? { name: 'atx-heading', meta: { level: levelOf(signs) }, text: onOneLine(quoted, ' ') }
        : { name: 'paragraph', text: quoted }
  return {
    state: { name: 'block-quote', children: [child] },
    before: linesAbove(text, start),
    start: textStart,
  }
}

function indentedCode(text: string): TypedBlock {
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !line.startsWith('    '))
  const code = end < 0 ? lines : lines.slice(0, end)
  return {
    state: {
      name: 'code-block',
      meta: { type: 'indented', lang: '' },
      text: code.map((line) => line.slice(4)).join('\n'),
    },
    after: end < 0 ? '' : lines.slice(end).join('\n'),
    start: 4,
  }
}

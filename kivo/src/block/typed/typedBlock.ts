import { HEADING_LEVELS } from '../../config/blockKinds'
import type { KivoOptions } from '../../config/options'
import { withoutBreakMark } from '../../inline/oneLine'
import type { BlockState } from '../../state/blockState'
import { listTokenToState } from '../../state/listTokenToState'
import { CODE_INDENT } from '../../utils/indentation'
import { BlockLexer, mayBeginBlock } from '../../utils/markdown/blockLexer'
import { datesAsText } from '../../utils/markdown/dates'
import type { BlockToken } from '../../utils/markdown/tokens'
import { lineBounds } from '../../utils/range'

/** The box that makes a task of a list item, with what is between its brackets. No file keeps empty lines before it. */
export const TASK_MARKER = /^(?:[ \t]*\n)* {0,3}\[([x ])\] {1,4}/i

/** The block that a line of a text begins, with the lines around it. */
export interface TypedBlock {
  readonly state: BlockState
  readonly before: string
  readonly after: string
  /** Where the block's own text begins in the whole. */
  readonly start: number
  /** The marker of an item, or ">". Blocks of other kinds have none: they hold no lines but their own. */
  readonly mark?: string
}

/** Whose text it is, and whether that stands directly in an item. */
interface Place {
  readonly host: BlockState
  readonly isInItem: boolean
}

interface Line extends Place {
  readonly source: string
  readonly text: string
  readonly start: number
  /** The lines above and below it. */
  readonly before: string
  readonly after: string
  readonly options: KivoOptions
  readonly read: (source: string) => BlockToken | undefined
}

/** Marks stand at the start of a line, which may be long. */
const LONGEST_MARK = 1000
/** What begins a block while it is written, but none for the reader by itself: the margin of code, and a box. */
const OTHER_MARKS = /^(?: {4}| {0,3}\[)/
const FENCE = /^[ \t]*(?:`{3}|~{3})/m

/** The next word of a line. What holds a text begins with that: "-" and ">" may still become something else. */
const WORD = 'x'

/**
 * The blocks that a line becomes while it is written: the first that takes it. Fences, tables, HTML and the like come at Enter, or
 * when their text is left.
 */
const TYPED = [underlinedHeading, task, rule, list, quote, indentedCode, heading] as const

/** The block that a line of a text is read as while its author writes in it; null for text. */
export function typedBlock(
  text: string,
  place: number,
  around: Place,
  options: KivoOptions,
): TypedBlock | null {
  const [start, end] = lineBounds(text, place)
  const head = text.slice(start, Math.min(end, start + LONGEST_MARK))
  if (!mayBeginBlock(head, options.fancyLists) && !OTHER_MARKS.test(head)) return null
  const before = start > 0 ? withoutBreakMark(text.slice(0, start - 1)) : ''
  const after = text.slice(end + 1)
  const read = (source: string): BlockToken | undefined => new BlockLexer(source, options).tokens().at(-1)
  // Code whose author types line breaks is text until it is left.
  if (FENCE.test(before) && read(`${before}\n${WORD}`)?.type === 'code') return null
  const line: Line = { ...around, source: text.slice(start, end), text, start, before, after, options, read }
  for (const become of TYPED) {
    const typed = become(line)
    if (typed) return typed
  }
  return null
}

/** Three marks below a text, such as "---", make a heading of it. One or two may still become a list. */
function underlinedHeading({ text, start, source, after, read }: Line): TypedBlock | null {
  const isBelowText = start > 0 && text.slice(...lineBounds(text, start - 1)).trim() !== ''
  const token = isBelowText && /[-=]{3}/.test(source) ? read(`${WORD}\n${source}`) : undefined
  if (token?.type !== 'heading') return null
  const meta = { level: token.depth === 1 ? 1 : 2 } as const
  const title = text.slice(0, start - 1)
  const state = { name: 'setext-heading', meta, syntax: { underline: source }, text: title } as const
  return { state, before: '', after, start: 0 }
}

function task({ host, isInItem, text }: Line): TypedBlock | null {
  const [box, mark] = (isInItem && host.name === 'paragraph' && TASK_MARKER.exec(text)) || []
  if (!box) return null
  const state = { name: 'task-list-item', meta: { checked: mark !== ' ' }, children: [] } as const
  return { state, before: '', after: '', start: box.length }
}

/** "* * *" is a list, unless it is a rule already. */
function rule({ host, source, before, after, start, read }: Line): TypedBlock | null {
  const isRule =
    read(source)?.type === 'hr' && (host.name === 'thematic-break' || read(source + WORD)?.type !== 'list')
  const text = after ? withoutBreakMark(source) : source
  return isRule ? { state: { name: 'thematic-break', text }, before, after, start } : null
}

/** Whether an item or a quote is begun on an empty line with others below it: it does not take these in. */
const beginsAbove = (after: string, line: string): boolean => after !== '' && line.trim() === ''

/** In an item or below a text, a word or a number in parentheses is rarely meant as a marker. */
function list(line: Line): TypedBlock | null {
  const { host, text, source, start, before, after, isInItem, options, read } = line
  const token = read(source + WORD)
  const written = read(source)
  if (token?.type !== 'list' || (written?.type === 'list' && datesAsText(written))) return null
  if (token.delimiter && (start > 0 || (isInItem && token.start !== 1))) return null
  const [marked = '', mark] = /^ *(\S+) {1,4}/.exec(source) ?? []
  const textStart = start + marked.length
  const isAlone = beginsAbove(after, text.slice(textStart, start + source.length))
  const items = token.items.map(({ orderMarker: _, ...item }) => item)
  const state = listTokenToState({ ...token, loose: options.preferLooseListItem, items }, () => [
    heldIn(host, isAlone ? '' : text.slice(textStart), options),
  ])
  return { state, before: before.trim(), after: isAlone ? after : '', start: textStart, mark }
}

/** What is left of a line behind the mark of an item or a quote. A heading stays one there. */
function heldIn(host: BlockState, text: string, options: KivoOptions): BlockState {
  if (host.name === 'setext-heading') return { ...host, text }
  const inside = host.name === 'atx-heading' ? typedBlock(text, 0, { host, isInItem: false }, options) : null
  return inside?.state.name === 'atx-heading' ? inside.state : { name: 'paragraph', text }
}

/** A line of nothing but ">" is text so far: it may still become ">>>", the fence of a quote. */
function quote({ host, text, source, start, before, after, options, read }: Line): TypedBlock | null {
  const isMark = options.multilineBlockquote ? /^ *>+$/ : /^ *>$/
  if (read(source)?.type !== 'blockquote' || isMark.test(source)) return null
  const textStart = start + (/^ *> */.exec(source)?.[0].length ?? 0)
  const isAlone = beginsAbove(after, text.slice(textStart, start + source.length))
  const child = heldIn(host, isAlone ? '' : text.slice(textStart), options)
  const state = { name: 'block-quote', children: [child] } as const
  return { state, before, after: isAlone ? after : '', start: textStart, mark: '>' }
}

/** The first lines of a text, as far as they begin with the margin of code. */
function indentedCode({ text, start }: Line): TypedBlock | null {
  const margin = ' '.repeat(CODE_INDENT)
  if (start > 0 || !text.startsWith(margin)) return null
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !line.startsWith(margin))
  const code = end < 0 ? lines : lines.slice(0, end)
  const state = {
    name: 'code-block',
    meta: { type: 'indented', lang: '' },
    text: code.map((line) => line.slice(CODE_INDENT)).join('\n'),
  } as const
  return { state, before: '', after: end < 0 ? '' : lines.slice(end).join('\n'), start: CODE_INDENT }
}

/** Beside other lines, marks without a blank behind them are text so far: a number of an issue may follow. */
function heading({ source, before, after, start, read }: Line): TypedBlock | null {
  const token = read(source)
  if (token?.type !== 'heading' || ((before || after) && /^ *#+$/.test(source))) return null
  const text = after ? withoutBreakMark(source) : source
  const meta = { level: HEADING_LEVELS[token.depth - 1] ?? 6 }
  return { state: { name: 'atx-heading', meta, text }, before, after, start }
}

import { parseFenceLine } from '../fence'
import { CODE_INDENT } from '../indentation'
import type { BlockLine } from './blockLine'
import { htmlBlockRule } from './htmlBlocks'
import type { BlockOfLines, NewBlock } from './openBlocks'
import type { CodeToken, HtmlToken, MathBlockToken, ParagraphToken } from './tokens'

export function indentedCode(line: BlockLine): BlockOfLines {
  const codeLine = (next: BlockLine) => {
    next.skipBlanks(CODE_INDENT)
    return next.rest
  }
  const token: CodeToken = {
    type: 'code',
    raw: '',
    codeBlockStyle: 'indented',
    lang: '',
    text: codeLine(line),
  }
  // Blank lines belong to the code only between others.
  let blankLines = ''
  const takes = (next: BlockLine) => {
    if (next.isBlank) blankLines += `\n${codeLine(next)}`
    else if (next.indent < CODE_INDENT) return false
    else {
      token.text += `${blankLines}\n${codeLine(next)}`
      blankLines = ''
    }
    return true
  }
  return { kind: 'verbatim', token, takes }
}

export function fencedCode(line: BlockLine, hasMath: boolean): BlockOfLines | null {
  const fence = parseFenceLine(line.text)
  if (!fence) return null
  const { fenceChar, fenceLength } = fence
  const lang = fence.info.trim()
  const token: CodeToken | MathBlockToken =
    hasMath && lang === 'math'
      ? { type: 'multiplemath', raw: '', text: '', displayMode: true, mathStyle: 'gfm' }
      : { type: 'code', raw: '', text: '', codeBlockStyle: 'fenced', lang, fenceChar, fenceLength }

  const { indent } = line
  const closingFence = new RegExp(`^\\${fenceChar}{${fenceLength},}[ \\t]*$`)
  let lineCount = 0
  let isClosed = false
  const takes = (next: BlockLine) => {
    if (isClosed) return false
    isClosed = next.indent < CODE_INDENT && closingFence.test(next.text)
    if (isClosed) return true
    next.skipBlanks(indent)
    token.text += lineCount++ > 0 ? `\n${next.rest}` : next.rest
    return true
  }
  return { kind: 'verbatim', token, takes }
}

export function htmlBlock(line: BlockLine): BlockOfLines | null {
  const rule = htmlBlockRule(line.text)
  if (!rule) return null
  const token: HtmlToken = { type: 'html', raw: '', text: line.indentedText }
  let isClosed = rule.end?.test(line.text) ?? false
  const takes = (next: BlockLine) => {
    if (isClosed || (!rule.end && next.isBlank)) return false
    token.text += `\n${next.rest}`
    isClosed = rule.end?.test(next.text) ?? false
    return true
  }
  return { kind: 'verbatim', token, takes }
}

/** The mark of a code or a formula that a text leaves open, where `open` was open before it; empty if none is. */
export function openMarkBehind(text: string, open = ''): string {
  let mark = open
  for (const [found] of text.matchAll(/\\[\s\S]|`+|\${2,}/g))
    if (mark) mark = found === mark ? '' : mark
    else if (found === '$$' || found.startsWith('`')) mark = found
  return mark
}

/** Behind an odd number of backslashes, the mark is text. */
export const FORMULA_END = /(?<=(?:^|[^\\])(?:\\\\)*)\$\$/

/** A formula between the marks "$" or "$$", which may stand beside its first and its last line. */
export function mathBlock(line: BlockLine, lastRow: number): NewBlock {
  const displayMode = line.text.startsWith('$$')
  const text = line.text.replace(/^\$+/, '')
  const token: MathBlockToken = {
    type: 'multiplemath',
    raw: '',
    text: `${text}\n`,
    displayMode,
    mathStyle: '',
  }
  const takes = (next: BlockLine) => {
    if (next.row < lastRow) token.text += `${next.rest}\n`
    else if (next.row === lastRow) token.text = (token.text + next.rest.replace(/\$\$?\s*$/, '')).trim()
    return next.row <= lastRow
  }
  return { kind: 'verbatim', token, takes, lastRow }
}

/** The source down to a row as one paragraph, blank lines and all. */
export const plainBlock = (line: BlockLine, lastRow: number): NewBlock =>
  linesDownTo(lastRow, { type: 'paragraph', raw: '', text: line.text })

/** Lines with a merge conflict, which is solved in them as in any text editor. */
export const conflict = (line: BlockLine, lastRow: number): NewBlock =>
  linesDownTo(lastRow, { type: 'code', raw: '', codeBlockStyle: 'conflict', lang: '', text: line.rest })

function linesDownTo(lastRow: number, token: ParagraphToken | CodeToken): NewBlock {
  const takes = (next: BlockLine) => {
    if (next.row <= lastRow) token.text += `\n${next.rest}`
    return next.row <= lastRow
  }
  return { kind: 'verbatim', token, takes, lastRow }
}

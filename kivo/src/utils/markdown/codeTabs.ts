import type { Token, Tokens } from 'marked'
import { expandTabs } from '../indentation'
import { trimBlankEnd } from './blanks'
import {
  codeContent,
  footnoteContent,
  fromFirstText,
  itemContent,
  quoteContent,
  type SourceLine,
  textLines,
  withSpaces,
} from './sourceLine'

const LINE_WITH_TAB = /^[^\t\n]+\t.*/gm
/** Blanks and the markers of quotes and lists at the start of a line. */
const LINE_START = /^(?:[ \t>]|[*+-](?=[ \t])|\d{1,9}[.)](?=[ \t]))+/
/**
 * The same text with spaces for the tabs that stand between the markers of a line and its text. The lexer forgets at which
 * column the content of a list or a quote begins, and so how wide a tab is there.
 */
export const withoutTabsBehindMarkers = (text: string): string =>
  text.replace(LINE_WITH_TAB, (line) => {
    const start = LINE_START.exec(line)?.[0] ?? ''
    // Spaces at the end of a line could be read as a line break.
    const end = start.length < line.length ? start.length : trimBlankEnd(line).length
    return expandTabs(line.slice(0, end)) + line.slice(end)
  })

/**
 * Gives the blocks read from `source` their lines back as `original` has them. The lexer writes tabs at the start of a line
 * as spaces wherever a list or a quote holds the line, in the middle of code too.
 */
export const restoreCodeTabs = (tokens: readonly Token[], source: string, original: string): void =>
  restoreTokens(
    tokens,
    source,
    original.split('\n').map((text) => ({ text, column: 0 })),
  )

/** `lines` are the document's own for the lines of `source`, from which the tokens were cut. */
function restoreTokens(tokens: readonly Token[], source: string, lines: readonly SourceLine[]): void {
  let offset = 0
  let line = 0
  for (const token of tokens) {
    const start = source.indexOf(token.raw, offset)
    if (start < 0) continue
    line += countNewlines(source, offset, start)
    const lastLine = line + countNewlines(token.raw)
    offset = start + token.raw.length
    restoreToken(token, lines.slice(line, lastLine + 1))
    line = lastLine
  }
}

function restoreToken(token: Token, lines: readonly SourceLine[]): void {
  switch (token.type) {
    case 'list':
      restoreTokens(token.items, token.raw, lines)
      break
    case 'list_item':
      restoreTokens(token.tokens ?? [], textWithBox(token), itemContent(lines))
      break
    case 'blockquote':
    case 'githubAlert':
      restoreTokens(token.tokens ?? [], token.text, lines.map(quoteContent))
      break
    case 'multilineBlockquote':
      restoreTokens(token.tokens ?? [], token.text, lines.slice(1))
      break
    case 'footnote':
      restoreTokens(token.tokens ?? [], token.text, footnoteContent(lines))
      break
    case 'hr':
    case 'heading':
      token.raw = restoreText(token.raw, lines.map(withSpaces))
      break
    case 'paragraph':
    case 'text':
    case 'def': {
      if ('pre' in token && token.pre) break
      const [first, ...others] = lines.map(withSpaces)
      token.raw = restoreText(token.raw, first ? [first, ...textLines(others)] : [])
      break
    }
    case 'code':
      token.text = restoreText(token.text, codeContent(token.codeBlockStyle === 'indented', lines))
      break
    case 'html':
      token.text = restoreText(token.text, [...lines.slice(0, 1).map(withSpaces), ...lines.slice(1)])
      break
    case 'multiplemath':
      token.text = restoreText(token.text, fromFirstText(lines.slice(1))).trim()
      break
  }
}

/** The library takes the box of a task from the text of its item and makes a token of it, first or in the first one. */
function textWithBox({ text, tokens = [] }: Tokens.Generic): string {
  const [first] = tokens
  const box = first?.type === 'paragraph' ? first.tokens?.[0] : first
  return box?.type === 'checkbox' ? box.raw + text : text
}

const withoutBlanks = (line: string) => line.replace(/[ \t]+/g, '')

/** `line` as it is in the document but for blanks at its end, which the lexer drops at the end of a list. */
const restoreLine = (line: string, original: string | undefined): string =>
  original !== undefined && withoutBlanks(original) === withoutBlanks(line)
    ? trimBlankEnd(original) + line.slice(trimBlankEnd(line).length)
    : line

const restoreText = (text: string, lines: readonly SourceLine[]): string =>
  text
    .split('\n')
    .map((line, index) => restoreLine(line, lines[index]?.text))
    .join('\n')

export function countNewlines(source: string, start = 0, end = source.length): number {
  let count = 0
  for (let at = source.indexOf('\n', start); at >= 0 && at < end; at = source.indexOf('\n', at + 1)) count++
  return count
}

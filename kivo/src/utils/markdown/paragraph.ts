import { Lexer } from 'marked'
import { trimBlankEnd } from './blanks'

/** Indentation that keeps a line in the paragraph above it, whatever the line begins with. */
export const PROTECTION = '    '

const DELIMITER_ROW = /^ {0,3}(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/

/** Whether a line, put below the text of a paragraph, is more of that text. */
export function continuesParagraph(line: string): boolean {
  const lines = `-\n${line}`
  return Lexer.rules.block.gfm.paragraph.exec(lines)?.[0].length === lines.length
}

/** Whether a line that should go on with a paragraph would do something else at the start of its line. */
export const beginsBlock = (line: string): boolean =>
  /^(?:=+|-+)[ \t]*$/.test(line) || !continuesParagraph(line)

/**
 * The text of a paragraph as it stands in the source. The indentation of its further lines is kept: it belongs to code
 * and tags that go on there, and keeps what looks like a heading or a list from being one.
 */
export function paragraphText({ raw }: { raw: string }): string {
  const text = trimBlankEnd(raw).replace(/^[ \t]+/, '')
  if (!/\n {0,3}[-=|:][-=|: \t]*(?:\n|$)/.test(text)) return text
  return text
    .split('\n')
    .map((line, index, lines) =>
      index > 0 && isLazy(line, lines[index - 1] ?? '') ? PROTECTION + line : line,
    )
    .join('\n')
}

/**
 * An underline or a row of delimiters that has made no heading or table, because it merely continued the text of a quote
 * or a list item from outside, would make one where the text is written.
 */
const isLazy = (line: string, above: string) =>
  /^ {0,3}(?:=+|-+)[ \t]*$/.test(line) ||
  (/[|:]/.test(line) && DELIMITER_ROW.test(line) && countCells(above) === countCells(line))

/** A pipe at either end of a row holds no cell, an escaped one ends none. */
const countCells = (row: string) =>
  row
    .replace(/\\\|/g, '')
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

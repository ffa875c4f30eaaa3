import type { HeadingLevel } from '../../config/blockKinds'

/** A selection's surroundings in a heading that is split there. */
interface SplitHeading {
  readonly head: string
  readonly tail: string
  /** What closes the line, such as " ##", when it belongs to neither side. */
  readonly suffix: string
}

const OPENING = /^ {0,3}#{1,6}(?:[ \t]+|$)/
const CLOSING = /(?:^|(?<![ \t])[ \t]+)#+$/

/** The length of the "#" run with the blanks on both sides; 0 for a text that is no heading line. */
export const atxHeadingPrefixLength = (line: string): number => OPENING.exec(line)?.[0].length ?? 0

/**
 * Where the title stands in a heading line: between the "#" marks. Without closing ones, a blank at its end belongs to it:
 * somebody has just typed that.
 */
export function atxHeadingBodyRange(line: string): { readonly start: number; readonly end: number } {
  const start = atxHeadingPrefixLength(line)
  const title = line.slice(start)
  const isClosed = start > 0 && CLOSING.test(title.trimEnd())
  return { start, end: start + (isClosed ? title.trimEnd().replace(CLOSING, '').trimEnd() : title).length }
}

/** The title of a heading line; a text that is no heading line is returned as it is. */
export function atxHeadingBody(line: string): string {
  const { start, end } = atxHeadingBodyRange(line)
  return line.slice(start, end)
}

/** A text as a title, or as the end of one: marks that would close the line are written as text. */
export const asTitle = (text: string): string => text.replace(/(^|[ \t])(#+[ \t]*)$/, '$1\\$2')

/** The title of a heading line as any other text: there, marks at its end close nothing. */
export const titleAsText = (line: string): string => atxHeadingBody(line).replace(/([ \t])\\(#+)$/, '$1$2')

/** Splits a heading line at a selection. One within the title leaves the closing marks to the heading. */
export function splitAtxHeading(line: string, start: number, end: number): SplitHeading {
  const head = line.slice(0, start)
  const body = atxHeadingBodyRange(line)
  return start >= body.start && end <= body.end
    ? { head, tail: line.slice(end, body.end), suffix: line.slice(body.end) }
    : { head, tail: line.slice(end), suffix: '' }
}

/** The line as a heading of another level, otherwise as it is written; a plain text becomes the title. */
export function changeAtxHeadingLevel(line: string, level: HeadingLevel): string {
  const marks = '#'.repeat(level)
  return atxHeadingPrefixLength(line) > 0 ? line.replace(/#+/, marks) : `${marks} ${line}`
}

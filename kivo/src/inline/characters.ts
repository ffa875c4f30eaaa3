import { isHighSurrogate, isLowSurrogate } from '../utils/textDiff'

/** A space or a tab. */
export const isBlank = (character: string | undefined): boolean => character === ' ' || character === '\t'

/** Where a text ends without the blanks at its end. */
export function trimmedEnd(text: string): number {
  let end = text.length
  while (isBlank(text[end - 1])) end--
  return end
}

/** Cuts the run of backslashes that ends a text off it. */
export function splitBackslashes(text: string): [text: string, run: string] {
  let end = text.length
  while (text[end - 1] === '\\') end--
  return [text.slice(0, end), text.slice(end)]
}

/** The whole character that ends at `index`; a line feed at the start of the text. */
export function codePointBefore(text: string, index: number): string {
  if (index === 0) return '\n'
  const isPair = isLowSurrogate(text.charCodeAt(index - 1)) && isHighSurrogate(text.charCodeAt(index - 2))
  return text.slice(index - (isPair ? 2 : 1), index)
}

/** The whole character that starts at `index`; a line feed at the end of the text. */
export function codePointAfter(text: string, index: number): string {
  const code = text.codePointAt(index)
  return code === undefined ? '\n' : String.fromCodePoint(code)
}

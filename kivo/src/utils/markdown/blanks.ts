/** What Markdown counts as blank; other white space is text. */
const isBlankCharacter = (character: string | undefined) =>
  character === ' ' || character === '\t' || character === '\n'

export const isBlank = (text: string): boolean => !/[^ \t\n]/.test(text)

/**
 * Where the blanks before `end` begin. Unlike a pattern, this does not look at every run of blanks inside the text as often
 * as the run is long.
 */
export function blankEnd(text: string, end = text.length): number {
  let start = end
  while (isBlankCharacter(text[start - 1])) start--
  return start
}

export const trimBlankEnd = (text: string): string => text.slice(0, blankEnd(text))
export const trimBlankStart = (text: string): string => text.replace(/^[ \t\n]+/, '')
/** Without blank lines at its start. Where there are none, the first line keeps its indentation. */
export const withoutBlankStart = (text: string): string => text.replace(/^[ \t\n]*\n[ \t]*/, '')
export const trimBlanks = (text: string): string => trimBlankEnd(trimBlankStart(text))

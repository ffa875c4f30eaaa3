/** What Markdown takes for nothing; other white space is text. */
const isBlankCharacter = (character: string | undefined) =>
  character === ' ' || character === '\t' || character === '\n'

export const isBlank = (text: string): boolean => !/[^ \t\n]/.test(text)

/** Unlike a pattern, this does not look at every run of blanks inside the text as often as the run is long. */
export function trimBlankEnd(text: string): string {
  let end = text.length
  while (isBlankCharacter(text[end - 1])) end--
  return text.slice(0, end)
}

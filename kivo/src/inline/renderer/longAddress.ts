import { type Child, element } from './element'

const LONG = 10_000
const LONG_WORD = new RegExp(`(?<![!-~])[!-~]{${LONG}}`)
/** Stays in the line in which it begins. */
const HEAD = 60
const MOST_MARKS = 1000
const MANY_MARKS = new RegExp(`(?<!\\p{M})\\p{M}{${MOST_MARKS}}`, 'u')
const PART = new RegExp(`[^]{1,${MOST_MARKS}}`, 'gu')
const PASSAGE = /[\s\S]{1,4000}/g
/** How many characters a line may have, to guess a height. */
const LINE = 70

/** The browser takes seconds to break one into lines where each letter has a place of its own beside the next. */
export const hasLongWord = (text: string): boolean => text.length >= LONG && LONG_WORD.test(text)

/** The browser takes seconds to shape thousands of accents on one letter, unless they stand in isolated parts. */
export function withMarksApart(text: string): readonly Child[] {
  if (text.length < MOST_MARKS || !MANY_MARKS.test(text)) return [text]
  return (text.match(PART) ?? []).map((part) => element('bdi', '', [part]))
}

/** An address of megabytes, as that of a picture that it holds, stands in parts, and the browser skips those out of sight. */
export function inPassages(text: string): readonly Child[] {
  if (!hasLongWord(text)) return withMarksApart(text)
  const passages = text.slice(HEAD).match(PASSAGE) ?? []
  return [
    text.slice(0, HEAD),
    ...passages.map((part) => {
      const passage = element('span', 'pk-passage', [part])
      passage.style.contentVisibility = 'auto'
      passage.style.containIntrinsicSize = `auto none auto ${Math.ceil(part.length / LINE)}lh`
      return passage
    }),
  ]
}

import { type Child, element } from './element'
import { withMarksApart } from './manyAccents'

const LONG = 10_000
const LONG_WORD = new RegExp(`(?<![!-~])[!-~]{${LONG}}`)
/** Stays in the line in which it begins. */
const HEAD = 60
const PASSAGE = /[\s\S]{1,4000}/g
/** How many characters a line may have, to guess a height. */
const LINE = 70

/** The browser takes seconds to break one into lines where each letter has a place of its own beside the next. */
export const hasLongWord = (text: string): boolean => text.length >= LONG && LONG_WORD.test(text)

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

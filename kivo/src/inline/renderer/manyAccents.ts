import { type Child, element } from './element'

/** On one letter, one after another. */
const MOST_MARKS = 1000
const MANY_MARKS = new RegExp(`(?<!\\p{M})\\p{M}{${MOST_MARKS}}`, 'u')
const PART = new RegExp(`[^]{1,${MOST_MARKS}}`, 'gu')

/** The browser takes seconds to shape thousands of accents on one letter, unless they stand in isolated parts. */
export function withMarksApart(text: string): readonly Child[] {
  if (text.length < MOST_MARKS || !MANY_MARKS.test(text)) return [text]
  return (text.match(PART) ?? []).map((part) => element('bdi', '', [part]))
}

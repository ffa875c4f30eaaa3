import { isMonth } from '../../utils/months'
import { Block } from '../base/block'
import type { Content } from '../base/content'
import { withOwnNumber } from '../commonMark/ownNumber'
import { keepAsText } from '../writing/writing'
import { hasTypedMark } from './typedMarks'

/** What is written behind the month when the line goes on. */
const END_OF_MONTH = /[\s.,:]$/

/** A month right behind the number of the only item shows that this is a word, too: "12. 6. ", "2. Mai: ". */
export function takeDate(content: Content, last: string): boolean {
  const typed = content.text.slice(0, content.getCursor()?.end.offset)
  const isTyped = content.text.length > last.length && END_OF_MONTH.test(typed)
  return isTyped && dateWith(content, typed.slice(0, -1), typed.length) !== null
}

/** The paragraph of such a date, with the caret behind that; a line may hold nothing else. */
export function dateWith(content: Content, month = content.text, caret = month.length): Block | null {
  if (!/^\d+[.)]$/.test(month) && !(/^\p{L}{3,}$/u.test(month) && isMonth(month))) return null
  const item = content.parent?.parent
  const { length } = content.text
  const date = withOwnNumber(content, item instanceof Block && hasTypedMark(item))
  if (!date?.content) return null
  const offset = date.content.text.length - length + caret
  date.content.setCursor(offset, offset, true)
  keepAsText(date.content)
  return date
}

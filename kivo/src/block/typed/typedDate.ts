import type { Engine } from '../../engine'
import { isMonth } from '../../utils/months'
import { Block } from '../base/block'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import type { TreeNode } from '../base/treeNode'
import { withOwnNumber } from '../commonMark/ownNumber'
import type { ParagraphContent } from '../content/paragraphContent'
import { keepAsText } from '../writing/writing'
import { forgetMark, hasTypedMark, markOf } from './typedMarks'

/** A month as a number, or another day, behind that of the day: "12. 6. ", "12. VI. ", "24. - 26. ". */
const NUMBER = /^(?:[-–] \d+[.)]|(?:0?\d|1[0-2])[.)]|[IVX]+\.) ?$/

/** The month, with what is written behind it when the line goes on. */
const MONTH = /^.*(?:\p{L}\.|[\s,:])$/su

/** The same, with a sign that no word begins with behind it. */
const MONTH_ALONE = /^\S+(?:[,:]$|\s(?=[^\p{L}\s]$))/u

/** The lines of its paragraph above and below an item, which its number has torn out. */
interface Lines {
  readonly above: TreeNode | null
  readonly below: TreeNode | null
}

const lines = new WeakMap<Content, Lines>()

export function rememberLines(content: Content, above: TreeNode | null, below: TreeNode | null): void {
  if (above || below) lines.set(content, { above, below })
}

/** A month right behind the number of the only item shows that this is a word, too: "12. 6. ", "2. Mai: ". */
export function takeDate(content: Content, last: string): boolean {
  const typed = content.text.slice(0, content.getCursor()?.end.offset)
  const [month] = (mayBeginWithMonth(content) ? MONTH_ALONE : MONTH).exec(typed) ?? []
  return month !== undefined && content.text.length > last.length && dateWith(content, month) !== null
}

/**
 * Whether an item is the first of a new list. It may as well begin with a name or with what it is about: "1. June Smith",
 * "1. April budget", "1. 2. floor". But "1. - 3. Mai" is a range of days.
 */
function mayBeginWithMonth({ text, parent }: Content): boolean {
  const item = parent?.parent ?? null
  return isListItem(item) && markOf(item)?.mark === '1.' && !item.prev && !item.next && !/^[-–]/.test(text)
}

/** Keys with which somebody leaves what has been typed, or saves it. */
const LEAVING = /^(?:Arrow|Home|End|Page|Escape|Tab)/

/** A month behind which nothing was typed shows the same once its author does anything else. False for other texts. */
export function completeDate(
  content: Content,
  { key, ctrlKey, metaKey }: Partial<KeyboardEvent> = {},
): boolean {
  const isLeft = key === undefined || LEAVING.test(key) || ((ctrlKey || metaKey) && /^[^zy]$/i.test(key))
  const { text, parent } = content
  const item = parent?.parent ?? null
  const month = mayBeginWithMonth(content) ? text : (/^\S*/.exec(text)?.[0] ?? '')
  return isLeft === true && isListItem(item) && hasTypedMark(item) && dateWith(content, month) !== null
}

/** So does a click elsewhere. */
export function completeDatesOnClick({ eventCenter, domNode, editor }: Engine): void {
  const complete = (): void => {
    if (editor.activeContentBlock) completeDate(editor.activeContentBlock)
  }
  eventCenter.attachDOMEvent(domNode, 'mousedown', complete, true)
}

/** The paragraph of such a date, with the caret at its character; a line may hold nothing else. */
export function dateWith(content: Content, month = content.text): Block | null {
  const item = content.parent?.parent ?? null
  if (!isListItem(item) || !(NUMBER.test(month) || isMonth(month))) return null
  const { length } = content.text
  const place = content.getCursor()?.end.offset ?? length
  const mark = markOf(item)?.mark ?? ''
  const number = /^\d+[.)]$/.test(mark) ? `${mark} ` : null
  // In the middle of a list, that counts in its place.
  if (number && item.prev && item.next) {
    forgetMark(item)
    return withNumber(content, number, place)
  }
  const date = withOwnNumber(content, hasTypedMark(item), number)
  if (!date?.content) return null
  const offset = date.content.text.length - length + place + joinLines(date, lines.get(content))
  date.content.setCursor(offset, offset, true)
  keepAsText(date.content)
  return date
}

/** An item whose text begins with its number, too. */
function withNumber(content: Content, number: string, place: number): Block | null {
  content.edit({ start: 0, end: 0, insert: number })
  content.setCursor(number.length + place, number.length + place, true)
  keepAsText(content)
  return content.parent instanceof Block ? content.parent : null
}

/** Puts a date back between those lines. How much stands before it then. */
function joinLines({ content, prev, next }: Block, { above, below }: Partial<Lines> = {}): number {
  if (!content) return 0
  if (isLine(below) && below === next) {
    const end = content.text.length
    content.edit({ start: end, end, insert: `\n${below.content?.text}` })
    below.remove()
  }
  if (!isLine(above) || above !== prev) return 0
  const line = `${above.content?.text}\n`
  content.edit({ start: 0, end: 0, insert: line })
  above.remove()
  return line.length
}

const isLine = (block: unknown): block is Block => block instanceof Block && block.blockName === 'paragraph'

/**
 * The text of a day or the like right behind the mark of an item, which a file of another program has as a list in that. As one, Enter
 * would count on there, and Tab lose the number.
 */
export function entryAt(content: ParagraphContent): ParagraphContent | null {
  const { block } = content
  const day = block.parent
  const list = day?.parent ?? null
  const isEntry = isListItem(day) && isListBlock(list) && list.isFirstChild() && isListItem(list.parent)
  const cursor = content.getCursor()
  // Behind another number, it is a month.
  if (!isEntry || list.parent?.parent?.blockName === 'order-list') return null
  if (!block.isFirstChild() || !cursor?.isCollapsed) return null
  const fromEnd = content.text.length - cursor.end.offset
  const entry = withOwnNumber(content)?.content as ParagraphContent | null
  if (!entry) return null
  // Before its first letter, the caret stays at the start of the line.
  const offset = cursor.end.offset === 0 ? 0 : entry.text.length - fromEnd
  entry.setCursor(offset, offset, true)
  return entry
}

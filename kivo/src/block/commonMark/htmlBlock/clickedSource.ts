import { type PagePosition, parentElementOf } from '../../../inline/pagePosition'
import { pointAt } from '../../../selection/textPlace'

/** By so many letters on each side, a place is found in the source. */
const REACH = 500

/** Where the source of an HTML block says what stands at a place of its preview: there is the same text around it. */
export function sourceOffsetOf({ node, offset }: PagePosition, preview: Element, source: string): number {
  const part = parentElementOf(node)?.closest('.pk-html-part') ?? preview
  const text = document.createRange()
  text.selectNodeContents(part)
  text.setEnd(node, offset)
  const before = text.toString().slice(-REACH)
  text.selectNodeContents(part)
  text.setStart(node, offset)
  const after = text.toString().slice(0, REACH)
  const withoutTags = source.replace(/<[^<>]*>/g, (tag) => ' '.repeat(tag.length))
  // The tags between two words stand behind the place at the end of one, and ahead of that at the start of the other.
  const isStart = /^\S/.test(after)
  const place = pointAt([{ name: 'paragraph', text: withoutTags }], { before, after }, isStart)
  return place?.offset ?? 0
}

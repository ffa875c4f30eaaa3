import { lineBounds } from '../../utils/range'
import type { Content } from '../base/content'
import { typedBefore } from '../writing/writing'
import { marginsOf } from './lineBelow'
import { holdersOf, isWrittenInFull, openBlockOf } from './typedMarks'

// Whoever types a source as it stands in a file begins each of its lines with the margin of the item or quote around it. The
// engine writes that by itself.

/** Of sources whose first line was typed behind a margin: their authors type it in the others, too. */
const margins = new WeakMap<Content, string>()

/** Takes the margin from a line whose first word has just been begun. */
export function dropMargin(content: Content, caret: number, isFirst: boolean): void {
  const { text, kivo } = content
  const { start = caret } = typedBefore(content, caret) ?? {}
  const typed = text.slice(start, caret)
  const margin = isFirst ? marginAround(content) : margins.get(content)
  // Taken back, it belongs to the first line, and so it does to the others.
  const isTakenBack = !isFirst && margin && text.startsWith(margin)
  // Only blanks that Enter has taken over from the line above stand before it.
  const isBegun = !text.slice(lineBounds(text, caret)[0], start).trim() && /\S$/.test(typed)
  if (!margin || isTakenBack || !isBegun || !typed.startsWith(margin) || typed === margin) return
  margins.set(content, margin)
  kivo.editor.transactions.thenConvert(() => {
    content.edit({ start, end: start + margin.length, insert: '' })
    content.setCursor(caret - margin.length, caret - margin.length, true)
  })
}

/** Empty unless the author has typed the marks of all that the source stands in. */
function marginAround(content: Content): string {
  const { blocks } = holdersOf(content)
  if (!blocks.every(isWrittenInFull)) return ''
  const open = blocks.map((block) => ({ ...openBlockOf(block, content.kivo.options), gap: 1 }))
  return marginsOf(open).at(-1) ?? ''
}

import { indentationWidth } from '../utils/indentation'
import { startOf } from './authorLayout'
import type { Stretch } from './sourceOfRecords'
import { itemsAround, linesOf } from './writtenLines'

/** What stands before an item, or another block, in the item of a list. */
const INNER_BLOCK = /\n[ \t>]*(?: {2}|\t)/
/** In characters: a longer list shows it at its start. */
const LONGEST = 10_000
/** Texts on either side that are looked at. */
const REACH = 50

const known = new WeakMap<Stretch, string | undefined>()

/**
 * By how much an author sets in what the items of lists hold, where that is more than their markers take: programs that know a
 * level by its columns need that. A list without such items follows those near it. Empty where only the markers decide.
 */
export function levelStepNear(stretch: Stretch | undefined): string {
  let above: Stretch | null | undefined = stretch
  let below: Stretch | null | undefined = stretch?.next
  for (let distance = 0; distance < REACH && (above || below); distance++) {
    for (const near of [above, below]) {
      const step = near ? levelStepOf(near) : undefined
      if (step !== undefined) return step
    }
    above = above?.previous
    below = below?.next
  }
  return ''
}

function levelStepOf(stretch: Stretch): string | undefined {
  if (!known.has(stretch)) known.set(stretch, levelStepIn(stretch.text))
  return known.get(stretch)
}

/** Undefined for a text without lists that hold more than their texts. */
function levelStepIn(text: string): string | undefined {
  if (!INNER_BLOCK.test(text)) return undefined
  const lines = linesOf(text.slice(0, LONGEST))
  const items = itemsAround(lines)
  let step: string | undefined
  for (const [index, line] of lines.entries()) {
    const [{ margin, marker }, item] = [startOf(line.text), startOf(lines[items[index] ?? -1]?.text ?? '')]
    if (!item.marker || !(marker || line.above.length > 0)) continue
    if (indentationWidth(margin) - indentationWidth(item.margin) > item.marker.length + 1)
      return margin.slice(item.margin.length)
    step = ''
  }
  return step
}

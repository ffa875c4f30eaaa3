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

/** What a text says of its author's lists; undefined where it says nothing. */
type Habit<Kind> = (text: string) => Kind | undefined

/**
 * By how much an author sets in what the items of lists hold, where that is more than their markers take: programs that know a
 * level by its columns need that. A list without such items follows those near it. Empty where only the markers decide, and
 * undefined where no list shows it.
 */
export const levelStepNear = (stretch: Stretch | undefined): string | undefined =>
  habitNear(stretch, levelStepIn, levelSteps)

/** Whether an author gives all items of a list the same number. */
export const hasEqualNumbersNear = (stretch: Stretch | undefined): boolean =>
  habitNear(stretch, hasEqualNumbersIn, equalNumbers) ?? false

const levelSteps = new WeakMap<Stretch, string | undefined>()
const equalNumbers = new WeakMap<Stretch, boolean | undefined>()

function habitNear<Kind>(
  stretch: Stretch | undefined,
  habitIn: Habit<Kind>,
  known: WeakMap<Stretch, Kind | undefined>,
): Kind | undefined {
  let above: Stretch | null | undefined = stretch
  let below: Stretch | null | undefined = stretch?.next
  for (let distance = 0; distance < REACH && (above || below); distance++) {
    for (const near of [above, below]) {
      if (near && !known.has(near)) known.set(near, habitIn(near.text))
      const habit = near ? known.get(near) : undefined
      if (habit !== undefined) return habit
    }
    above = above?.previous
    below = below?.next
  }
  return undefined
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

function hasEqualNumbersIn(text: string): boolean | undefined {
  const lines = linesOf(text.slice(0, LONGEST))
  const items = itemsAround(lines)
  /** The last number in each item, or in none. */
  const last = new Map<number | undefined, string>()
  let areEqual: boolean | undefined
  for (const [index, line] of lines.entries()) {
    const { marker } = startOf(line.text)
    if (!/^\d/.test(marker)) continue
    const previous = last.get(items[index])
    if (previous !== undefined && previous !== marker) return false
    if (previous !== undefined) areEqual = true
    last.set(items[index], marker)
  }
  return areEqual
}

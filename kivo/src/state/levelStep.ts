import { indentationWidth } from '../utils/indentation'
import { marginByStep, startOf } from './authorLayout'
import type { Stretch } from './sourceOfRecords'
import { fencesAround, itemsAround, linesOf } from './writtenLines'

/** A line that is set in. Without one, no item of a text holds other items or blocks. */
const INNER_BLOCK = /\n[ \t>]*(?: {2}|\t)/
/** How many characters of a text are read: a longer list shows its author's habits at its start. */
const LONGEST = 10_000
/** How many texts on either side are searched. */
const REACH = 50

/** What a text says of its author's lists; undefined where it says nothing. */
type Habit<Kind> = (text: string) => Kind | undefined

/**
 * The blanks by which an author sets in what the items of lists hold, if these are more than the marker takes, such as four
 * below "- a": some programs tell a level by its columns. Empty where only the markers decide, and undefined where neither
 * the text nor those near it show that.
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

/** The same for one text; undefined where no item in it holds more than a text. */
function levelStepIn(text: string): string | undefined {
  if (!INNER_BLOCK.test(text)) return undefined
  const lines = linesOf(text.slice(0, LONGEST))
  const [items, fences] = [itemsAround(lines), fencesAround(lines)]
  let step: string | undefined
  for (const [index, line] of lines.entries()) {
    const around = lines[items[index] ?? -1]?.text ?? ''
    const [{ margin, marker }, item] = [startOf(line.text), startOf(around)]
    const isFirst = marker || line.above.length > 0 || fences[index + 1] === index
    if (!item.marker || !isFirst || fences[index] !== undefined) continue
    const [inside = ''] = margin.slice(item.margin.length).split('>')
    // Indented code stands at least four columns further in than its level, so it counts only where nothing above does.
    const isCode = marginByStep(around, inside) === undefined
    if (isCode && step !== undefined) continue
    const level = isCode ? inside.replace(/(?: {4}|\t)$/, '') : inside
    if (indentationWidth(level, indentationWidth(item.margin)) > item.marker.length + 1) return level
    step = ''
  }
  return step
}

function hasEqualNumbersIn(text: string): boolean | undefined {
  const lines = linesOf(text.slice(0, LONGEST))
  const items = itemsAround(lines)
  /** The last number among the items in each item, and among those in none. */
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

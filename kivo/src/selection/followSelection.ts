import type { Path } from '../engine'
import { isBlankParagraph } from '../state/blockBoundaries'
import type { BlockState } from '../state/blockState'
import { isEqualJson } from '../utils/equalJson'
import { textAt } from './sourcePosition'
import { comparePaths } from './state'
import { placeOf, pointAt, startOf } from './textPlace'
import type { SelectionState, TextPoint, TextSelectionState } from './types'

type Records = readonly BlockState[]

/**
 * What is selected in `before`, in another version of the document. Where a picture or cells may be others now, the caret that
 * stands for them; null when the document has no texts.
 */
export function followSelection(
  selection: SelectionState,
  before: Records,
  after: Records,
): SelectionState | null {
  const { anchor, focus } = textSelectionOf(selection, before)
  const order = comparePaths(anchor.path, focus.path) || anchor.offset - focus.offset
  const newAnchor = followPoint(anchor, before, after, order < 0)
  const top = Number(newAnchor?.path[0])
  if (selection.kind !== 'text' && before[Number(anchor.path[0])] === after[top])
    return selection.kind === 'image'
      ? { ...selection, path: [top, ...selection.path.slice(1)] }
      : { ...selection, tablePath: [top, ...selection.tablePath.slice(1)] }
  const newFocus = order === 0 ? newAnchor : followPoint(focus, before, after, order > 0)
  return newAnchor && newFocus && { kind: 'text', anchor: newAnchor, focus: newFocus }
}

/** For a picture, the caret behind it; for cells, one in the cell where their selection began. */
export function textSelectionOf(selection: SelectionState, records: Records): TextSelectionState {
  if (selection.kind === 'text') return selection
  let caret: TextPoint
  if (selection.kind === 'image') {
    caret = { path: selection.path, offset: selection.range.end }
  } else {
    const { row, column } = selection.anchor
    const path = [...selection.tablePath, 'children', row, 'children', column, 'text']
    caret = { path, offset: textAt(records, path)?.length ?? 0 }
  }
  return { kind: 'text', anchor: caret, focus: caret }
}

/** Where a block of the document is in another version of it. The steps lead to it from child to child. */
export function followBlock(steps: readonly number[], before: Records, after: Records): number[] {
  const start = startOf(before, steps)
  const found = start && followPoint(start, before, after, true)
  return found ? stepsOf(found.path).slice(0, steps.length) : [0]
}

export const stepsOf = (path: Path): number[] => path.filter((key) => typeof key === 'number')

/**
 * Markdown has no place for the empty paragraph in which somebody is about to write. This is where it has to be in the other
 * version; null when the caret stands elsewhere.
 */
export function roomForCaret(selection: SelectionState, before: Records, after: Records): number | null {
  if (selection.kind !== 'text' || selection.focus.path.length > 2) return null
  const index = Number(selection.focus.path[0])
  if (!isBlankParagraph(before[index])) return null
  // Above front matter, a text would undo it.
  const first = after[0]?.name === 'frontmatter' ? 1 : 0
  const room = index === 0 ? first : (followBlock([index - 1], before, after)[0] ?? 0) + 1
  return isBlankParagraph(after[room]) ? null : room
}

/** Looks only between the nearest blocks that have stayed: in a book, all others would take seconds. */
function followPoint(
  { path: [top, ...path], offset }: TextPoint,
  before: Records,
  after: Records,
  isStart: boolean,
): TextPoint | null {
  const places = new Map(after.map((record, index) => [record, index]))
  /** Where a block has stayed with one of its neighbours: without them, it may be another one that is alike. */
  const keptAt = (index: number): number | null => {
    const record = before[index]
    const place = record && places.get(record)
    if (place === undefined) return null
    return [-1, 1].some((step) => before[index + step] === after[place + step]) ? place : null
  }
  /** Where a block has gone by itself: there was, and is, no other one like it. */
  const movedTo = (index: number): number | null => {
    const record = before[index]
    const place = record && places.get(record)
    const isOnlyOne = (records: Records): boolean =>
      records.every((other) => other === record || !isEqualJson(other, record))
    return place !== undefined && isOnlyOne(before) && isOnlyOne(after) ? place : null
  }
  const own = Number(top)
  const kept = keptAt(own) ?? movedTo(own)
  if (kept !== null) return { path: [kept, ...path], offset }

  let [first, last] = [own - 1, own + 1]
  while (first >= 0 && keptAt(first) === null) first--
  while (last < before.length && keptAt(last) === null) last++
  let [newFirst, newLast] = [keptAt(first) ?? 0, keptAt(last) ?? after.length]
  if (newFirst > newLast) [first, last, newFirst, newLast] = [0, before.length, 0, after.length]
  first = Math.max(first, 0)
  const place = placeOf(before.slice(first, last + 1), { path: [own - first, ...path], offset })
  const found = place && pointAt(after.slice(newFirst, newLast + 1), place, isStart)
  return found && { ...found, path: [newFirst + Number(found.path[0]), ...found.path.slice(1)] }
}

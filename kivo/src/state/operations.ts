import { type JSONOp, type JSONOpComponent, type JSONOpList, type } from 'ot-json1'
import type { TextOp } from 'ot-text-unicode'
import { isEqualJson } from '../utils/equalJson'
import { leadingTo } from './applyOperation'
import type { BlockState } from './blockState'
import { recordChanges } from './recordChanges'

type Records = readonly BlockState[]

/** Each change of a single block copies the list of blocks. This limits the entries copied in all. */
const MAX_COPIED_ENTRIES = 1_000_000

/** `records`, with an equal one of `known` in place of each that has one. */
function reuseRecords(records: Records, known: Records): Records {
  const byText = new Map<string, BlockState[]>()
  for (const record of known.toReversed()) {
    const text = JSON.stringify(record)
    const equals = byText.get(text)
    if (equals) equals.push(record)
    else byText.set(text, [record])
  }
  return records.map((record) => byText.get(JSON.stringify(record))?.pop() ?? record)
}

/**
 * The operation that turns `before` into `after`, null when they are equal. Blocks that did not change keep their
 * records.
 */
export function replacementOf(before: Records, after: Records): JSONOp {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && isEqualJson(before[start], after[start])) start++
  let tail = 0
  while (tail < shorter - start && isEqualJson(before.at(-1 - tail), after.at(-1 - tail))) tail++

  const removed = before.slice(start, before.length - tail)
  const inserted = reuseRecords(after.slice(start, after.length - tail), removed)
  const changes = changesBetween(removed, inserted, start)
  if (changes.length * Math.max(before.length, after.length) > MAX_COPIED_ENTRIES) {
    const kept = before.slice(0, start)
    return [{ r: before, i: kept.concat(inserted, before.slice(before.length - tail)) }]
  }
  return changes.length > 1 ? changes : (changes[0] ?? null)
}

/** What leaves is named by its place in the old list, what comes by that in the new one. Both lists begin at `start`. */
function changesBetween(removed: Records, inserted: Records, start: number): [number, JSONOpComponent][] {
  const changes = new Map<number, JSONOpComponent>()
  /** By how many records the new list is ahead of the old one. */
  let ahead = 0
  for (const { position, before, after } of recordChanges(removed, inserted)) {
    const [from, to] = [start + position - ahead, start + position]
    if (before) changes.set(from, { ...changes.get(from), r: before })
    if (after) changes.set(to, { ...changes.get(to), i: after })
    ahead += Number(Boolean(after)) - Number(Boolean(before))
  }
  return [...changes].sort(([a], [b]) => a - b)
}

/** Whether an operation replaces the document as a whole, does nothing else, and holds what it replaced. */
function holdsWholeDocument(operation: JSONOp): boolean {
  const [component, ...others] = operation ?? []
  return (
    others.length === 0 &&
    typeof component === 'object' &&
    !Array.isArray(component) &&
    Array.isArray(component.r)
  )
}

/**
 * The opposite of an operation that edits texts, and null for one that does more: the library has to find out what has
 * moved where.
 */
function oppositeOfEdits(operation: JSONOpList): JSONOpList | null {
  const opposite: JSONOpList = []
  for (const part of operation) {
    const inverted =
      typeof part !== 'object' ? part : Array.isArray(part) ? oppositeOfEdits(part) : oppositeOfEdit(part)
    if (inverted === null) return null
    opposite.push(inverted)
  }
  return opposite
}

function oppositeOfEdit({ es, ...others }: JSONOpComponent): JSONOpComponent | null {
  const isWhole = es?.every((part) => typeof part !== 'object' || typeof part.d === 'string')
  if (!es || !isWhole || Object.keys(others).length > 0) return null
  const opposite: TextOp = es.map((part) => {
    if (typeof part === 'object') return String(part.d)
    return typeof part === 'string' ? { d: part } : part
  })
  return { es: opposite }
}

/** The operation that takes `operation` back, which was made for the document `before`. */
export function invertOn(operation: JSONOp, before: Records): JSONOp {
  // The library copies what was removed, which here would be the document.
  if (holdsWholeDocument(operation)) return type.invert(operation)
  const opposite = operation && oppositeOfEdits(operation)
  // The library's types know neither read-only lists nor interfaces.
  return opposite ?? leadingTo(before, Reflect.apply(type.invertWithDoc, type, [operation, before]))
}

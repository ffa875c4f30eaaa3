import { type JSONOp, type JSONOpComponent, type JSONOpList, type Key, type } from 'ot-json1'
import { isEqualJson } from '../utils/equalJson'
import type { BlockState } from './blockState'
import { applyTextEdit } from './textEdits'

type Records = readonly BlockState[]

/** A record or a list. */
type Holder = Record<Key, unknown>

/** Changes a value as `operation` says from the index `from` on. */
type Change = (value: unknown, operation: JSONOpList, from: number) => unknown

/**
 * The document after an operation. It shares with the one before what has not changed. The library copies a list once for
 * each change in it, this once for all. Operations remove, insert and edit texts: none of ours moves anything.
 */
export function applyOperation(records: Records, operation: JSONOp): Records {
  if (!operation) return records
  // The places of what is removed are those in the document before, all others those in the one after.
  const result = withAdded(withoutRemoved(records, operation, 0), operation, 0)
  if (!isRecords(result)) throw new Error('An operation has left no document')
  return withReturning(result, operation)
}

/** The blocks to which an operation leads back, by their places. */
const returning = new WeakMap<JSONOpList, ReadonlyMap<number, BlockState>>()

/**
 * Says that an operation leads back to a document that there was: the blocks are then the same records again, so that all
 * that is known of them holds.
 */
export function leadingTo(document: Records, operation: JSONOp): JSONOp {
  if (!operation) return operation
  const parts = typeof operation[0] === 'number' ? [operation] : operation.filter(Array.isArray)
  const blocks = new Map<number, BlockState>()
  for (const [place] of parts) {
    const block = typeof place === 'number' && document[place]
    if (block) blocks.set(place, block)
  }
  returning.set(operation, blocks)
  return operation
}

/** Two operations as one, which leads back to the same document as the later of them does. */
export function composedTo(document: () => Records, earlier: JSONOp, later: JSONOp): JSONOp {
  const operation = type.compose(earlier, later)
  const leadsBack = [earlier, later].some((part) => part && returning.has(part))
  return leadsBack ? leadingTo(document(), operation) : operation
}

function withReturning(records: Records, operation: JSONOpList): Records {
  const blocks = [...(returning.get(operation) ?? [])].filter(([place, block]) =>
    isEqualJson(records[place], block),
  )
  if (blocks.length === 0) return records
  const result = [...records]
  for (const [place, block] of blocks) result[place] = block
  return result
}

const isRecords = (value: unknown): value is Records => Array.isArray(value)

/** The value without what is removed from it; undefined when that is the value itself. */
function withoutRemoved(value: unknown, operation: JSONOpList, from: number): unknown {
  if (componentAt(operation, from)?.r !== undefined) return undefined
  const removed = new Set<Key>()
  const changed = withChildren(value, operation, from, (child, inner, start) => {
    const left = withoutRemoved(child, inner, start)
    if (left === undefined && child !== undefined) removed.add(keyAt(inner, start - 1))
    return left
  })
  if (removed.size === 0) return changed
  if (Array.isArray(changed)) return changed.filter((_, index) => !removed.has(index))
  return Object.fromEntries(Object.entries(holder(changed)).filter(([key]) => !removed.has(key)))
}

/** The value with what is inserted and edited in it. */
function withAdded(value: unknown, operation: JSONOpList, from: number): unknown {
  const { i: inserted, es: edit } = componentAt(operation, from) ?? {}
  const start = inserted === undefined ? value : inserted
  const result = withChildren(
    Array.isArray(start) ? withRoom(start, operation, from) : start,
    operation,
    from,
    withAdded,
  )
  if (!edit) return result
  if (typeof result !== 'string') throw new Error('An operation edits what is no text')
  return applyTextEdit(result, edit)
}

/** A list with a gap at each place where something is inserted. */
function withRoom(list: readonly unknown[], operation: JSONOpList, from: number): readonly unknown[] {
  const places: number[] = []
  eachInside(operation, from, (inner, start) => {
    const key = inner[start - 1]
    if (typeof key === 'number' && componentAt(inner, start)?.i !== undefined) places.push(key)
  })
  if (places.length === 0) return list
  const [place = 0] = places
  if (places.length === 1 && place <= list.length) return list.toSpliced(place, 0, undefined)
  const result: unknown[] = []
  let taken = 0
  for (const place of places) {
    while (result.length < place && taken < list.length) result.push(list[taken++])
    if (result.length < place) throw new Error('An operation inserts behind the end of a list')
    result.push(undefined)
  }
  while (taken < list.length) result.push(list[taken++])
  return result
}

/** The value with other children. It is the same one while they are. */
function withChildren(value: unknown, operation: JSONOpList, from: number, change: Change): unknown {
  let result = value
  eachInside(operation, from, (inner, start) => {
    const key = keyAt(inner, start - 1)
    const child = isHolder(value) ? value[key] : undefined
    const next = change(child, inner, start)
    if (next === child) return
    if (result === value) result = copyOf(holder(value))
    holder(result)[key] = next
  })
  return result
}

/** Visits what an operation says of the values inside one, each right behind its key. */
function eachInside(
  operation: JSONOpList,
  from: number,
  visit: (inner: JSONOpList, start: number) => void,
): void {
  const first = componentAt(operation, from) ? from + 1 : from
  if (first < operation.length && !Array.isArray(operation[first])) visit(operation, first + 1)
  else for (const part of operation.slice(first)) if (Array.isArray(part)) visit(part, 1)
}

function componentAt(operation: JSONOpList, index: number): JSONOpComponent | null {
  const part = operation[index]
  return typeof part === 'object' && !Array.isArray(part) ? part : null
}

function keyAt(operation: JSONOpList, index: number): Key {
  const key = operation[index]
  if (typeof key === 'number' || typeof key === 'string') return key
  throw new Error('An operation names no place')
}

const isHolder = (value: unknown): value is Holder => typeof value === 'object' && value !== null

function holder(value: unknown): Holder {
  if (isHolder(value)) return value
  throw new Error('An operation does not fit the document')
}

const copyOf = (value: Holder): unknown => (Array.isArray(value) ? value.slice() : { ...value })

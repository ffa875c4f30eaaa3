import { isEqualJson } from '../utils/equalJson'
import { blankEnd } from '../utils/markdown/blanks'
import type { BlockToken } from '../utils/markdown/tokens'
import { sharedEnds } from '../utils/sharedEnds'
import { type BlockState, isAnyListState } from './blockState'

type Records = readonly BlockState[]

/**
 * A part of the text that a document was read from, and the top-level blocks that it holds. Blank lines part it from the next
 * one.
 */
export interface Stretch {
  readonly records: Records
  /** Its lines, of which the last one has no end. */
  readonly text: string
  /** Blank lines at the start of the document. */
  readonly above: string
  /** What follows down to the next stretch: the end of the last line, and blank lines. */
  readonly below: string
  /** A long text is read in parts: what follows the last stretch of a part is known later. */
  next: Stretch | null
  previous: Stretch | null
  /** The engine has written it, so it says nothing of what stands around it. */
  readonly isNew?: true
}

/** Where a block was read from. */
interface Origin {
  readonly stretch: Stretch
  /** The block's index among the records of the stretch. */
  readonly place: number
}

/**
 * Where the blocks of documents were read from. An edited block keeps its origin, and one that was joined from several has
 * the origins of all.
 */
const origins = new WeakMap<BlockState, readonly Origin[]>()

/** Texts from elsewhere whose items a list has taken in: they say nothing of how the author of this document writes. */
const guests = new WeakMap<BlockState, readonly Stretch[]>()

export const guestsOf = (records: Records): readonly Stretch[] => [
  ...new Set(records.flatMap((record) => guests.get(record) ?? [])),
]

/** Blocks that come in the place of more than these are a new text, and no edited one. */
const MOST_REPLACED = 50

const originsOf = (record: BlockState | undefined): readonly Origin[] => (record && origins.get(record)) ?? []

const wasRead = ({ stretch }: Origin): boolean => !stretch.isNew

export const firstOrigin = (record: BlockState | undefined): Stretch | undefined =>
  originsOf(record).find(wasRead)?.stretch

export const lastOrigin = (record: BlockState | undefined): Stretch | undefined =>
  originsOf(record).findLast(wasRead)?.stretch

/** Neighbouring blocks, and the stretches that they come from. */
export interface Group {
  readonly records: Records
  readonly stretches: readonly Stretch[]
}

/** Whether a block stood below another one without a blank line between them. A block and its copy did not. */
const wasBelow = (above: Origin | undefined, own: Origin | undefined): boolean =>
  above !== undefined && above.stretch === own?.stretch && above.place < own.place

export const wereTogether = (record: BlockState, next: BlockState): boolean =>
  wasBelow(originsOf(record).at(-1), originsOf(next)[0])

/** Whether blank lines parted two neighbours in the text that they were read from. They may have been edited since. */
export function wereParted(record: BlockState, next: BlockState): boolean {
  const [above, own] = [originsOf(record).at(-1), originsOf(next)[0]]
  const isLast = above?.place === (above?.stretch.records.length ?? 0) - 1
  return isLast && own?.place === 0 && own.stretch === above?.stretch.next
}

/** Whether two neighbours were so in the text that they were read from, below a blank line. */
export function wasReadBelow(previous: BlockState, state: BlockState): boolean {
  const above = lastOrigin(previous)
  const [own] = originsOf(state)
  if (above?.records.at(-1) !== previous || own?.place !== 0 || own.stretch !== above.next) return false
  return isEqualJson(state, own.stretch.records[0])
}

/**
 * Divides blocks into groups. A block that was not read from the same text as the one above it begins a group, while a new
 * one belongs to the group above.
 */
export function groupsOf(records: Records): Group[] {
  const groups: { records: BlockState[]; stretches: Stretch[] }[] = []
  let last: Origin | undefined
  for (const record of records) {
    const own = originsOf(record)
    const isApart = last !== undefined && own.length > 0 && !wasBelow(last, own[0])
    const known = isApart ? undefined : groups.at(-1)
    const group = known ?? { records: [], stretches: [] }
    if (!known) groups.push(group)
    group.records.push(record)
    for (const origin of own) {
      if (!wasBelow(last, origin)) group.stretches.push(origin.stretch)
      last = origin
    }
  }
  return groups
}

/** Remembers what the blocks of a document were read from. */
export function rememberSource(source: string, tokens: readonly BlockToken[], records: Records): void {
  let next: Stretch | null = null
  let [behind, end] = [records.length, source.length]
  for (let first = Math.max(0, tokens.length - 1); first >= 0; first--) {
    const { charsToEnd } = tokens[first] ?? {}
    const isBelowBlank = charsToEnd !== undefined && charsToEnd !== tokens[first - 1]?.charsToEnd
    if (first > 0 && !isBelowBlank) continue
    const start = charsToEnd === undefined ? 0 : source.length - charsToEnd
    const lineEnd = source.indexOf('\n', Math.max(start, blankEnd(source, end)))
    const textEnd = lineEnd < 0 || lineEnd > end ? end : lineEnd
    const stretch: Stretch = {
      records: records.slice(first, behind),
      text: source.slice(start, textEnd),
      above: first === 0 ? source.slice(0, start) : '',
      below: source.slice(textEnd, end),
      next,
      previous: null,
    }
    if (next) next.previous = stretch
    next = stretch
    for (const [place, record] of next.records.entries()) origins.set(record, [{ stretch: next, place }])
    ;[behind, end] = [first, start]
  }
}

/** The same for new blocks, which the engine has written. */
export function rememberWritten(records: Records, text: string): void {
  if (records.some((record) => originsOf(record).length > 0)) return
  const written: Stretch = { records, text, above: '', below: '', next: null, previous: null, isNew: true }
  for (const [place, record] of records.entries()) origins.set(record, [{ stretch: written, place }])
}

/** Joins two parts of a text that is read in parts: `state` stands right below `previous`. */
export function joinSources(previous: BlockState | undefined, state: BlockState | undefined): void {
  const [above, below] = [lastOrigin(previous), firstOrigin(state)]
  if (!above || !below) return
  above.next = below
  below.previous = above
}

/** Gives the records that stay the lines of a new text, which was `read` as equal ones. */
export function adoptSource(kept: Records, read: Records): void {
  for (const [index, record] of kept.entries()) {
    const same = read[index]
    if (same) origins.set(record, originsOf(same))
  }
}

/** Gives a block that stays the lines of those in whose place it stands, which were `read` from a new text. */
export function takeSources(kept: BlockState, read: Records): void {
  const own = read.flatMap(originsOf)
  const [first] = own
  if (!first || own.some(({ stretch }) => stretch !== first.stretch)) {
    origins.set(kept, own)
    return
  }
  const records = first.stretch.records.toSpliced(first.place, read.length, kept)
  const stretch = { ...first.stretch, records }
  for (const [place, record] of records.entries()) origins.set(record, [{ stretch, place }])
}

/**
 * Notes what the blocks that an edit has made were before. `known` has blocks that may come back, and `arrived` those that
 * came from elsewhere with the edit. Returns those that the edit has taken away.
 */
export function followSource(
  before: Records,
  after: Records,
  known: readonly Records[],
  arrived: Records = [],
): Records {
  if (before === after) return []
  const { start, tail } = sharedEnds(before, after)
  const removed = before.slice(start, before.length - tail)
  const added = after.slice(start, after.length - tail)
  if (added.length === 0) return removed

  const [old, now] = [new Set(removed), new Set(added)]
  const joining = arrived.filter((record) => isAnyListState(record) && !now.has(record))
  const replaced = removed.filter((record) => !now.has(record))
  const made = added.filter((record) => !old.has(record))
  const isOneByOne = replaced.length === made.length
  const joined = made.length === 1 ? withoutGone(replaced, made[0]) : replaced
  const all = replaced.length > MOST_REPLACED ? [] : [...new Set(joined.flatMap(originsOf))]
  let index = 0
  for (const [offset, record] of added.entries()) {
    if (old.has(record)) continue
    const own = isOneByOne ? originsOf(replaced[index]) : all
    const place = start + offset
    if (!origins.has(record) || (isOneByOne && isParted(record, own, after[place - 1], after[place + 1]))) {
      const above = index === 0 ? before[start - 1] : made[index - 1]
      const former = own.length > 0 ? own : (originOfEqual(record, above, known) ?? [])
      const joined = isAnyListState(record) ? joining.flatMap(originsOf) : []
      origins.set(record, former.length > 0 ? former : joined)
      const others = former.length > 0 ? joined.map(({ stretch }) => stretch) : []
      const arrivedFrom = [...guestsOf(replaced), ...others]
      if (arrivedFrom.length > 0) guests.set(record, arrivedFrom)
    }
    index++
  }
  return made.length < replaced.length ? replaced : []
}

/** The blocks of which something is left in the one that has come in their place. A cut may end behind the last of them. */
function withoutGone(replaced: Records, made: BlockState | undefined): Records {
  const end = edgeTextOf(made, -1).at(-1)
  const last = replaced.findLastIndex((record) => end && edgeTextOf(record, -1).endsWith(end))
  return replaced.slice(0, Math.max(0, last) + 1)
}

/** The first or the last text of a block. */
function edgeTextOf(record: BlockState | undefined, edge: 0 | -1): string {
  if (!record) return ''
  return 'text' in record ? record.text : edgeTextOf(record.children.at(edge), edge)
}

/**
 * Whether the origin of a block that comes back no longer holds: its neighbours have been read anew since, and only the block
 * in whose place it comes was read together with them.
 */
function isParted(
  record: BlockState,
  replaced: readonly Origin[],
  above: BlockState | undefined,
  below: BlockState | undefined,
): boolean {
  const isTogether = (own: readonly Origin[]): boolean =>
    wasBelow(originsOf(above).at(-1), own[0]) || wasBelow(own.at(-1), originsOf(below)[0])
  const own = originsOf(record)
  return own.some(({ stretch }) => stretch.records.length > 1) && !isTogether(own) && isTogether(replaced)
}

/**
 * The origin of an equal block, for one that comes back or is a copy. Of several equal ones, it is the one that stood below
 * the same block.
 */
function originOfEqual(
  record: BlockState,
  above: BlockState | undefined,
  known: readonly Records[],
): readonly Origin[] | undefined {
  const key = keyOf(record)
  const equal = known.flatMap((records) =>
    (indexOf(records).get(key) ?? []).filter(
      (other) => originsOf(other).length > 0 && isEqualJson(record, other),
    ),
  )
  const own = originsOf(above).at(-1)
  const near = equal.find((other) => {
    const [origin] = originsOf(other)
    if (!own || !origin) return false
    return origin.stretch === own.stretch ? own.place < origin.place : origin.stretch === own.stretch.next
  })
  const copied = own && isEqualJson(record, above) ? above : undefined
  const same = near ?? copied ?? equal[0]
  return same && originsOf(same)
}

/** Lists of blocks by what their first text begins with. */
const indexes = new WeakMap<Records, ReadonlyMap<string, Records>>()

function indexOf(records: Records): ReadonlyMap<string, Records> {
  const known = indexes.get(records)
  if (known) return known
  const index = new Map<string, BlockState[]>()
  for (const record of records) {
    const key = keyOf(record)
    const others = index.get(key)
    if (others) others.push(record)
    else index.set(key, [record])
  }
  indexes.set(records, index)
  return index
}

function keyOf(record: BlockState): string {
  if ('text' in record) return `${record.name} ${record.text.length} ${record.text.slice(0, 40)}`
  const [first] = record.children
  return `${record.name} ${record.children.length} ${first ? keyOf(first) : ''}`
}

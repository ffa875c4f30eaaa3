import type { BlockToken } from '../utils/markdown/tokens'
import { isBlankParagraph, writtenBelow } from './blockBoundaries'
import type { BlockState, BlockStateName } from './blockState'

type Records = readonly BlockState[]

/** What stands between blank lines in the text that a document was read from, and the top-level blocks that it made. */
interface Stretch {
  readonly text: string
  readonly records: Records
  /** At the end of a text, a block may lack what closes it. */
  readonly isLast: boolean
}

/** By the first of their blocks. */
const stretches = new WeakMap<BlockState, Stretch>()

const OPEN_AT_THE_END: ReadonlySet<BlockStateName | undefined> = new Set([
  'code-block',
  'html-block',
  'diagram',
])

/** Remembers what the blocks of a document were read from. */
export function rememberSource(source: string, tokens: readonly BlockToken[], records: Records): void {
  let start = 0
  for (let first = 0; first < tokens.length; ) {
    const { charsToEnd } = tokens[first] ?? {}
    let next = first + 1
    while (next < tokens.length && (tokens[next]?.charsToEnd ?? charsToEnd) === charsToEnd) next++
    const end = source.length - (tokens[next]?.charsToEnd ?? 0)
    const made = records.slice(first, next)
    const stretch = { text: source.slice(start, end), records: made, isLast: next === tokens.length }
    if (made[0]) stretches.set(made[0], stretch)
    first = next
    start = end
  }
}

/** For records that stay because another text makes the same ones. */
export function takeSource(kept: Records, read: Records): void {
  for (const [index, record] of kept.entries()) {
    const stretch = read[index] && stretches.get(read[index])
    if (stretch) stretches.set(record, stretch)
    else stretches.delete(record)
  }
}

/**
 * The Markdown of a document, in which all that was not edited stands as its author wrote it. Only such a text means the
 * same under another syntax. `readings` are what was read, latest first: what was edited and undone is found there.
 */
export function sourceOf(
  records: Records,
  readings: readonly Records[],
  write: (records: Records) => string,
): string {
  let known: ReadonlyMap<string, Stretch> | undefined
  const stretchAt = (index: number, first: BlockState): Stretch | undefined => {
    const own = stretches.get(first)
    if (own && isAt(own, records, index)) return own
    known ??= byContent(readings)
    const same = known.get(JSON.stringify(first))
    return same && isAt(same, records, index) ? same : undefined
  }

  const parts: string[] = []
  let previous: BlockState | undefined
  for (let index = 0; index < records.length; ) {
    const record = records[index]
    if (!record || isBlankParagraph(record)) {
      index++
      continue
    }
    // Where it was moved to, a block may have to be written in another way.
    const placed = previous ? writtenBelow(previous, record) : record
    const stretch = placed === record ? stretchAt(index, record) : undefined
    const above = parts.at(-1)
    if (above && !/\n[ \t]*\n$/.test(above)) parts.push(above.endsWith('\n') ? '\n' : '\n\n')
    parts.push(stretch?.text ?? write([placed]))
    index += stretch?.records.length ?? 1
    previous = records[index - 1]
  }
  return parts.join('')
}

function byContent(readings: readonly Records[]): ReadonlyMap<string, Stretch> {
  const known = new Map<string, Stretch>()
  for (const record of readings.toReversed().flat()) {
    const stretch = stretches.get(record)
    if (stretch) known.set(JSON.stringify(record), stretch)
  }
  return known
}

function isAt({ records, isLast }: Stretch, document: Records, index: number): boolean {
  const end = index + records.length
  if (isLast && end < document.length && OPEN_AT_THE_END.has(records.at(-1)?.name)) return false
  return records.every((record, place) => {
    const other = document[index + place]
    return record === other || JSON.stringify(record) === JSON.stringify(other)
  })
}

import { KIVO_DEFAULT_OPTIONS, type KivoOptions, readText, wordCount } from 'kivo'
import type { Pieces } from '../../documentText/textPieces'
import type { usePreferencesStore } from '../preferences'

export type WordCount = ReturnType<typeof wordCount>
export type StatMetric = keyof WordCount

/** In the order in which they are listed. */
export const METRIC_KEYS: readonly StatMetric[] = ['word', 'character', 'paragraph', 'all']

/** The preferences that decide what of a text is syntax. */
export const SYNTAX_PREFERENCES = [
  'superSubScript',
  'footnote',
  'texMathDollars',
  'texMathGfm',
  'texMathSingleBackslash',
  'texMathDoubleBackslash',
  'fancyLists',
  'highlightSyntax',
  'inlineDiff',
  'githubAlerts',
  'multilineBlockquote',
  'cjkEmphasis',
] as const satisfies readonly (keyof KivoOptions)[]

export const readingOptions = (preferences: ReturnType<typeof usePreferencesStore>): KivoOptions => ({
  ...KIVO_DEFAULT_OPTIONS,
  ...Object.fromEntries(SYNTAX_PREFERENCES.map((key) => [key, preferences[key]])),
  disableHtml: !preferences.isHtmlEnabled,
})

/** The counts of a text, and its two characters at each end. */
interface Counted {
  readonly count: WordCount
  readonly head: string
  readonly tail: string
}

const countText = (text: string): Counted => ({
  count: wordCount(text),
  head: text.slice(0, 2),
  tail: text.slice(-2),
})

const BLANK_LINE = countText('\n\n')
/** By the number of line ends in them. */
const SHORTER_GAPS = [countText(''), countText('\n')]

const EDGE = ' \t\n>'

/** What stands above and below the text of a piece. The marks of a quote's empty lines belong to it. */
function edgesOf(piece: string): [above: string, below: string] {
  let [start, end] = [0, piece.length]
  while (start < end && EDGE.includes(piece.charAt(start))) start += 1
  while (end > start && EDGE.includes(piece.charAt(end - 1))) end -= 1
  return [piece.slice(0, start), piece.slice(end)]
}

/** The next items of a long list may stand right below those of the last piece. */
const separatorIn = (gap: string): Counted => SHORTER_GAPS[gap.split('\n').length - 1] ?? BLANK_LINE

/**
 * Counts what people read of a Markdown text, a little at a time. `known` has the counts of its pieces from the last time, and
 * is brought up to date.
 */
export function* countInPieces(
  pieces: Pieces,
  options: KivoOptions,
  known = new Map<string, Counted>(),
): Generator<void, WordCount> {
  const total = new RunningCount()
  let gap = ''
  for (const piece of pieces) {
    const counted = known.get(piece) ?? (yield* countPiece(piece, options))
    known.set(piece, counted)
    const [above, below] = edgesOf(piece)
    gap += above
    total.add(counted, separatorIn(gap))
    gap = counted.count.all > 0 ? below : gap + below
  }
  const present = new Set(pieces)
  for (const piece of known.keys()) if (!present.has(piece)) known.delete(piece)
  return total.counted.count
}

export type KnownCounts = Parameters<typeof countInPieces>[2]

function* countPiece(piece: string, options: KivoOptions): Generator<void, Counted> {
  const total = new RunningCount()
  for (const text of readText(piece, options)) {
    total.add(countText(text), BLANK_LINE)
    yield
  }
  return total.counted
}

/** Adds up the counts of consecutive texts. A word or a paragraph can span two of them; the ends show whether it does. */
class RunningCount {
  counted = countText('')

  add(text: Counted, separator: Counted): void {
    if (text.count.all === 0) return
    if (this.counted.count.all > 0) this.#append(separator)
    this.#append(text)
  }

  #append({ count, head, tail }: Counted): void {
    const before = this.counted
    const [joined, above, below] = [before.tail + head, before.tail, head].map(wordCount)
    const sum = { ...count }
    for (const metric of METRIC_KEYS)
      sum[metric] +=
        before.count[metric] + (joined?.[metric] ?? 0) - (above?.[metric] ?? 0) - (below?.[metric] ?? 0)
    this.counted = {
      count: sum,
      head: (before.head + head).slice(0, 2),
      tail: (before.tail + tail).slice(-2),
    }
  }
}

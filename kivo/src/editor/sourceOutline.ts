import { readAnchors } from '../block/documentAnchors'
import { readHeading, type TocItem } from '../block/tableOfContents'
import type { KivoOptions } from '../config/options'
import { ReferenceDefinitionIndex } from '../inline/references'
import type { BlockState } from '../state/blockState'
import { isHeadingState } from '../state/blockState'
import { MarkdownToState, rowsToEnd } from '../state/markdownToState'
import { partsOf } from './markdownParts'

/** A heading of a Markdown text that no engine shows. */
export interface SourceHeading {
  readonly item: TocItem
  /** Where its first line begins in the text. */
  readonly offset: number
}

/** This many headings take about as long to read as a part of the text. */
const HEADINGS_AT_ONCE = 200

/**
 * The outline that an engine with these options would give of a text. It pauses every few milliseconds, so that the caller
 * can spread a long text over idle time.
 */
export function* readOutline(markdown: string, options: KivoOptions): Generator<void, SourceHeading[]> {
  const parts: BlockState[][] = []
  const offsets: number[] = []
  // Alerts hold no heading of the outline, and would keep the text from being read in parts.
  for (const { records, start, end } of partsOf(markdown, { ...options, githubAlerts: false })) {
    const rows = rowStarts(markdown.slice(start, end))
    for (const heading of records.filter(isHeadingState)) offsets.push(start + offsetOf(heading, rows))
    parts.push(records)
    yield
  }
  const records = parts.flat()
  const labels = new ReferenceDefinitionIndex().collect(records)
  const headings: SourceHeading[] = []
  for (const [index, heading] of records.filter(isHeadingState).entries()) {
    if (index % HEADINGS_AT_ONCE === 0) yield
    const item = readHeading(options, heading, `source-${index}`, labels)
    headings.push({ item, offset: offsets[index] ?? 0 })
  }
  return headings
}

/** Where the heading begins that an anchor leads to; null when there is none. */
export function offsetOfAnchor(markdown: string, anchor: string, options: KivoOptions): number | null {
  const records = new MarkdownToState(options).generate(markdown)
  const labels = new ReferenceDefinitionIndex().collect(records)
  const { headings, anchors } = readAnchors(records, options, labels)
  const heading = headings[anchors.find(anchor)]?.record
  return heading && isHeadingState(heading) ? offsetOf(heading, rowStarts(markdown)) : null
}

/** `rows` are the starts of the lines in the text that the heading was read from. */
const offsetOf = (heading: BlockState, rows: readonly number[]): number =>
  rows.at(-(rowsToEnd.get(heading) ?? 0)) ?? 0

/** The reader takes a lone return for a line break, too. */
function rowStarts(text: string): number[] {
  const starts = [0, ...Array.from(text.matchAll(/\r\n?|\n/g), (match) => match.index + match[0].length)]
  return starts.at(-1) === text.length ? starts.slice(0, -1) : starts
}

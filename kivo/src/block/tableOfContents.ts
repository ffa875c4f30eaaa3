import { countBefore } from 'primitives'
import type { HeadingLevel } from '../config/blockKinds'
import { DEFAULT_FEATURES } from '../config/options'
import type { BlockNode, Engine } from '../engine'
import { parseInline } from '../inline/parseInline'
import { tokensToInlineHtml, tokensToLabel } from '../inline/projections'
import type { InlineLabels } from '../inline/token'
import {
  type AtxHeadingState,
  type BlockState,
  isAtxHeadingState,
  isSetextHeadingState,
  type SetextHeadingState,
} from '../state/blockState'
import { hasEmojiNames } from '../utils/emoji'
import { generateGithubSlug } from '../utils/headingAnchors'
import { sharedEnds } from '../utils/sharedEnds'
import { getUniqueId } from '../utils/uniqueId'

type HeadingState = AtxHeadingState | SetextHeadingState

/** A heading of the document's outline. */
export interface TocItem {
  /** The text as it is read. */
  readonly content: string
  /** The same with its emphasis, as HTML. */
  readonly contentHtml: string
  readonly lvl: HeadingLevel
  /** Names the heading's block as long as that lives. */
  readonly slug: string
  /** What links in the document refer to; neither unique nor always there. */
  readonly githubSlug: string
}

interface OutlineEntry {
  readonly item: TocItem
  /** What the text depends on beside the record. */
  readonly labels: InlineLabels
  readonly features: string
}

const slugs = new WeakMap<BlockNode, string>()

export function stableSlug(heading: BlockNode): string {
  const slug = slugs.get(heading) ?? getUniqueId()
  slugs.set(heading, slug)
  return slug
}

const entries = new WeakMap<HeadingState, OutlineEntry>()
const elements = new WeakMap<TocItem, HTMLElement>()

/** The heading of an entry of `getTOC`; null once it has left the page. */
export function headingElement(item: TocItem): HTMLElement | null {
  const element = elements.get(item)
  return element?.isConnected ? element : null
}

type Records = readonly BlockState[]

/** The records of a document as they were asked for last, and where the top-level headings stand among them. */
const known = new WeakMap<Engine, { readonly records: Records; readonly places: readonly number[] }>()

/** Only what has changed is looked at: of the thousands of blocks in a book, few are headings. */
function placesOfHeadings(kivo: Engine, records: Records): readonly number[] {
  const last = known.get(kivo) ?? { records: [], places: [] }
  const { start, tail } = sharedEnds(last.records, records)
  const distance = records.length - last.records.length
  const before = countBefore(last.places, (place) => place < start)
  const behind = countBefore(last.places, (place) => place < last.records.length - tail)
  const places = last.places.slice(0, before)
  for (let place = start; place < records.length - tail; place++)
    if (isHeading(records[place])) places.push(place)
  for (const place of last.places.slice(behind)) places.push(place + distance)
  known.set(kivo, { records, places })
  return places
}

/** The top-level headings in order. Those that did not change are the same objects as the last time. */
export function getTOC(kivo: Engine): TocItem[] {
  const { scrollPage, transactions, inlineEngine } = kivo.editor
  if (!scrollPage) return []
  const labels = inlineEngine.collectReferenceDefinitions()
  const features = featuresOf(kivo)
  const items: TocItem[] = []
  const records = transactions.candidateState
  for (const place of placesOfHeadings(kivo, records)) {
    const [state, heading] = [records[place], scrollPage.find(place)]
    if (!isHeading(state) || !heading) continue
    const slug = stableSlug(heading)
    let entry = entries.get(state)
    const isRead = entry?.features === features && (entry.labels === labels || !state.text.includes('['))
    if (!entry || !isRead || entry.item.slug !== slug) {
      // An undo brings back the record with a new block.
      const item = entry && isRead ? { ...entry.item, slug } : readHeading(kivo.options, state, slug, labels)
      entry = { item, labels, features }
      entries.set(state, entry)
      elements.set(item, heading.domNode)
    }
    items.push(entry.item)
  }
  return items
}

export const isHeading = (state: BlockState | undefined): state is HeadingState =>
  state !== undefined && (isAtxHeadingState(state) || isSetextHeadingState(state))

/** A cache key: everything that changes how a heading is parsed. */
const featuresOf = ({ options }: Engine): string =>
  JSON.stringify(options, Object.keys(DEFAULT_FEATURES)) + hasEmojiNames()

export function readHeading(
  options: Engine['options'],
  state: HeadingState,
  slug: string,
  labels: InlineLabels,
): TocItem {
  const tokens = parseInline(state.text, { profile: state.name, labels, options })
  const content = tokensToLabel(tokens).trim()
  return {
    content,
    contentHtml: tokensToInlineHtml(tokens).trim(),
    lvl: state.meta.level,
    slug,
    githubSlug: generateGithubSlug(content),
  }
}

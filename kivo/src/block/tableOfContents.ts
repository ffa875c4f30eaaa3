import { countBefore } from '@quirelle/primitives'
import type { HeadingLevel } from '../config/blockKinds'
import { DEFAULT_FEATURES } from '../config/options'
import type { BlockNode, Engine } from '../engine'
import { parseInline } from '../inline/parseInline'
import { tokensToInlineHtml, tokensToLabel } from '../inline/projections'
import type { InlineLabels } from '../inline/token'
import { type BlockState, type HeadingState, isHeadingState } from '../state/blockState'
import { hasEmojiNames } from '../utils/emoji'
import { generateGithubSlug } from '../utils/headingAnchors'
import { sharedEnds } from '../utils/sharedEnds'
import { getUniqueId } from '../utils/uniqueId'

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

/** The outline of a document as it was asked for last, and what it was made from. */
interface Outline {
  readonly records: Records
  /** Where the top-level headings stand among the records. */
  readonly places: readonly number[]
  readonly headings: readonly BlockNode[]
  readonly labels: InlineLabels
  readonly features: string
  readonly items: readonly TocItem[]
}

const outlines = new WeakMap<Engine, Outline>()

/** Only what has changed is looked at: of the thousands of blocks in a book, few are headings. */
function placesOfHeadings(records: Records, last: Outline | undefined): readonly number[] {
  const { records: before, places } = last ?? { records: [], places: [] }
  const { start, tail } = sharedEnds(before, records)
  const distance = records.length - before.length
  const firstChanged = countBefore(places, (place) => place < start)
  const firstBehind = countBefore(places, (place) => place < before.length - tail)
  const changed: number[] = []
  for (let place = start; place < records.length - tail; place++)
    if (isHeadingState(records[place])) changed.push(place)
  if (distance === 0 && changed.length === 0 && firstChanged === firstBehind) return places
  const behind = places.slice(firstBehind).map((place) => place + distance)
  return [...places.slice(0, firstChanged), ...changed, ...behind]
}

/** The top-level headings in order. Those that did not change are the same objects as the last time, and so is the list. */
export function getTOC(kivo: Engine): readonly TocItem[] {
  const { scrollPage, transactions, inlineEngine } = kivo.editor
  if (!scrollPage) return []
  const labels = inlineEngine.collectReferenceDefinitions()
  const features = featuresOf(kivo)
  const records = transactions.candidateState
  const last = outlines.get(kivo)
  const places = placesOfHeadings(records, last)
  const isSame = last?.places === places && last.labels === labels && last.features === features
  // An undo brings back a record with a new block.
  if (isSame && areChildren(last.headings, scrollPage.children, places)) {
    outlines.set(kivo, { ...last, records })
    return last.items
  }
  const headings: BlockNode[] = []
  const items: TocItem[] = []
  for (const place of places) {
    const [state, heading] = [records[place], scrollPage.find(place)]
    if (!isHeadingState(state) || !heading) continue
    const slug = stableSlug(heading)
    let entry = entries.get(state)
    const isRead = entry?.features === features && (entry.labels === labels || !state.text.includes('['))
    if (!entry || !isRead || entry.item.slug !== slug) {
      const item = entry && isRead ? { ...entry.item, slug } : readHeading(kivo.options, state, slug, labels)
      entry = { item, labels, features }
      entries.set(state, entry)
      elements.set(item, heading.domNode)
    }
    headings.push(heading)
    items.push(entry.item)
  }
  outlines.set(kivo, { records, places, headings, labels, features, items })
  return items
}

const areChildren = (
  headings: readonly BlockNode[],
  children: readonly BlockNode[],
  places: readonly number[],
): boolean => headings.every((heading, index) => heading === children[places[index] ?? -1])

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

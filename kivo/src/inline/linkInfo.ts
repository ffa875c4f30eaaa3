import { CLASS_NAMES } from '../config/classNames'
import { getBlock } from '../page/getBlock'
import { findContentDOM, getOffsetOfParagraph } from './pagePosition'

const { PK_LINK, PK_REFERENCE_LINK, PK_RAW_HTML, PK_AUTO_LINK, PK_AUTO_LINK_EXTENSION } = CLASS_NAMES

/** The links of the text, as the inline view draws them. */
export const LINK_SELECTOR = [
  `span.${PK_LINK}`,
  ...[PK_REFERENCE_LINK, PK_RAW_HTML, PK_AUTO_LINK, PK_AUTO_LINK_EXTENSION].map((name) => `a.${name}`),
].join(', ')

export interface LinkInfo {
  /** Null for a link that must not be followed. */
  readonly href: string | null
  /** The link's Markdown; of a link in the preview of an HTML block, its markup. */
  readonly raw: string
  readonly text: string
  /** Where the Markdown stands in the block's text. */
  readonly range: { readonly start: number; readonly end: number } | null
}

/** What a link's element stands for; null for an element that is no link of the text. */
export function getLinkInfo(link: HTMLElement): LinkInfo | null {
  const { raw } = link.dataset
  if (!raw) return null
  return { href: link.getAttribute('href') || null, raw, text: link.textContent, range: rangeOf(link, raw) }
}

/** Looked up when it is asked for: text before the link comes and goes without the link being drawn anew. */
function rangeOf(link: HTMLElement, raw: string): LinkInfo['range'] {
  const content = findContentDOM(link)
  const block = getBlock(content)
  if (!content || !block?.isContent()) return null
  const start = block.text.lastIndexOf(raw, getOffsetOfParagraph(link, content))
  return start < 0 ? null : { start, end: start + raw.length }
}

export const findLinkWrapper = (target: EventTarget | null): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>(LINK_SELECTOR) : null

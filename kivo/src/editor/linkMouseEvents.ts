import { getBlock } from '../block/base/getBlock'
import { CLASS_NAMES } from '../config/classNames'
import type { Engine } from '../engine'
import { findContentDOM, getOffsetOfParagraph } from '../selection/dom'

const { PK_LINK, PK_REFERENCE_LINK, PK_RAW_HTML, PK_AUTO_LINK, PK_AUTO_LINK_EXTENSION, PK_HIDE } = CLASS_NAMES

/** The links of the text, as the inline view draws them. */
export const LINK_SELECTOR = [
  `span.${PK_LINK}`,
  ...[PK_REFERENCE_LINK, PK_RAW_HTML, PK_AUTO_LINK, PK_AUTO_LINK_EXTENSION].map((name) => `a.${name}`),
].join(', ')

const PREVIEW_ANCHOR_SELECTOR = `.${CLASS_NAMES.PK_HTML_PREVIEW} a[href]`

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

export const isModifierClick = ({ metaKey, ctrlKey }: MouseEvent): boolean => metaKey || ctrlKey

/** Only links whose Markdown is out of sight need a tool to change them. */
function isPopoverTarget(link: HTMLElement): boolean {
  if (link.matches(`.${PK_AUTO_LINK}, .${PK_AUTO_LINK_EXTENSION}`)) return false
  return (
    link.classList.contains(PK_RAW_HTML) || link.previousElementSibling?.classList.contains(PK_HIDE) === true
  )
}

/** Offers the link tools under the pointer and lets the host follow links; the page itself never leaves the document. */
export function attachLinkMouseHandlers({ eventCenter, domNode, options }: Engine): void {
  eventCenter.attachDOMEvent(domNode, 'mouseover', ({ target }: MouseEvent) => {
    const link = findLinkWrapper(target)
    const linkInfo = link && !options.hideLinkPopup && isPopoverTarget(link) ? getLinkInfo(link) : null
    if (!link || !linkInfo) return
    const owner = getBlock(findContentDOM(link))
    const block = owner?.isContent() ? owner : null
    eventCenter.emit('kivo-link-tools', { reference: link, linkInfo, block })
  })
  eventCenter.attachDOMEvent(domNode, 'mouseout', ({ target, relatedTarget }: MouseEvent) => {
    const link = findLinkWrapper(target)
    const staysInside = relatedTarget instanceof Node && link?.contains(relatedTarget)
    if (link && !staysInside) eventCenter.emit('kivo-link-tools', { reference: null })
  })
  eventCenter.attachDOMEvent(domNode, 'auxclick', keepFromNavigating)
  // Before the listeners that may draw the link anew.
  eventCenter.attachDOMEvent(
    domNode,
    'click',
    (event) => {
      keepFromNavigating(event)
      const data = isModifierClick(event) ? followedLink(event.target) : null
      if (data?.href) eventCenter.emit('format-click', { event, formatType: 'link', data })
    },
    true,
  )
}

function keepFromNavigating(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('a, area')) event.preventDefault()
}

function followedLink(target: EventTarget | null): (Pick<LinkInfo, 'href'> & Partial<LinkInfo>) | null {
  const link = findLinkWrapper(target)
  if (link) return getLinkInfo(link)
  const anchor = target instanceof Element ? target.closest(PREVIEW_ANCHOR_SELECTOR) : null
  return anchor && { href: anchor.getAttribute('href'), raw: anchor.outerHTML, text: anchor.textContent }
}

/*
 * Turns pointer events on the editor's element into two events for the host: `kivo-link-tools`
 * when a link is entered or left, and `format-click` when one is clicked with the modifier. Both
 * look for the link with `findLinkWrapper` and describe it with `getLinkInfo`; a click also falls
 * back to anchors inside an HTML preview. Navigation is prevented separately, whether or not the
 * host is told.
 */
import { CLASS_NAMES } from '../config/classNames'
import type { Engine } from '../engine'
import { findLinkWrapper, getLinkInfo, type LinkInfo } from '../inline/linkInfo'
import { findContentDOM } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { isModifierClick } from '../utils/events'

const { PK_RAW_HTML, PK_AUTO_LINK, PK_AUTO_LINK_EXTENSION, PK_HIDE } = CLASS_NAMES

const PREVIEW_ANCHOR_SELECTOR = `.${CLASS_NAMES.PK_HTML_PREVIEW} a[href]`

/** Only links whose Markdown is out of sight need a tool to change them. */
function isPopoverTarget(link: HTMLElement): boolean {
  // `previousElementSibling` skips plain text, so an automatic link behind some other hidden
  // marker could pass the test below. It is ruled out first.
  if (link.matches(`.${PK_AUTO_LINK}, .${PK_AUTO_LINK_EXTENSION}`)) return false
  return (
    link.classList.contains(PK_RAW_HTML) || link.previousElementSibling?.classList.contains(PK_HIDE) === true
  )
}

/** Offers the link tools under the pointer and lets the host follow links; the browser follows none. */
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
    // `mouseout` also bubbles up when the pointer moves between elements within one link. Without
    // this check the tools would be withdrawn while the pointer is still on it.
    const staysInside = relatedTarget instanceof Node && link?.contains(relatedTarget)
    if (link && !staysInside) eventCenter.emit('kivo-link-tools', { reference: null })
  })
  // Browsers report the middle button as `auxclick`, not as `click`, and would open the link in a
  // new tab.
  eventCenter.attachDOMEvent(domNode, 'auxclick', keepFromNavigating)
  // Before the listeners that may draw the link anew.
  eventCenter.attachDOMEvent(
    domNode,
    'click',
    (event) => {
      keepFromNavigating(event)
      const data = isModifierClick(event) ? followedLink(event.target) : null
      // A link without a usable `href` still loses its default action above, but the host hears
      // nothing of it.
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
  // An anchor in a preview has no `range` or other link data, which is why the result is partial
  // and carries just these three fields.
  const anchor = target instanceof Element ? target.closest(PREVIEW_ANCHOR_SELECTOR) : null
  return anchor && { href: anchor.getAttribute('href'), raw: anchor.outerHTML, text: anchor.textContent }
}

import { getLinkInfo, LINK_SELECTOR } from './linkInfo'

export const READING_LINK_SELECTOR = `${LINK_SELECTOR}, a[href]`

/** Where a link leads, also one in the preview of a block. */
export const readingHref = (link: HTMLElement): string =>
  getLinkInfo(link)?.href || link.getAttribute('href') || ''

/** Makes the links of a document that is read reachable by keyboard, and known as links to whoever cannot see them. */
export function prepareReadingLinks(container: Element): void {
  for (const link of container.querySelectorAll<HTMLElement>(READING_LINK_SELECTOR)) {
    const href = readingHref(link)
    if (!href) continue
    link.setAttribute('href', href)
    link.tabIndex = 0
    link.role = 'link'
  }
}

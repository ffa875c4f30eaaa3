import { resolveExportImageSrc, resolveLinkHref } from '../utils/image'

const MARK = 'data-quirelle-markdown'

/** A page that shows, loads and runs nothing. */
export const parseHtml = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/**
 * Marks HTML whose plain-text flavour is its Markdown, which a later paste prefers. Other programs do not know the
 * document's folder, so files are named in full, and drop the boxes of tasks, unless these are text.
 */
export function markAsMarkdown(html: string, isRightToLeft: boolean): string {
  const page = parseHtml(html)
  for (const image of page.querySelectorAll('img[src]'))
    image.setAttribute('src', resolveExportImageSrc(image.getAttribute('src') ?? ''))
  for (const link of page.querySelectorAll('a[href]'))
    link.setAttribute('href', resolveLinkHref(link.getAttribute('href') ?? ''))
  for (const box of page.querySelectorAll('input[type="checkbox"]'))
    box.replaceWith(box.hasAttribute('checked') ? '☑' : '☐')
  const wrapper = page.createElement('div')
  wrapper.setAttribute(MARK, '1')
  if (isRightToLeft) wrapper.dir = 'rtl'
  wrapper.append(...page.body.childNodes)
  return wrapper.outerHTML
}

export function isMarkedAsMarkdown(html: string): boolean {
  if (!html.includes(MARK)) return false
  const [wrapper, ...others] = parseHtml(html).body.children
  return others.length === 0 && wrapper?.localName === 'div' && wrapper.getAttribute(MARK) === '1'
}

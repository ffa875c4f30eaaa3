import { resolveExportImageSrc, resolveLinkHref } from '../utils/image'

const MARK = 'data-quirelle-markdown'
/** How many letters and signs that Markdown has: an editor that keeps the mark offers another text when its own is copied. */
const LENGTH = 'data-quirelle-length'

const lengthOf = (markdown: string): string => String(markdown.replace(/\s/g, '').length)

/** Blocks that word processors take for a part of the line before them. */
const UNKNOWN_BLOCKS =
  'article, aside, figcaption, footer, header, legend, main, nav, search, section, summary'

const LOOKS = {
  mark: 'background-color: yellow',
  del: 'text-decoration: line-through',
  ins: 'text-decoration: underline',
}

/** A page that shows, loads and runs nothing. */
export const parseHtml = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/**
 * Marks HTML whose plain-text flavour is its Markdown, which a later paste prefers. Other programs do not know the
 * document's folder, so files are named in full, and drop the boxes of tasks, unless these are text.
 */
export function markAsMarkdown(html: string, markdown: string, isRightToLeft: boolean): string {
  const page = parseHtml(html)
  for (const image of page.querySelectorAll('img[src]'))
    image.setAttribute('src', resolveExportImageSrc(image.getAttribute('src') ?? ''))
  for (const link of page.querySelectorAll('a[href]'))
    link.setAttribute('href', resolveLinkHref(link.getAttribute('href') ?? ''))
  for (const box of page.querySelectorAll('input[type="checkbox"]'))
    box.replaceWith(box.hasAttribute('checked') ? '☑' : '☐')
  carryLooks(page)
  const wrapper = page.createElement('div')
  wrapper.setAttribute(MARK, '1')
  wrapper.setAttribute(LENGTH, lengthOf(markdown))
  if (isRightToLeft) wrapper.dir = 'rtl'
  wrapper.append(...page.body.childNodes)
  // Without a body around them, LibreOffice leaves out the texts of elements that it does not know.
  return `<html><body>${wrapper.outerHTML}</body></html>`
}

/** What word processors do not show looks the same by an element within it that they do. */
function carryLooks(page: Document): void {
  const fill = (element: Element, name: 'div' | 'span', style = '') => {
    const known = page.createElement(name)
    if (style) known.setAttribute('style', style)
    known.append(...element.childNodes)
    element.append(known)
  }
  for (const block of page.querySelectorAll(UNKNOWN_BLOCKS)) fill(block, 'div')
  for (const [name, style] of Object.entries(LOOKS))
    for (const element of page.querySelectorAll(name)) fill(element, 'span', style)
  // Theirs have no lines by themselves.
  for (const table of page.querySelectorAll('table:not([border])'))
    for (const [name, size] of Object.entries({ border: '1', cellspacing: '0', cellpadding: '4' }))
      table.setAttribute(name, size)
  for (const reading of page.querySelectorAll('ruby:not(:has(rp)) > rt')) {
    const [opening, closing] = [page.createElement('rp'), page.createElement('rp')]
    opening.append('(')
    closing.append(')')
    reading.before(opening)
    reading.after(closing)
  }
}

/** Whether `text`, which comes with the HTML, is the Markdown that it was made of. */
export function isMarkedAsMarkdown(html: string, text: string): boolean {
  if (!html.includes(MARK)) return false
  const [wrapper, ...others] = parseHtml(html).body.children
  return (
    others.length === 0 &&
    wrapper?.localName === 'div' &&
    wrapper.getAttribute(MARK) === '1' &&
    (wrapper.getAttribute(LENGTH) ?? lengthOf(text)) === lengthOf(text)
  )
}

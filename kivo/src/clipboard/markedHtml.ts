const MARK = 'data-quirelle-markdown'

/** A page that shows, loads and runs nothing. */
export const parseHtml = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/** Marks HTML whose plain-text flavour is its Markdown, which a later paste prefers. */
export function markAsMarkdown(html: string): string {
  const page = parseHtml(html)
  const wrapper = page.createElement('div')
  wrapper.setAttribute(MARK, '1')
  wrapper.append(...page.body.childNodes)
  return wrapper.outerHTML
}

export function isMarkedAsMarkdown(html: string): boolean {
  if (!html.includes(MARK)) return false
  const [wrapper, ...others] = parseHtml(html).body.children
  return others.length === 0 && wrapper?.localName === 'div' && wrapper.getAttribute(MARK) === '1'
}

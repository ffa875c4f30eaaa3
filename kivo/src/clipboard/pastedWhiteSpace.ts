/** What has a line of its own in code. */
export const LINES = 'div, p, li, tr, pre'

/** Beside these, and at the edges within them, white space and line breaks are not seen. */
export const BLOCKS =
  `${LINES}, body, table, caption, thead, tbody, tfoot, td, th, ul, ol, dl, dt, dd, blockquote, hr, h1, h2, h3, h4, h5, h6, ` +
  'section, article, main, header, footer, nav, aside, figure, figcaption, details, summary, address, center, form'

export const isEmpty = (element: Element): boolean =>
  !element.textContent.trim() && !element.querySelector('img')

export function textsIn(root: Element): Text[] {
  const texts: Text[] = []
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let text = walker.nextNode(); text instanceof Text; text = walker.nextNode()) texts.push(text)
  return texts
}

/** How the white space of a text is shown, as far as styles tell. */
export function whiteSpaceOf({ parentElement }: Text): string {
  const owner = parentElement?.closest<HTMLElement>(
    'pre, [style*="white-space:"], [style*="white-space-collapse"]',
  )
  return owner?.style.whiteSpace || owner?.style.whiteSpaceCollapse || (owner ? 'pre' : '')
}

export const isKept = (whiteSpace: string): boolean => /^(?:pre|break-spaces)/.test(whiteSpace)

/** Beside blocks, white space is mostly that of the source. */
export function isSeen(text: Text): boolean {
  const { parentElement, previousSibling, nextSibling } = text
  const isBesideBlock = [previousSibling ?? parentElement, nextSibling ?? parentElement].some(
    (node) => node instanceof Element && node.matches(BLOCKS),
  )
  return !isBesideBlock || text.data.trim() !== '' || isKept(whiteSpaceOf(text))
}

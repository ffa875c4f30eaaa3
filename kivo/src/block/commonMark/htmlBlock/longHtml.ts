import { element } from '../../../inline/renderer/element'

/** From so many elements on, one is divided into parts of that size. */
const LONG = 300
const PART_SIZE = 100

const HOLDERS = 'div, section, article, main, blockquote, details'
/** These stand one below the other, whatever is around them. */
const FLOW =
  ':is(p, div, h1, h2, h3, h4, h5, h6, ul, ol, dl, pre, blockquote, table, hr, section, article):not([style], [align])'

/**
 * The browser lays out thousands of paragraphs for seconds, each time that they are shown. So they stand in parts, of which
 * it skips those out of sight.
 */
export function divideLongParts(html: DocumentFragment): void {
  for (const holder of [html, ...html.querySelectorAll(HOLDERS)])
    if (holder.childElementCount >= LONG && [...holder.childNodes].every(isInFlow)) divide(holder)
}

const isInFlow = (node: Node): boolean =>
  node instanceof Element ? node.matches(FLOW) : !node.textContent?.trim()

function divide(holder: ParentNode): void {
  const children = [...holder.children]
  for (let start = 0; start < children.length; start += PART_SIZE) {
    const part = element('div', 'pk-html-part')
    children[start]?.before(part)
    part.append(...children.slice(start, start + PART_SIZE))
  }
}

import { INLINE_FORMAT_ROWS, type InlineFormatName } from '../config/inlineFormats'

/** The formats that are written by marks, with a selector for the elements that mean them. */
const FORMATS = INLINE_FORMAT_ROWS.flatMap(([name, { elements, option }]) =>
  option ? [] : [{ name, element: elements[0], selector: elements.join() }],
)

const BLOCKS = 'p, div, h1, h2, h3, h4, h5, h6, ul, ol, table, pre, blockquote, hr, section, article'

/**
 * Makes inline formats such as Markdown can write them. Other programs format by style, take formats back by style, cut one
 * format into many pieces and put it around whole paragraphs.
 */
export function normalizeFormats(root: HTMLElement): void {
  for (const element of root.querySelectorAll<HTMLElement>('[style]')) followStyle(element)
  for (const { selector } of FORMATS) {
    for (const element of root.querySelectorAll(selector))
      if (element.parentElement?.closest(selector) || element.querySelector(BLOCKS)) unwrap(element)
    for (const element of root.querySelectorAll(selector)) joinNeighbours(element, selector)
    for (const element of root.querySelectorAll(selector)) releasePunctuation(element)
  }
}

/** Between punctuation and a letter, marks would be read as text. */
function releasePunctuation(element: Element): void {
  const { nextSibling: next, lastChild: last } = element
  const [, punctuation = ''] = /[^\p{P}](\p{P}+)$/u.exec(last instanceof Text ? last.data : '') ?? []
  if (!(last instanceof Text) || !punctuation || !/^[\p{L}\p{N}]/u.test(next?.textContent ?? '')) return
  last.data = last.data.slice(0, -punctuation.length)
  element.after(punctuation)
}

/** A styled span gives way to elements of its formats, and so does an element whose own format its style takes back. */
function followStyle(element: HTMLElement): void {
  const own = FORMATS.find(({ selector }) => element.matches(selector))
  const styled = formatsOf(element.style)
  if (element.localName !== 'span' && (!own || styled[own.name] !== false)) return
  let content: Node[] = [...element.childNodes]
  for (const { name, element: wrapping, selector } of FORMATS.toReversed()) {
    if (!styled[name] || element.parentElement?.closest(selector)) continue
    const wrapper = element.ownerDocument.createElement(wrapping)
    wrapper.append(...content)
    content = [wrapper]
  }
  element.replaceWith(...content)
}

/** What a style says of each format; undefined where it says nothing. */
function formatsOf(style: CSSStyleDeclaration): Partial<Record<InlineFormatName, boolean | undefined>> {
  const weight = style.fontWeight.trim().toLowerCase()
  const slant = style.fontStyle.trim().toLowerCase()
  const isBold = /^bold/.test(weight) || Number.parseInt(weight, 10) >= 600
  return {
    strong: weight === '' || weight === 'inherit' ? undefined : isBold,
    em: /^(?:italic|oblique)/.test(slant) || (slant === 'normal' ? false : undefined),
    del: style.textDecorationLine.includes('line-through') || undefined,
  }
}

/** One format cut into pieces would be written with markers between them. */
function joinNeighbours(element: Element, selector: string): void {
  for (
    let next = element.nextSibling;
    next instanceof Element && next.matches(selector);
    next = element.nextSibling
  ) {
    element.append(...next.childNodes)
    next.remove()
  }
}

const unwrap = (element: Element): void => element.replaceWith(...element.childNodes)

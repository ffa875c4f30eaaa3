import { WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { INLINE_FORMAT_ROWS, type InlineFormatName } from '../config/inlineFormats'
import { codePointAfter, codePointBefore } from '../inline/characters'

/** The formats that are written by marks, with a selector for the elements that mean them. */
const FORMATS = INLINE_FORMAT_ROWS.flatMap(([name, { elements, option }]) =>
  option ? [] : [{ name, element: elements[0], selector: elements.join() }],
)

const FORMAT = FORMATS.map(({ selector }) => selector).join()

/** These are written with the same character, so that their marks are one run where they meet. */
const STARS = 'strong, b, em, i'

const HTML = WRITTEN_AS_HTML.join()

/** The elements for figures that a style sets above or below the line: without them, 10³ would be 103. */
const RAISED: ReadonlyMap<string, string> = new Map([
  ['super', 'sup'],
  ['sub', 'sub'],
])

/** Markdown has nothing for these. */
const UNWRITTEN =
  'span:not(:empty), font, small, big, kbd, samp, tt, var, abbr, cite, dfn, ins, time, label, data'

const CODE = 'code:not(pre *, .inline-math)'

const BLOCKS =
  'p, div, h1, h2, h3, h4, h5, h6, ul, ol, dl, table, pre, blockquote, hr, section, article, center, figure'

/**
 * Makes inline formats such as Markdown can write them. Other programs format by style, take formats back by style, cut one
 * format into many pieces and put it around whole paragraphs.
 */
export function normalizeFormats(root: HTMLElement): void {
  for (const element of root.querySelectorAll<HTMLElement>('[style]')) followStyle(element)
  for (const element of root.querySelectorAll(UNWRITTEN)) unwrap(element)
  root.normalize()
  for (const element of root.querySelectorAll(HTML)) if (element.querySelector(BLOCKS)) unwrap(element)
  for (const { selector } of FORMATS)
    for (const element of root.querySelectorAll(selector))
      if (element.parentElement?.closest(selector) || element.querySelector(BLOCKS)) unwrap(element)
  for (const code of root.querySelectorAll(CODE)) {
    joinNeighbours(code, CODE)
    if (code.firstElementChild) code.replaceWith(...codeWithoutFormats(code))
  }
  // The innermost come first.
  for (const element of [...root.querySelectorAll(`${FORMAT}, ${HTML}`)].reverse()) splitAtBreaks(element)
  do
    for (const { selector } of FORMATS)
      for (const element of root.querySelectorAll(selector)) joinNeighbours(element, selector)
  while ([...root.querySelectorAll(FORMAT)].reverse().filter(releaseEdges).length > 0)
}

/** Marks and links in code would be read as code: links part it, and its formats go. */
function codeWithoutFormats(code: Element): Node[] {
  const parts: Node[] = []
  const addCode = (text: string): void => {
    const last = parts.at(-1)
    if (last instanceof Element && last.localName === 'code') last.append(text)
    else if (text) {
      const part = code.ownerDocument.createElement('code')
      part.append(text)
      parts.push(part)
    }
  }
  const add = (node: Node): void => {
    if (!(node instanceof Element)) addCode(node.textContent ?? '')
    else if (node.matches('img, br')) parts.push(node)
    else if (node.matches('a[href]')) {
      node.replaceChildren(...codeWithoutFormats(node))
      parts.push(node)
    } else for (const child of [...node.childNodes]) add(child)
  }
  for (const child of [...code.childNodes]) add(child)
  return parts
}

/** A format may neither begin nor end with a line break, nor go on below an empty line. */
function splitAtBreaks(element: Element): void {
  if (!element.querySelector(':scope > br')) return
  const parts: Element[] = []
  for (const node of [...element.childNodes]) {
    const last = parts.at(-1)
    if (node instanceof Element && node.localName === 'br') parts.push(node)
    else if (last && last.localName !== 'br') last.append(node)
    else {
      const part = element.cloneNode()
      if (!(part instanceof Element)) return
      part.append(node)
      parts.push(part)
    }
  }
  element.replaceWith(...parts)
}

type Side = 'start' | 'end'

/**
 * Between punctuation and a letter, marks would be read as text: punctuation at the edge of a format leaves it, and where
 * something else stands there the format goes. Returns whether that changed anything.
 */
function releaseEdges(element: Element): boolean {
  const side = (['start', 'end'] as const).find(
    (edge) => isSign(characterIn(element, edge, element)) && isLetter(characterBeside(element, edge)),
  )
  if (!side) return false
  const edge = side === 'start' ? element.firstChild : element.lastChild
  const text = edge instanceof Text ? edge.data : ''
  const signs = (side === 'start' ? SIGNS_BEFORE : SIGNS_BEHIND).exec(text)?.[0]
  if (!(edge instanceof Text) || !signs || signs === element.textContent) unwrap(element)
  else if (side === 'start') {
    element.before(signs)
    edge.data = text.slice(signs.length)
  } else {
    element.after(signs)
    edge.data = text.slice(0, -signs.length)
  }
  return true
}

const SIGNS_BEFORE = /^[\p{P}\p{S}]+/u
const SIGNS_BEHIND = /(?<![\p{P}\p{S}])[\p{P}\p{S}]+$/u

const isSign = (character: string): boolean => /[\p{P}\p{S}]/u.test(character)
const isLetter = (character: string): boolean => /[^\s\p{P}\p{S}]/u.test(character)

/** The character that Markdown has at an edge of a node, behind the marks that run together with those of `format`. */
function characterIn(node: Node | null, side: Side, format: Element): string {
  if (node instanceof Text)
    return side === 'start' ? codePointAfter(node.data, 0) : codePointBefore(node.data, node.length)
  if (!(node instanceof Element) || node.localName === 'br') return ''
  if (node !== format && !haveSameMarks(node, format)) return '*'
  return characterIn(side === 'start' ? node.firstChild : node.lastChild, side, format)
}

function characterBeside(element: Element, side: Side): string {
  for (let node = element; ; ) {
    const next = side === 'start' ? node.previousSibling : node.nextSibling
    if (next) return characterIn(next, side === 'start' ? 'end' : 'start', element)
    const { parentElement: parent } = node
    if (!parent || !haveSameMarks(parent, element)) return parent?.matches(`a, ${FORMAT}, ${HTML}`) ? '*' : ''
    node = parent
  }
}

const haveSameMarks = (one: Element, other: Element): boolean => one.matches(STARS) && other.matches(STARS)

/** A styled span gives way to elements of its formats, and so does an element whose own format its style takes back. */
function followStyle(element: HTMLElement): void {
  const own = FORMATS.find(({ selector }) => element.matches(selector))
  const styled = formatsOf(element.style)
  if (element.localName !== 'span' && (!own || styled[own.name] !== false)) return
  let content: Node[] = [...element.childNodes]
  const wrap = (name: string): void => {
    const wrapper = element.ownerDocument.createElement(name)
    wrapper.append(...content)
    content = [wrapper]
  }
  const raised = RAISED.get(element.style.verticalAlign)
  if (raised) wrap(raised)
  for (const { name, element: wrapping, selector } of FORMATS.toReversed())
    if (styled[name] && !element.parentElement?.closest(selector)) wrap(wrapping)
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

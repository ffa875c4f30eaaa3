import { element } from './element'
import type { TocOptions } from './options'
import { EXPORT_SANITIZE_CONFIG, sanitize, TOC_SANITIZE_CONFIG } from './sanitize'

const MARKER = /^\s*\[toc\]\s*$/i
const MARKER_LINE = /^ {0,3}\[toc\] *$/im
/** An exported label also keeps its marks of added and removed text. */
const LABEL_CONFIG = {
  ...TOC_SANITIZE_CONFIG,
  ALLOWED_TAGS: [...TOC_SANITIZE_CONFIG.ALLOWED_TAGS, 'ins'],
  ALLOWED_ATTR: ['class'],
}
const DIFF_MARK = 'ins.idiff.addition, del.idiff.deletion'

/** Lists the article's headings in the place of its first "[TOC]". Without a heading to list, the marker stays. */
export function insertToc(article: Element, { tocTitle, tocIncludeTopHeading }: TocOptions): void {
  const headings = article.querySelectorAll(`${tocIncludeTopHeading ? 'h1, ' : ''}h2, h3, h4, h5, h6`)
  const marker = headings.length > 0 && (findMarkerParagraph(article) ?? cutOutMarkerLine(article))
  if (!marker) return
  const title = element('p', 'toc-title', sanitize(tocTitle || 'Table of Contents', EXPORT_SANITIZE_CONFIG))
  marker.replaceWith(element('div', 'toc-container', title, listHeadings(headings)))
}

function findMarkerParagraph(article: Element): Element | undefined {
  return [...article.querySelectorAll('p')].find(
    (paragraph) =>
      paragraph.childElementCount === 0 &&
      MARKER.test(paragraph.textContent) &&
      !paragraph.closest('pre, code'),
  )
}

/** A marker that is one line of several. Its paragraph is split there, since a paragraph cannot hold a list. */
function cutOutMarkerLine(article: Element): ChildNode | undefined {
  for (const block of [article, ...article.querySelectorAll('p, div, center, details')]) {
    for (const text of block.childNodes) {
      if (!(text instanceof Text)) continue
      const line = MARKER_LINE.exec(text.data)
      if (!line || block.closest('pre, code, svg')) continue
      const beginsLine = line.index > 0 || !text.previousSibling
      const endsLine = line.index + line[0].length < text.length || !text.nextSibling
      if (!beginsLine || !endsLine) continue
      const marker = text.splitText(line.index)
      const rest = marker.splitText(line[0].length)
      if (block.localName === 'p') splitParagraph(block, text, marker, rest)
      return marker
    }
  }
  return undefined
}

function splitParagraph(paragraph: Element, before: Text, marker: Text, rest: Text): void {
  before.data = before.data.trimEnd()
  rest.data = rest.data.trimStart()
  const following = element('p', paragraph.className)
  while (marker.nextSibling) following.append(marker.nextSibling)
  paragraph.after(marker, following)
  for (const part of [paragraph, following]) if (part.innerHTML === '') part.remove()
}

/** An entry stands under the nearest one before it that has a higher rank. */
function listHeadings(headings: Iterable<Element>): HTMLElement {
  const list = element('ul', 'toc-list')
  const open: { readonly level: number; readonly item: HTMLElement }[] = []
  for (const heading of headings) {
    const level = Number(heading.localName[1])
    while ((open.at(-1)?.level ?? 0) >= level) open.pop()
    const link = element('a', `toc-h${level}`, getTocLabel(heading))
    link.setAttribute('href', `#${heading.id}`)
    const item = element('li', '', element('span', '', link, element('span', 'dots')))
    const parent = open.at(-1)?.item
    const siblings = parent ? (parent.querySelector('ul') ?? parent.appendChild(element('ul', ''))) : list
    siblings.append(item)
    open.push({ level, item })
  }
  return list
}

/** Emphasis stays; pictures and formulas become their texts, and a link its label. */
function getTocLabel(heading: Element): Node | string {
  if (heading.childElementCount === 0) return heading.textContent
  const label = heading.ownerDocument.importNode(heading, true)
  for (const image of label.querySelectorAll('img')) image.replaceWith(image.alt)
  for (const formula of label.querySelectorAll('.katex'))
    formula.replaceWith(formula.ariaLabel ?? formula.textContent)
  for (const part of label.querySelectorAll('[class]')) {
    if (part.matches(DIFF_MARK))
      part.className = part.localName === 'ins' ? 'idiff addition' : 'idiff deletion'
    else part.removeAttribute('class')
  }
  return sanitize(label.innerHTML, LABEL_CONFIG)
}

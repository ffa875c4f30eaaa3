import { WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { PREVIEW_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { sanitizer } from '../utils/sanitize'
import { parseHtml } from './markedHtml'
import { restoreLists } from './pastedLists'
import { straightenTables } from './pastedTables'

const INVISIBLE = 'style, script, noscript, title, template, meta, link'

/** Markdown repeats the marks of a list or quote on every line in it. */
const MOST_LEVELS = 30
const WITH_MARKS = 'ul, ol, blockquote'

/** What code has for its lines. */
const LINES = 'div, p, li, tr, pre, [style*="display: block"], [style*="display: flex"]'

const BLOCKS = 'body, p, div, li, td, th, h1, h2, h3, h4, h5, h6, blockquote'

/** How far into their HTML other programs say who they are, in characters. */
const INTRODUCTION = 2000

/** Whoever writes there does not write Markdown: its marks are mere characters. */
export const isFromWordProcessor = (html: string): boolean =>
  /generator[^>]{1,99}(?:Office|Word)|microsoft-com:office:word|docs-internal-guid/i.test(
    html.slice(0, INTRODUCTION),
  )

/**
 * HTML from elsewhere in the form that Markdown can be made of. `text` is what the other program shows of it. Nothing in the
 * HTML runs or is loaded: it lives in a page of its own.
 */
export function normalizePastedHtml(html: string, text: string): HTMLElement {
  const page = parseHtml(html)
  const isFromOffice = page.querySelector('meta[name="generator"][content*="Office"]') !== null
  for (const element of page.querySelectorAll(INVISIBLE)) element.remove()
  for (const source of page.querySelectorAll('annotation[encoding="application/x-tex"]'))
    restoreFormula(source)
  for (const formula of page.querySelectorAll('math')) formula.replaceWith(formula.textContent)
  const body = sanitizer.sanitize(page.body, { ...PREVIEW_SANITIZE_CONFIG, RETURN_DOM: true })
  if (!(body instanceof HTMLElement)) return parseHtml('').body

  for (const code of body.querySelectorAll('pre:not(pre pre)')) restoreLines(code)
  for (const element of body.querySelectorAll<HTMLElement>('[style*="white-space"]')) restoreCode(element)
  // Their attributes are about the page that they come from.
  for (const element of body.querySelectorAll(WRITTEN_AS_HTML.join()))
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
  for (const link of body.querySelectorAll('a'))
    if (link.textContent === link.getAttribute('href')) link.replaceWith(link.textContent)
    else moveIntoHeading(link)
  if (isFromWordProcessor(html)) for (const link of body.querySelectorAll('a[href^="#"]')) unlink(link)
  removeIdleBreaks(body)
  restoreLists(body, isFromOffice)
  flattenDeepest(body)
  straightenTables(body)
  if (text) joinWrappedLines(body, text)
  return body
}

/** To a place of the document that it comes from, such as a note and back. The number before a note stands beside it. */
function unlink(link: Element): void {
  const isNumber =
    !link.previousSibling && link.nextSibling instanceof Text && /^\S/.test(link.nextSibling.data)
  link.replaceWith(...link.childNodes, isNumber && /^\S+$/.test(link.textContent) ? ' ' : '')
}

/** At the edges of a block, line breaks break no line. */
function removeIdleBreaks(body: Element): void {
  const isEdge = (lineBreak: Element, side: 'previousSibling' | 'nextSibling'): boolean => {
    let beside = lineBreak[side]
    while (beside instanceof Text && !beside.data.trim()) beside = beside[side]
    const edge = beside ?? lineBreak.parentElement
    return edge instanceof Element && edge.matches(beside ? `${BLOCKS}, ul, ol, table, pre, hr` : BLOCKS)
  }
  const breaks = [...body.querySelectorAll('br')]
  for (const lineBreak of breaks) if (isEdge(lineBreak, 'previousSibling')) lineBreak.remove()
  for (const lineBreak of breaks.reverse()) if (isEdge(lineBreak, 'nextSibling')) lineBreak.remove()
}

/** News pages make links of whole headings. In Markdown the link stands in the heading. */
function moveIntoHeading(link: Element): void {
  const heading = link.querySelector('h1, h2, h3, h4, h5, h6')
  if (heading?.textContent.trim() !== link.textContent.trim() || link.querySelector('img')) return
  link.before(heading)
  link.replaceChildren(...heading.childNodes)
  heading.append(link)
}

/** What is nested too deep stands at the deepest level that is left. */
function flattenDeepest(body: Element): void {
  const levels = new Map<Element, number>()
  for (const block of body.querySelectorAll(WITH_MARKS)) {
    const outer = block.parentElement?.closest(WITH_MARKS)
    const level = ((outer && levels.get(outer)) ?? 0) + 1
    levels.set(block, level)
    if (level <= MOST_LEVELS) continue
    const item = block.parentElement?.localName === 'li' ? block.parentElement : null
    if (item && block.localName !== 'blockquote') item.after(...block.children)
    else block.before(...block.childNodes)
    block.remove()
  }
}

/** A typeset formula has its source with it. */
function restoreFormula(source: Element): void {
  const formula =
    source.closest('.katex-display, mjx-container, .mwe-math-element') ??
    source.closest('.katex') ??
    source.closest('math')
  const isBlock = formula?.matches('.katex-display') || source.closest('math[display=block]') !== null
  const plain = source.ownerDocument.createElement(isBlock ? 'pre' : 'code')
  plain.className = isBlock ? 'multiple-math' : 'inline-math'
  plain.textContent = source.textContent.trim()
  formula?.replaceWith(plain)
}

/** Editors of code copy lines that keep their blanks by style, often each in an element of its own. */
function restoreCode(element: HTMLElement): void {
  if (
    element.style.whiteSpace !== 'pre' ||
    !element.matches('div, p, span, code') ||
    element.closest('pre, table')
  )
    return
  const text = linesOf(element).replace(/(?<!\n)\n+$/, '')
  if (!text.trim().includes('\n')) return
  const code = element.ownerDocument.createElement('pre')
  code.textContent = text.replaceAll('\u00a0', ' ')
  element.replaceWith(code)
}

/** Some pages show each line of code as an element. Those that may name the language stay. */
function restoreLines(code: Element): void {
  const text = linesOf(code)
  const holder = code.querySelector('code') ?? code
  holder.textContent = text
  if (holder !== code) code.replaceChildren(holder)
}

/** The text of code, whose lines may be elements. */
function linesOf(element: Element): string {
  const parts: string[] = []
  const endLine = (): void => {
    if (parts.length > 0 && !parts.at(-1)?.endsWith('\n')) parts.push('\n')
  }
  const add = (node: Node): void => {
    if (!(node instanceof Element)) {
      if (node instanceof Text && node.data) parts.push(node.data)
    } else if (node.localName === 'br') parts.push('\n')
    else {
      const isLine = node.matches(LINES)
      if (isLine) endLine()
      const start = parts.length
      for (const child of node.childNodes) add(child)
      if (isLine && parts.length === start) parts.push('\n')
      else if (isLine) endLine()
    }
  }
  for (const child of element.childNodes) add(child)
  return parts.join('')
}

/** Line feeds in HTML are mostly source formatting. Only those that the plain text has too were visible. */
function joinWrappedLines(body: Element, text: string): void {
  const seen = new Set<string>()
  for (const [, before, after] of text.matchAll(/(?<!\S)(\S+)[^\S\n]*\n\s*(?=(\S+))/g))
    seen.add(`${before}\n${after}`)
  const texts = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node instanceof Text; node = texts.nextNode()) {
    if (!node.data.includes('\n') || node.parentElement?.closest('pre, code')) continue
    node.data = node.data.replace(
      /(?:^|(?<!\S)(?=\S))(\S*)[^\S\n]*\n\s*(?=(\S*))/g,
      (gap, before: string, after: string) => (seen.has(`${before}\n${after}`) ? gap : `${before} `),
    )
  }
}

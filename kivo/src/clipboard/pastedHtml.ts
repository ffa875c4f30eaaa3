import { WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { PREVIEW_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { sanitizer } from '../utils/sanitize'
import { parseHtml } from './markedHtml'
import { restoreCode, restoreFences } from './pastedCode'
import { restoreFields } from './pastedFields'
import { restoreFormulas } from './pastedFormulas'
import { restoreBlocks, restoreGaps, restoreLineBreaks } from './pastedLineBreaks'
import { restoreLists, setTextsApart } from './pastedLists'
import { followText } from './pastedSelection'
import { straightenTables } from './pastedTables'
import { BLOCKS } from './pastedWhiteSpace'

const INVISIBLE = 'style, script, noscript, title, template, meta, link, colgroup'

/** Many pages draw these as pictures. */
const SMILEY = /^\p{Extended_Pictographic}(?:\p{Emoji}|\u200d|\ufe0f)*$/u

/** Markdown repeats the marks of a list or quote on every line in it. */
const MOST_LEVELS = 30
const WITH_MARKS = 'ul, ol, blockquote'

/** How far into their HTML other programs say who they are, in characters. */
const INTRODUCTION = 2000

/** Whoever writes there does not write Markdown: its marks are mere characters. */
export const isFromWordProcessor = (html: string): boolean =>
  /generator[^>]{1,99}(?:Office|Word|Excel)|microsoft-com:office:word|docs-internal-guid|google-sheets-html-origin/i.test(
    html.slice(0, INTRODUCTION),
  )

/** What programs for tables say of themselves. */
const SHEET =
  'meta[name="generator" i]:is([content*="Office"], [content*="Excel"]), google-sheets-html-origin'

/**
 * HTML from elsewhere in the form that Markdown can be made of. `text` is what the other program shows of it. Nothing in the
 * HTML runs or is loaded: it lives in a page of its own.
 */
export function normalizePastedHtml(html: string, text: string): HTMLElement {
  const page = parseHtml(html)
  const isFromOffice = page.querySelector('meta[name="generator"][content*="Office"]') !== null
  const isSheet = page.querySelector(SHEET) !== null
  for (const element of page.querySelectorAll(INVISIBLE)) element.remove()
  restoreFields(page.body, text)
  restoreFormulas(page.body)
  restoreBlocks(page.body)
  const body = sanitizer.sanitize(page.body, { ...PREVIEW_SANITIZE_CONFIG, RETURN_DOM: true })
  if (!(body instanceof HTMLElement)) return parseHtml('').body

  for (const image of body.querySelectorAll('img')) if (SMILEY.test(image.alt)) image.replaceWith(image.alt)
  if (text) followText(body, text)
  restoreCode(body, text)
  restoreGaps(body)
  restoreLineBreaks(body, text)
  restoreFences(body)
  // Their attributes are about the page that they come from.
  for (const element of body.querySelectorAll(WRITTEN_AS_HTML.join()))
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
  for (const link of body.querySelectorAll('a'))
    if (link.textContent === link.getAttribute('href')) link.replaceWith(link.textContent)
    else moveIntoHeading(link)
  if (isFromWordProcessor(html)) for (const link of body.querySelectorAll('a[href^="#"]')) unlink(link)
  for (const list of body.querySelectorAll('ul, ol')) setTextsApart(list)
  removeIdleBreaks(body)
  restoreLists(body, isFromOffice)
  flattenDeepest(body)
  straightenTables(body, isSheet)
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
    return edge instanceof Element && edge.matches(BLOCKS)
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

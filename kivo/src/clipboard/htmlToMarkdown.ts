import TurndownService from 'turndown'
import { restoreAlertQuotes } from '../block/gfm/githubAlertHtml'
import { CLASS_NAMES } from '../config/classNames'
import { DEFAULT_HTML_TO_MARKDOWN_CONFIG, WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { INLINE_FORMAT_ROWS } from '../config/inlineFormats'
import type { KivoOptions } from '../config/options'
import { codeToMarkdown, mathToMarkdown } from '../state/leafMarkdown'
import { encodeLinkDestination, encodeLinkTitle } from '../utils/markdownEscape'
import { codeInText } from './codeInText'
import { normalizeFormats } from './htmlToMarkdownFormats'
import { addTableRules } from './htmlToMarkdownTables'
import { escapeLines, escapeSigns, escapeTexts } from './literalText'

type Options = TurndownService.Options

/** Turns HTML into Markdown. Nothing of the HTML runs or is loaded. */
export class HtmlToMarkdown {
  private readonly options: Options

  constructor(options: Options = {}) {
    this.options = { ...DEFAULT_HTML_TO_MARKDOWN_CONFIG, ...options }
  }

  /** Elements are used up. `syntax` is given when the words of the page are text, whatever they look like. */
  generate(html: string | HTMLElement, syntax: KivoOptions | null = null): string {
    const body = typeof html === 'string' ? parse(html) : html
    restoreAlertQuotes(body)
    normalizeFormats(body)
    if (syntax) escapeTexts(body, syntax)
    else {
      escapeSigns(body)
      escapeLines(body)
    }
    // With this sign before it, a link would be an image.
    for (const { previousSibling: before } of body.querySelectorAll('a[href]'))
      if (before instanceof Text) before.data = before.data.replace(/!$/, '\\!')
    markSoftBreaks(body)
    const service = new TurndownService(this.options)
    // Markdown in the text keeps its meaning, but a tag would make the text disappear, and the name of a sign another one.
    service.escape = (text) =>
      text.replace(CODE_OR_TAG, (found: string) => (/^[<&]/.test(found) ? `\\${found}` : found))
    addRules(service)
    addTableRules(service)
    return service.turndown(body)
  }
}

/** Words of code that somebody has typed as such, addresses, and what begins a tag or the name of a sign. */
const CODE_OR_TAG = /(?<!`)(`+)(?!`)[^`]+\1(?!`)|https?:\/\/[^\s<]+|(?<!\\)(?:<(?=[a-z/!?])|&(?=#?\w+;))/gi

const parse = (html: string): HTMLElement => new DOMParser().parseFromString(html, 'text/html').body

/** Line feeds between the words of a text are soft line breaks; all others are mere white space. */
function markSoftBreaks(root: HTMLElement): void {
  const page = root.ownerDocument
  const texts: Text[] = []
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let text = walker.nextNode(); text instanceof Text; text = walker.nextNode())
    if (/\S[^\S\n]*\n\s*\S/.test(text.data) && !text.parentElement?.closest('pre, code')) texts.push(text)
  for (const text of texts) {
    const lines = text.data.split(/(?<=\S)[^\S\n]*\n\s*(?=\S)/)
    const mark = page.createElement('span')
    mark.className = CLASS_NAMES.PK_SOFT_LINE_BREAK
    text.replaceWith(...lines.flatMap((line, index) => (index > 0 ? [mark.cloneNode(), line] : [line])))
  }
}

/** Many sites put a sign behind each heading, which leads to that and is seen only below the pointer. */
const isPermalink = (link: HTMLElement): boolean =>
  link.matches(':is(h1, h2, h3, h4, h5, h6) a[href*="#"]') && /^[^\p{L}\p{N}]+$/u.test(link.textContent ?? '')

function addRules(service: TurndownService): void {
  for (const [name, { marks, elements, option }] of INLINE_FORMAT_ROWS) {
    if (option) continue
    const [mark] = marks
    service.addRule(name, {
      filter: ({ localName }) => elements.includes(localName),
      replacement: (content) => content.trim() && mark + content + mark,
    })
  }
  service.addRule('lineBreak', {
    filter: 'br',
    replacement: (_, lineBreak) => {
      const { indentation } = lineBreak.dataset
      // Two of them leave an empty line, which parts paragraphs.
      const end = isBesideBreak(lineBreak) ? '\n\n' : indentation === undefined ? '  \n' : '\n'
      return end + (indentation ?? '')
    },
  })
  // The library knows these for parts of a line.
  service.addRule('fold', { filter: ['details', 'summary'], replacement: (content) => `\n\n${content}\n\n` })
  service.addRule('quote', {
    filter: 'blockquote',
    replacement: (content) => {
      const text = content.replace(/^\n+|(?<!\n)\n+$/g, '')
      return `\n\n${text.replace(/^(?=.)/gm, '> ').replace(/^$/gm, '>')}\n\n`
    },
  })
  service.addRule('html', {
    filter: ({ localName }) => WRITTEN_AS_HTML.includes(localName),
    replacement: (content, element) => {
      const shell = element.ownerDocument.createElement('div')
      shell.append(element.cloneNode())
      const [openTag, closeTag] = shell.innerHTML.split(/(?=<\/)/)
      return openTag + content + closeTag
    },
  })
  service.addRule('heading', {
    filter: ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
    replacement: (content, heading) => {
      // Links and cells hold words only, and would show the marks.
      const marks = heading.closest('a, td, th') ? '' : `${'#'.repeat(Number(heading.localName.at(1)))} `
      return `\n\n${marks}${inOneLine(content)}\n\n`
    },
  })
  service.addRule('link', {
    filter: (element) => element.matches('a[href]'),
    replacement: (content, link) => {
      const label = isPermalink(link) ? '' : inOneLine(content)
      const title = link.getAttribute('title')?.replace(/\s+/g, ' ')
      const titlePart = title ? ` "${encodeLinkTitle(title)}"` : ''
      return label && `[${label}](${encodeLinkDestination(link.getAttribute('href') ?? '')}${titlePart})`
    },
  })
  service.addRule('taskBox', {
    filter: (element) => element.matches(':is(p, li) input[type=checkbox]'),
    replacement: (_, box) => (box.hasAttribute('checked') ? '[x] ' : '[ ] '),
  })
  service.addRule('list', {
    filter: ['ul', 'ol'],
    replacement: (content, list) => {
      const isLast = !list.nextElementSibling && !list.nextSibling?.textContent?.trim()
      const endsItem = list.parentElement?.localName === 'li' && isLast
      if (!endsItem) return `\n\n${content}\n\n`
      // Right below a text, only a list that begins with 1 is read as one.
      return (/^(?!1\.)\d/.test(content) ? '\n\n' : '\n') + content
    },
  })
  service.addRule('listItem', {
    filter: 'li',
    replacement: (content, item, { bulletListMarker }) => {
      const marker = `${numberOf(item) ?? bulletListMarker} `
      const text = content
        .replace(/^\n+/, '')
        .replace(/(?<!\n)\n+$/, '\n')
        .replace(/^(\[[ x]\])\s+/i, '$1 ')
        .replace(/\n(?=[^\n])/g, `\n${' '.repeat(marker.length)}`)
      if (!item.nextElementSibling) return marker + text
      const isLoose = item.querySelector(':scope > p') !== null
      return marker + text.replace(/\n?$/, isLoose ? '\n\n' : '\n')
    },
  })
  service.addRule('formula', {
    filter: (element) => element.matches('code.inline-math'),
    replacement: (content) => `$${content}$`,
  })
  service.addRule('codeBlock', {
    filter: 'pre',
    replacement: (_, element) => {
      for (const lineBreak of element.querySelectorAll('br')) lineBreak.replaceWith('\n')
      const text = element.textContent.replace(/^\n|\n$/g, '')
      if (element.closest('td, th')) return codeInText(text)
      const source = element.matches('.multiple-math')
        ? mathToMarkdown({ name: 'math-block', meta: { mathStyle: '' }, text })
        : codeToMarkdown({
            name: 'code-block',
            meta: { type: 'fenced', lang: languageOf(element), fenceChar: '`' },
            text,
          })
      return `\n\n${source}\n\n`
    },
  })
}

const isBesideBreak = ({ previousSibling, nextSibling }: Element): boolean =>
  previousSibling?.nodeName === 'BR' || nextSibling?.nodeName === 'BR'

const inOneLine = (content: string): string => content.trim().replace(/(?<!\s)[^\S\n]*\n\s*/g, ' ')

/** The numbers of the items that have been written. */
const numbers = new WeakMap<Element, number>()

/** The number of an item with what follows it; null in lists without numbers. */
function numberOf(item: Element): string | null {
  const list = item.parentElement
  if (list?.localName !== 'ol') return null
  const start = Number.parseInt(list.getAttribute('start') ?? '', 10)
  let before = item.previousElementSibling
  let distance = 1
  // Only empty items have not been written.
  for (; before && !numbers.has(before); before = before.previousElementSibling) distance++
  const last = before ? numbers.get(before) : (Number.isNaN(start) ? 1 : start) - 1
  const own = Number.parseInt(item.getAttribute('value') ?? '', 10)
  const number = Number.isNaN(own) ? (last ?? 0) + distance : own
  numbers.set(item, number)
  return `${number}${delimiterOf(list)}`
}

/** With the same one, a list that begins anew right below another would go on with that. */
function delimiterOf(list: Element): '.' | ')' {
  let above = list.previousSibling
  while (above && !above.textContent?.trim()) above = above.previousSibling
  const isBelow =
    above instanceof Element && above.localName === 'ol' && /^1?$/.test(list.getAttribute('start') ?? '')
  return isBelow && delimiterOf(above as Element) === '.' ? ')' : '.'
}

/** The language that a web page names by one of the usual classes, on the code or around it. */
function languageOf(element: Element): string {
  const around = [element.querySelector('code'), element, element.parentElement]
  const classes = around.map((owner) => owner?.className ?? '').join(' ')
  return /(?:^|\s)(?:lang(?:uage)?|highlight-source)-([^\s]+)/.exec(classes)?.[1] ?? ''
}

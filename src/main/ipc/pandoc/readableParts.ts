import type { Element, TableContent } from '#common/pandocTree'
import { type DocumentTree, findAll, formulaWithoutBars, mapLists } from './tree'

/** Stands for "&" in a title until pandoc has written it, as Markdown or as HTML: references mean the same in both. */
export const AMPERSAND = '\ufdd3'
const REFERENCES: Readonly<Record<string, string>> = { '"': 'quot', '&': 'amp', '\\': '#92', '|': '#124' }
/** Ends a title, or is read as something else in it. */
const SIGN_OF_TITLE = /\n\s*|"|\\(?=[!-/:-@[-`{-~]|$)|&(?=#?\w+;)/g

/**
 * Pandoc writes addresses, titles, code and formulas into Markdown as they are. There an address ends at a blank, a title
 * at a quotation mark, and a cell of a table at every bar, also in code: the last cells of a row would be lost.
 */
export function withReadableParts(document: DocumentTree): DocumentTree {
  return mapLists(document, (list) =>
    list.flatMap((element) =>
      element.t === 'Table'
        ? mapLists([element], (inner) => inner.map(isPlain(element.c) ? withoutBars : withoutBarsInHtml))
        : withEncodedTarget(element, /\s/g, SIGN_OF_TITLE),
    ),
  )
}

/** Whether pandoc surely writes a table as such. One with more than lines of text becomes HTML, which has no Markdown in it. */
function isPlain([, , , head, bodies, foot]: TableContent): boolean {
  const rows = [...head[1], ...bodies.flatMap(([, , ...sections]) => sections.flat()), ...foot[1]]
  return rows.every(([, cells]) =>
    cells.every(([, , height, width, [text, ...more]]) => {
      const isLine = text === undefined || text.t === 'Plain' || text.t === 'Para'
      return height * width === 1 && isLine && more.length === 0 && findAll(text, 'LineBreak').length === 0
    }),
  )
}

/** The same for a table that may become HTML. */
const withoutBarsInHtml = (element: Element): Element =>
  element.t === 'Code' && element.c[1].includes('|')
    ? { t: 'RawInline', c: ['html', `<code>${element.c[1].replace(/[&<>|]/g, reference)}</code>`] }
    : withoutBars(element)

const reference = (character: string): string => `&#${character.charCodeAt(0)};`

function withoutBars(element: Element): Element {
  // Beside characters without a width, pandoc breaks the line at a blank that is no text, and with it the row.
  if (element.t === 'Space') return { t: 'Str', c: ' ' }
  if (element.t === 'Code' && element.c[1].includes('|')) {
    return { t: 'RawInline', c: ['markdown', codeSpan(element.c[1]).replaceAll('|', '\\|')] }
  }
  if (element.t === 'Math') {
    const [kind, tex] = element.c
    return { t: 'Math', c: [kind, formulaWithoutBars(tex)] }
  }
  return withEncodedTarget(element, /\|/g, /\|/g)
}

function codeSpan(code: string): string {
  const marks = Array.from(code.matchAll(/`+/g), ([run]) => run.length)
  const fence = '`'.repeat(Math.max(0, ...marks) + 1)
  const space = marks.length > 0 ? ' ' : ''
  return fence + space + code + space + fence
}

function withEncodedTarget(element: Element, inAddress: RegExp, inTitle: RegExp): Element {
  if (element.t !== 'Image' && element.t !== 'Link') return element
  const [attributes, content, [address, title]] = element.c
  const readableAddress = withPairedBrackets(address.replace(inAddress, encodeURIComponent))
  const readableTitle = title.replace(inTitle, (sign) =>
    sign.trim() ? `${AMPERSAND}${REFERENCES[sign]};` : ' ',
  )
  return { t: element.t, c: [attributes, content, [readableAddress, readableTitle]] }
}

/** At a bracket without a partner, the address would end, or the link would be text. */
const withPairedBrackets = (address: string): string =>
  /^[^()]*(?:\([^()]*\)[^()]*)*$/.test(address)
    ? address
    : address.replace(/[()]/g, (bracket) => (bracket === '(' ? '%28' : '%29'))

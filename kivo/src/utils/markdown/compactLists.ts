/*
 * Renders lists as HTML through marked, with line feeds kept around the outermost list and its
 * items only. The look of ordered lists comes from a function that the caller passes in.
 */
import { type MarkedExtension, Renderer, type Tokens } from 'marked'
import type { ListDelimiter, ListStyle } from '../listMarker'

type OrderedList = Tokens.List & { style?: ListStyle; delimiter?: ListDelimiter }

const TYPES: Readonly<Record<ListStyle, string>> = {
  default: '1',
  decimal: '1',
  'lower-alpha': 'a',
  'upper-alpha': 'A',
  'lower-roman': 'i',
  'upper-roman': 'I',
}
const DELIMITER_SUFFIXES: Readonly<Record<ListDelimiter, string>> = {
  '.': '',
  ')': '-paren',
  '()': '-parens',
}

/** How the numbers of a list look, for browsers and for the style sheet of an export. */
export function orderedListAttributes({ style = 'decimal', delimiter, items }: OrderedList): string {
  // A list without a delimiter of its own is judged by its first item: "2) a" gives the suffix
  // "-paren".
  const isInParenthesis = /^\s*\d+\)/.test(items[0]?.raw ?? '')
  const suffix = DELIMITER_SUFFIXES[delimiter ?? (isInParenthesis ? ')' : '.')]
  return ` type="${TYPES[style]}" class="fancy-list-${style === 'default' ? 'decimal' : style}${suffix}"`
}

/** Lists without line feeds in the lists inside them. */
export function compactNestedLists(attributesOf: (list: OrderedList) => string = () => ''): MarkedExtension {
  // Shared by both methods below: an item of the outermost list is rendered at 1, one of a nested
  // list at 2 or more.
  let depth = 0
  return {
    renderer: {
      list(list) {
        // Read before the depth rises, so that the closing tag gets the same ending.
        const lineEnd = depth === 0 ? '\n' : ''
        depth++
        const items = list.items.map((item) => this.listitem(item)).join('')
        depth--
        const start = list.start === 1 ? '' : ` start="${list.start}"`
        const [opening, tag] = list.ordered ? [`ol${start}${attributesOf(list)}`, 'ol'] : ['ul', 'ul']
        return `<${opening}>${lineEnd}${items}</${tag}>${lineEnd}`
      },
      listitem(item) {
        const html = Renderer.prototype.listitem.call(this, item)
        return depth > 1 ? html.replace(/\n$/, '') : html
      },
    },
  }
}

import type { KivoOptions } from '../config/options'
import { parseInline } from '../inline/parseInline'
import { tokensToReadText } from '../inline/projections'
import type { BlockState } from '../state/blockState'
import { partsOf } from './markdownParts'

/** Characters that may be more than text. */
const MARKS = /[*_`~=^$\\<>&[\]{}:#]/
/** Those of a long table may come without its header. */
const TABLE_ROWS = /^\s*\|.*\|\s*$/s

/** This many characters of text are read in about a millisecond. */
const AT_ONCE = 4000

/**
 * What people read of a Markdown text: its words without the marks of the syntax, addresses, pictures and formulas. It comes
 * in parts with a blank line between them, so that the caller can spread a long text over idle time. This is for counting:
 * `markdown` may be a piece of a document, so links that name their address elsewhere stay as they are written.
 */
export function* readText(markdown: string, options: KivoOptions): Generator<string> {
  for (const { records } of partsOf(markdown, options)) {
    let [first, length] = [0, 0]
    for (const [index, record] of records.entries()) {
      length += 'text' in record ? record.text.length : AT_ONCE
      if (length < AT_ONCE && index < records.length - 1) continue
      yield joined(records.slice(first, index + 1), '\n\n', options)
      ;[first, length] = [index + 1, 0]
    }
  }
}

const joined = (records: readonly BlockState[], separator: string, options: KivoOptions): string =>
  records
    .map((record) => textOf(record, options))
    .filter((text) => text !== '')
    .join(separator)

function textOf(state: BlockState, options: KivoOptions): string {
  switch (state.name) {
    case 'thematic-break':
    case 'math-block':
    case 'diagram':
      return ''
    case 'code-block':
    case 'frontmatter':
      return state.text
    case 'html-block':
      return options.disableHtml ? state.text : state.text.replace(/<[^<>]*>/g, '').trim()
    case 'paragraph':
      return TABLE_ROWS.test(state.text)
        ? state.text.replaceAll('|', '\t').trim()
        : inlineText(state, options)
    case 'atx-heading':
    case 'setext-heading':
    case 'table.cell':
      return inlineText(state, options)
    case 'table':
      return joined(state.children, '\n', options)
    case 'table.row':
      return joined(state.children, '\t', options)
    case 'bullet-list':
    case 'order-list':
    case 'task-list':
      return joined(state.children, state.meta.loose ? '\n\n' : '\n', options)
    case 'list-item':
    case 'task-list-item':
    case 'block-quote':
    case 'github-alert':
    case 'footnote':
      return joined(state.children, '\n\n', options)
  }
}

type InlineState = Extract<
  BlockState,
  { readonly name: 'paragraph' | 'atx-heading' | 'setext-heading' | 'table.cell' }
>

function inlineText({ name, text }: InlineState, options: KivoOptions): string {
  if (!MARKS.test(text)) return text
  const profile = name === 'table.cell' ? 'table-cell' : name
  return tokensToReadText(parseInline(text, { profile, options }))
}

import type { Token, Tokens } from 'marked'
import type { KivoOptions, SyntaxOptions } from '../config/options'
import { firstWordOfInfo, parseFenceLine } from '../utils/fence'
import { namespace } from '../utils/logger'
import { trimBlankEnd } from '../utils/markdown/blanks'
import { lexBlock } from '../utils/markdown/lexBlock'
import { paragraphText } from '../utils/markdown/paragraph'
import { type CodeToken, type HeadingToken, isBlockToken } from '../utils/markdown/tokens'
import { withoutIndent } from './blockBoundaries'
import {
  type BlockState,
  type CodeBlockState,
  DIAGRAM_TYPES,
  type DiagramState,
  frontMatterMeta,
  type HeadingLevel,
  isAnyListState,
  type ParagraphState,
  type TableCellState,
  type TableState,
} from './blockState'
import { listState } from './listTokenToState'

const log = namespace('import markdown: ')

export type ImportOptions = Partial<SyntaxOptions & Pick<KivoOptions, 'trimUnnecessaryCodeBlockEmptyLines'>>

const paragraph = (text: string): ParagraphState => ({ name: 'paragraph', text })
const orEmptyParagraph = (states: BlockState[]) => (states.length > 0 ? states : [paragraph('')])

/** Reads Markdown into the records of a document. No text makes it fail, and none gives an empty document. */
export class MarkdownToState {
  constructor(private readonly options: ImportOptions = {}) {}

  generate(markdown: string): BlockState[] {
    return orEmptyParagraph(this.#states(lexBlock(markdown, this.options)))
  }

  readonly #states = (tokens: readonly Token[] = []): BlockState[] => {
    const states: BlockState[] = []
    for (const token of tokens) {
      const state = this.#state(token)
      const previous = states.at(-1)
      // Below a list the indentation of a block would depend on how the list is laid out.
      if (state) states.push(previous && isAnyListState(previous) ? withoutIndent(state) : state)
    }
    return states
  }

  #state(token: Pick<Token, 'type'>): BlockState | null {
    if (!isBlockToken(token)) {
      log.warn(`Unknown type ${token.type}`)
      return null
    }
    switch (token.type) {
      case 'space':
        return null
      case 'frontmatter':
        return {
          name: 'frontmatter',
          text: token.text.replace(/^\s*\n/, '').replace(/\s$/, ''),
          meta: frontMatterMeta(token.style),
        }
      case 'paragraph':
        return paragraph(token.pre ? token.raw : paragraphText(token))
      case 'text':
        return paragraph(paragraphText(token))
      case 'def':
        return paragraph(trimBlankEnd(token.raw))
      case 'hr':
        return { name: 'thematic-break', text: trimBlankEnd(token.raw) }
      case 'heading':
        return headingState(token)
      case 'code':
        return this.#codeState(token)
      case 'multiplemath':
        return { name: 'math-block', text: token.text.trim(), meta: { mathStyle: token.mathStyle } }
      case 'html':
        return htmlState(token.text.trimEnd())
      case 'table':
        return tableState(token)
      case 'blockquote':
        return { name: 'block-quote', children: orEmptyParagraph(this.#states(token.tokens)) }
      case 'multilineBlockquote':
        return {
          name: 'block-quote',
          meta: { style: 'fenced' },
          children: orEmptyParagraph(this.#states(token.tokens)),
        }
      case 'githubAlert':
        return {
          name: 'github-alert',
          meta: token.meta,
          children: orEmptyParagraph(this.#states(token.tokens)),
        }
      case 'footnote':
        return {
          name: 'footnote',
          meta: { identifier: token.identifier },
          children: this.#states(token.tokens),
        }
      case 'list':
        return listState(token, (item) => orEmptyParagraph(this.#states(item.tokens)))
    }
  }

  #codeState({ text, lang = '', raw, codeBlockStyle }: CodeToken): CodeBlockState | DiagramState {
    // The library ends code with a line feed where the last line is blank or indented.
    let code = text.replace(/\n$/, '')
    if (this.options.trimUnnecessaryCodeBlockEmptyLines) code = code.replace(/^\n+|\n+$/g, '')
    if (codeBlockStyle === 'indented')
      return { name: 'code-block', text: withoutLastBlankLines(code), meta: { type: 'indented', lang: '' } }

    const fence = parseFenceLine(raw.slice(0, raw.indexOf('\n') + 1 || undefined).trimEnd())
    const info = (fence?.info ?? lang).trim()
    const language = firstWordOfInfo(info)
    const type = DIAGRAM_TYPES.find((diagram) => diagram === language)
    if (type) {
      const words = info.slice(type.length).trim()
      const meta = {
        type,
        lang: type === 'vega-lite' ? 'json' : 'yaml',
        ...(words && { meta: words }),
      } as const
      return { name: 'diagram', text: code, meta }
    }
    const { fenceChar = '`', fenceLength = 3 } = fence ?? {}
    return {
      name: 'code-block',
      text: code,
      meta: { type: 'fenced', lang: info, ...(fenceLength > 3 && { fenceLength }), fenceChar },
    }
  }
}

/** Lines of blanks below indented code are no part of it. */
function withoutLastBlankLines(code: string): string {
  const lastLineEnd = code.indexOf('\n', trimBlankEnd(code).length)
  return lastLineEnd < 0 ? code : code.slice(0, lastLineEnd)
}

function headingState({ raw, depth, headingStyle }: HeadingToken): BlockState {
  if (headingStyle === 'atx') {
    // Without a blank after the marker, what is typed there would not belong to the heading.
    const text = trimBlankEnd(raw).replace(/^ *#+$/, '$& ')
    return { name: 'atx-heading', meta: { level: headingLevel(depth) }, text }
  }
  const text = raw.replace(/\n+$/, '')
  const underline = text.lastIndexOf('\n') + 1
  return {
    name: 'setext-heading',
    meta: { level: depth === 1 ? 1 : 2 },
    text: text.slice(0, underline - 1),
    syntax: { underline: text.slice(underline) },
  }
}

const LEVELS = [1, 2, 3, 4, 5, 6] as const
const headingLevel = (depth: number): HeadingLevel => LEVELS[depth - 1] ?? 6

/** An image that stands alone is edited as the image it shows. */
const htmlState = (text: string): BlockState =>
  /^ *<img[^<>]+>$/.test(text) ? paragraph(text.trimStart()) : { name: 'html-block', text }

function tableState({ header, rows, align }: Tokens.Table): TableState {
  const cellState = ({ text }: Tokens.TableCell, column: number): TableCellState => ({
    name: 'table.cell',
    meta: { align: align[column] ?? 'none' },
    text,
  })
  return {
    name: 'table',
    children: [header, ...rows].map((cells) => ({ name: 'table.row', children: cells.map(cellState) })),
  }
}

import { frontMatterMeta, HEADING_LEVELS, type HeadingLevel } from '../config/blockKinds'
import type { KivoOptions } from '../config/options'
import { trimBlankEnd } from '../utils/markdown/blanks'
import { type LexOptions, lexBlock } from '../utils/markdown/lexBlock'
import type {
  BlockToken,
  CodeToken,
  HeadingToken,
  TableCellToken,
  TableToken,
} from '../utils/markdown/tokens'
import { toLines } from '../utils/range'
import { isLoneImage, withoutIndent } from './blockBoundaries'
import {
  type AnyListItemState,
  type BlockState,
  type BlockStateName,
  type CodeBlockState,
  type DiagramState,
  type HeadingState,
  type HtmlBlockState,
  isAnyListState,
  type ParagraphState,
  type TableCellState,
  type TableRowState,
  type TableState,
} from './blockState'
import { diagramOfFence } from './diagramState'
import { listTokenToState } from './listTokenToState'
import { rememberSource } from './sourceOfRecords'

export type ImportOptions = LexOptions & Partial<Pick<KivoOptions, 'trimUnnecessaryCodeBlockEmptyLines'>>

const paragraph = (text: string): ParagraphState => ({ name: 'paragraph', text })
/** Keeps the type of its kind. */
const record = <const State extends BlockState>(state: State): State => state
const orEmptyParagraph = (states: BlockState[]) => (states.length > 0 ? states : [paragraph('')])

/** Where each heading stood in the text that it was read from, according to its token. */
export const rowsToEnd = new WeakMap<BlockState, number>()

/** Reads Markdown into the records of a document. No text makes it fail, and none gives an empty document. */
export class MarkdownToState {
  constructor(private readonly options: ImportOptions = {}) {}

  /** For a part of a text, `htmlParents` has the HTML elements that are open before it, and then those behind it. */
  generate(markdown: string, htmlParents: string[] = []): BlockState[] {
    const text = toLines(markdown)
    const tokens = lexBlock(text, this.options, htmlParents)
    const states = orEmptyParagraph(this.states(tokens))
    // A line that ends in a carriage return alone is as long in both. Where all do, new ones would stand out.
    const isKept = markdown.includes('\n') && markdown.length === text.length
    rememberSource(isKept ? markdown : text, tokens, states)
    return states
  }

  private readonly states = (tokens: readonly BlockToken[]): BlockState[] => {
    const states: BlockState[] = []
    for (const token of tokens) {
      const state = this.state(token)
      const previous = states.at(-1)
      // Below a list the indentation of a block would depend on how the list is laid out.
      const record = previous && isAnyListState(previous) ? withoutIndent(state) : state
      if (token.type === 'heading') rowsToEnd.set(record, token.rowsToEnd)
      states.push(record)
    }
    return states
  }

  private state(token: BlockToken) {
    switch (token.type) {
      case 'frontmatter':
        return record({
          name: 'frontmatter',
          text: token.text.replace(/^\s*\n/, '').replace(/\s$/, ''),
          meta: frontMatterMeta(token.style),
        })
      case 'text':
        return paragraph(token.text)
      case 'paragraph':
      case 'def':
        return record({ ...paragraph(token.text), ...(token.isAdjacent && { meta: { adjacent: true } }) })
      case 'hr':
        return record({ name: 'thematic-break', text: token.text })
      case 'heading':
        return headingState(token)
      case 'code':
        return this.codeState(token)
      case 'multiplemath':
        return record({ name: 'math-block', text: token.text.trim(), meta: { mathStyle: token.mathStyle } })
      case 'html':
        return htmlState(trimBlankEnd(token.text))
      case 'table':
        return tableState(token)
      case 'blockquote':
        return record({ name: 'block-quote', children: orEmptyParagraph(this.states(token.tokens)) })
      case 'multilineBlockquote':
        return record({
          name: 'block-quote',
          meta: { style: 'fenced' },
          children: orEmptyParagraph(this.states(token.tokens)),
        })
      case 'githubAlert':
        return record({
          name: 'github-alert',
          meta: token.meta,
          children: orEmptyParagraph(this.states(token.tokens)),
        })
      case 'footnote':
        return record({
          name: 'footnote',
          meta: { identifier: token.identifier },
          children: this.states(token.tokens),
        })
      case 'list':
        return listTokenToState(token, (item) => orEmptyParagraph(this.states(item.tokens)))
    }
  }

  private codeState(token: CodeToken): CodeBlockState | DiagramState {
    const text = this.options.trimUnnecessaryCodeBlockEmptyLines
      ? token.text.replace(/^\n+|(?<!\n)\n+$/g, '')
      : token.text
    if (token.codeBlockStyle !== 'fenced')
      return { name: 'code-block', text, meta: { type: token.codeBlockStyle, lang: '' } }

    const { lang, fenceChar, fenceLength } = token
    const diagram = diagramOfFence(lang, text)
    if (diagram) return diagram
    return {
      name: 'code-block',
      text,
      meta: { type: 'fenced', lang, ...(fenceLength > 3 && { fenceLength }), fenceChar },
    }
  }
}

type ReadState = ReturnType<MarkdownToState['state']> | AnyListItemState | TableRowState | TableCellState
type None<Name extends never> = Name

/** A kind of block that no token becomes does not compile here: every file would lose it. */
export type NeverRead = None<Exclude<BlockStateName, ReadState['name']>>

function headingState({ text, depth, headingStyle }: HeadingToken): HeadingState {
  if (headingStyle === 'atx') {
    // Without a blank after the marker, what is typed there would not belong to the heading.
    return { name: 'atx-heading', meta: { level: headingLevel(depth) }, text: text.replace(/^ *#+$/, '$& ') }
  }
  const underline = text.lastIndexOf('\n') + 1
  return {
    name: 'setext-heading',
    meta: { level: depth === 1 ? 1 : 2 },
    text: text.slice(0, underline - 1),
    syntax: { underline: text.slice(underline) },
  }
}

const headingLevel = (depth: number): HeadingLevel => HEADING_LEVELS[depth - 1] ?? 6

/** An image that stands alone is edited as the image it shows. */
const htmlState = (text: string): HtmlBlockState | ParagraphState =>
  isLoneImage(text) ? paragraph(text.trimStart()) : { name: 'html-block', text }

function tableState({ header, rows, align }: TableToken): TableState {
  const cellState = ({ text }: TableCellToken, column: number): TableCellState => ({
    name: 'table.cell',
    meta: { align: align[column] ?? 'none' },
    text,
  })
  return {
    name: 'table',
    children: [header, ...rows].map((cells) => ({ name: 'table.row', children: cells.map(cellState) })),
  }
}

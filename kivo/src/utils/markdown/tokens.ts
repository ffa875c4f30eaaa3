import type { CellAlignment, FrontMatterMeta, GithubAlertMeta } from '../../config/blockKinds'
import type { ListDelimiter, ListStyle } from '../listMarker'

/**
 * The blocks of a Markdown text. `raw` is the source that a token covers, with the marks of the blocks around it on all
 * lines but the first; `text` is what the block holds, without them.
 */
export type BlockToken = Sourced &
  (
    | FrontMatterToken
    | ParagraphToken
    | DefinitionToken
    | HeadingToken
    | RuleToken
    | CodeToken
    | MathBlockToken
    | HtmlToken
    | TableToken
    | QuoteToken
    | GithubAlertToken
    | FootnoteToken
    | ListToken
  )

interface Sourced {
  /** Of a top-level block below a blank line: from the start of its first line to the end of the text. */
  charsToEnd?: number
}

export type FrontMatterToken = FrontMatterMeta & {
  type: 'frontmatter'
  raw: string
  text: string
}

export interface ParagraphToken {
  /** "text" directly in an item of a tight list, which has no space around it. */
  type: 'paragraph' | 'text'
  raw: string
  text: string
  /** It stands on the line below a link definition. */
  isAdjacent?: boolean
}

/** A link reference definition. */
export interface DefinitionToken {
  type: 'def'
  raw: string
  text: string
  /** It stands on the line below another one. */
  isAdjacent: boolean
}

export interface HeadingToken {
  type: 'heading'
  raw: string
  /** All lines, also the marks before and below the heading. */
  text: string
  depth: number
  headingStyle: 'atx' | 'setext'
  /** The run of "=" or "-" below a setext heading. */
  marker: string
  /** Its line, counted from the end of the text, where the last is 1: what is done to front matter does not shift it. */
  rowsToEnd: number
}

export interface RuleToken {
  type: 'hr'
  raw: string
  text: string
}

export type CodeToken = { type: 'code'; raw: string; text: string } & (
  | { codeBlockStyle: 'indented' | 'conflict'; lang: '' }
  | {
      codeBlockStyle: 'fenced'
      /** The whole info string. */
      lang: string
      fenceChar: '`' | '~'
      fenceLength: number
    }
)

export interface MathBlockToken {
  type: 'multiplemath'
  raw: string
  text: string
  displayMode: boolean
  mathStyle: '' | 'gfm'
}

export interface HtmlToken {
  type: 'html'
  raw: string
  text: string
}

export interface TableToken {
  type: 'table'
  raw: string
  align: CellAlignment[]
  header: TableCellToken[]
  rows: TableCellToken[][]
}

export interface TableCellToken {
  text: string
}

export interface QuoteToken {
  /** The second stands between ">>>" lines. */
  type: 'blockquote' | 'multilineBlockquote'
  raw: string
  tokens: BlockToken[]
}

export interface GithubAlertToken {
  type: 'githubAlert'
  raw: string
  meta: GithubAlertMeta
  tokens: BlockToken[]
}

export interface FootnoteToken {
  type: 'footnote'
  raw: string
  identifier: string
  tokens: BlockToken[]
}

/** Consecutive items of one list that are all of one kind. */
export interface ListToken {
  type: 'list'
  raw: string
  listType: ListItemToken['listItemType']
  ordered: boolean
  /** The number of the first item of an ordered list. */
  start: number | ''
  loose: boolean
  items: ListItemToken[]
  /** Absent for decimal numbers with a point or a parenthesis behind them, like the delimiter. */
  style?: ListStyle
  delimiter?: ListDelimiter
}

export interface ListItemToken {
  type: 'list_item'
  raw: string
  listItemType: 'bullet' | 'order' | 'task'
  task: boolean
  checked: boolean
  /** The bullet, or the last character of a number's marker. */
  bulletMarkerOrDelimiter: string
  /** The whole marker of an item of an ordered list, as written. */
  orderMarker?: string
  tokens: BlockToken[]
}

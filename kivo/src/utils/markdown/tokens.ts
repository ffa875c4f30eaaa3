import type { Token, Tokens } from 'marked'
import type { FrontMatterMeta, GithubAlertMeta } from '../../state/blockState'
import type { ListDelimiter, ListStyle } from '../listMarker'

/**
 * The tokens of a document's blocks: those of the lexer library with what the engine adds to them, and the engine's own.
 * `raw` is the source that a token covers, without the markers and the indentation of the blocks around it.
 */
export type BlockToken =
  | FrontMatterToken
  | Tokens.Space
  | Tokens.Paragraph
  | Tokens.Text
  | HeadingToken
  | Tokens.Hr
  | CodeToken
  | MathBlockToken
  | Tokens.HTML
  | Tokens.Def
  | Tokens.Table
  | Tokens.Blockquote
  | FencedQuoteToken
  | GithubAlertToken
  | FootnoteToken
  | ListToken

export type FrontMatterToken = FrontMatterMeta & {
  type: 'frontmatter'
  raw: string
  text: string
}

export interface HeadingToken extends Tokens.Heading {
  headingStyle: 'atx' | 'setext'
  /** The underline of a setext heading. */
  marker: string
}

export interface CodeToken extends Omit<Tokens.Code, 'codeBlockStyle'> {
  codeBlockStyle: 'indented' | 'fenced'
}

export interface MathBlockToken {
  type: 'multiplemath'
  raw: string
  text: string
  displayMode: boolean
  mathStyle: '' | 'gfm'
}

export interface FencedQuoteToken {
  type: 'multilineBlockquote'
  raw: string
  text: string
  tokens: Token[]
}

export interface GithubAlertToken {
  type: 'githubAlert'
  raw: string
  /** The lines of the quote, the marker's among them. */
  text: string
  meta: GithubAlertMeta
  tokens: Token[]
}

export interface FootnoteToken {
  type: 'footnote'
  raw: string
  identifier: string
  text: string
  tokens: Token[]
}

export interface ListItemToken extends Tokens.ListItem {
  listItemType: 'bullet' | 'order' | 'task'
  /** The bullet, or the last character of a number's marker. */
  bulletMarkerOrDelimiter: string
  /** The whole marker of an item of an ordered list, as written. */
  orderMarker?: string
}

/** Consecutive items of one list that are all of one kind. */
export interface ListToken extends Omit<Tokens.List, 'items'> {
  listType: ListItemToken['listItemType']
  items: ListItemToken[]
  style?: ListStyle
  delimiter?: ListDelimiter
}

const BLOCK_TYPES: ReadonlySet<string> = new Set<BlockToken['type']>([
  'frontmatter',
  'space',
  'paragraph',
  'text',
  'heading',
  'hr',
  'code',
  'multiplemath',
  'html',
  'def',
  'table',
  'blockquote',
  'multilineBlockquote',
  'githubAlert',
  'footnote',
  'list',
])

export const isBlockToken = (token: Pick<Token, 'type'>): token is BlockToken => BLOCK_TYPES.has(token.type)

import { INLINE_FORMATS, type InlineFormatName } from '../config/inlineFormats'

/** Offsets into a block's text in UTF-16 units, the end exclusive. */
export interface SourceRange {
  start: number
  end: number
}

/** Where a reference leads: destination and title, escapes and character references resolved. */
export interface ReferenceInfo {
  readonly href: string
  readonly title: string
}

/** The document's reference definitions by normalised label. */
export type InlineLabels = ReadonlyMap<string, ReferenceInfo>

/** Runs of backslashes that end a bracketed description and the parentheses after it. */
export interface BackslashRuns {
  first: string
  second: string
}

/** What every token has. */
export interface TokenBase {
  /** The text that the token covers. */
  raw: string
  /** Counted from the start of the block, for nested tokens too. */
  range: SourceRange
}

interface MarkedToken extends TokenBase {
  marker: string
  content: string
}

/** What opens a heading, a rule, a fence or display math; only ever the first token of a block. */
export interface BlockPrefixToken extends MarkedToken {
  type: 'header' | 'hr' | 'code_fence' | 'multiple_math'
  backlash: ''
}

/** A definition line in parts that, with the title's closing mark, join to the line again. */
export interface ReferenceDefinitionParts {
  leftBracket: string
  label: string
  backlash: string
  rightBracket: string
  leftHrefMarker: string
  href: string
  rightHrefMarker: string
  leftTitleSpace?: string
  titleMarker: string
  title: string
  rightTitleSpace: string
}

export interface ReferenceDefinitionToken extends TokenBase, ReferenceDefinitionParts {
  type: 'reference_definition'
}

export interface TextToken extends TokenBase {
  type: 'text'
  /** `raw`, without the blanks that end the block. */
  content: string
}

/** A backslash that escapes the character after it; that character begins the next text token. */
export interface BackslashToken extends MarkedToken {
  type: 'backlash'
}

export interface CharacterReferenceToken extends TokenBase {
  type: 'html_escape'
  escapeCharacter: string
  content: string
}

export interface InlineCodeToken extends MarkedToken {
  type: 'inline_code'
  /** Where the code stands without its markers and the one blank stripped at each side. */
  contentRange: SourceRange
  backlash: ''
}

/** A leaf whose content stands between markers and holds no further Markdown. */
export interface MarkedLeafToken extends MarkedToken {
  type: 'inline_math' | 'inline_diff' | 'emoji' | 'super_sub_script' | 'footnote_identifier'
}

export type AutoLinkToken = TokenBase & { type: 'auto_link'; marker: '<' } & (
    | { isLink: true; href: string; email?: undefined }
    | { isLink: false; email: string; href?: undefined }
  )

/** An address that is a link without any markup; the field named by `linkType` holds it. */
export interface BareAutoLinkToken extends TokenBase {
  type: 'auto_link_extension'
  linkType: 'www' | 'url' | 'email'
  www?: string
  url?: string
  email?: string
}

export interface ImageToken extends TokenBase {
  type: 'image'
  marker: '!['
  alt: string
  backlash: BackslashRuns
  srcAndTitle: string
  src: string
  title: string
  attrs: { src: string; title: string; alt: string }
}

export interface ReferenceImageToken extends TokenBase {
  type: 'reference_image'
  alt: string
  backlash: BackslashRuns
  attrs: { alt: string }
  label: string
  isFullLink: boolean
}

export interface SoftLineBreakToken extends TokenBase {
  type: 'soft_line_break'
  lineBreak: '\n'
  /** Nothing but blanks follows in the text that holds the break. */
  isAtEnd: boolean
}

export interface HardLineBreakToken extends TokenBase {
  type: 'hard_line_break'
  /** The blanks, or the single backslash, before the line ending. */
  marker: string
  lineBreak: '\n'
  leadingSpaces: string
  isAtEnd: boolean
}

/** The closing "#" run of a heading with the blanks before it. */
export interface HeadingTailToken extends TokenBase {
  type: 'tail_header'
  marker: string
}

/** A text between equal marks that is formatted by them. */
export interface FormatToken extends TokenBase {
  type: InlineFormatName
  marker: string
  /** The backslashes that end the inner text; they are no part of `children`. */
  backlash: string
  children: InlineToken[]
}

export interface LinkToken extends TokenBase {
  type: 'link'
  marker: '['
  anchor: string
  hrefAndTitle: string
  href: string
  title: string
  backlash: BackslashRuns
  children: InlineToken[]
}

export interface ReferenceLinkToken extends TokenBase {
  type: 'reference_link'
  anchor: string
  label: string
  isFullLink: boolean
  backlash: BackslashRuns
  children: InlineToken[]
}

export type HtmlTagKind =
  'tag' | 'closing-tag' | 'comment' | 'processing-instruction' | 'cdata' | 'declaration'

export interface HtmlTagToken extends TokenBase {
  type: 'html_tag'
  /** The element's name in lower case, `<!---->` for whatever is no element. */
  tag: string
  kind: HtmlTagKind
  /** Behind that of a picture also the sources that it begins with. */
  openTag: string
  /** Present, like `content`, when the opening tag has found its closing one. */
  closeTag?: string
  content?: string
  attrs: Record<string, string>
  children: InlineToken[]
}

/**
 * One piece of a block's inline Markdown. The tokens of a list cover their stretch of the text without gaps and in
 * order, so that `raw` of the top-level tokens joins to the block's text. A tree belongs to whoever asked for it and may
 * be rewritten.
 */
export type InlineToken =
  | BlockPrefixToken
  | ReferenceDefinitionToken
  | TextToken
  | BackslashToken
  | CharacterReferenceToken
  | InlineCodeToken
  | MarkedLeafToken
  | AutoLinkToken
  | BareAutoLinkToken
  | ImageToken
  | ReferenceImageToken
  | SoftLineBreakToken
  | HardLineBreakToken
  | HeadingTailToken
  | FormatToken
  | LinkToken
  | ReferenceLinkToken
  | HtmlTagToken

/** The tokens that hold others. */
export type ContainerToken = Extract<InlineToken, { children: InlineToken[] }>
export type LeafToken = Exclude<InlineToken, ContainerToken>

export const isFormatToken = (token: InlineToken): token is FormatToken => token.type in INLINE_FORMATS

export const isImageToken = (token: InlineToken): token is ImageToken | HtmlTagToken =>
  token.type === 'image' || (token.type === 'html_tag' && token.tag === 'img' && token.kind === 'tag')

export const isBreakTag = (token: InlineToken): boolean => token.type === 'html_tag' && token.tag === 'br'

import type { BlockState } from '../state/blockState'
import { ENGLISH, type LocaleDictionary } from './locale'
import type { SyntaxOptions } from './syntaxOptions'

/** An image as it goes to the system clipboard. */
export interface ImageClipboardData {
  readonly src: string
  /** The image's Markdown. */
  readonly text: string
  readonly html: string
  /** Distinguishes this copy from whatever else is on the clipboard by the time the host writes to it. */
  readonly marker: string
}

/** Everything that has a default. */
export interface KivoDefaults extends SyntaxOptions {
  readOnly: boolean
  /** In pixels. */
  fontSize: number
  lineHeight: number
  focusMode: boolean
  /** The text to start with. */
  markdown: string
  /** Line feeds at the start and the end of a code block are dropped when Markdown is read. */
  trimUnnecessaryCodeBlockEmptyLines: boolean
  /** Lists made by editing start loose. */
  preferLooseListItem: boolean
  autoPairBracket: boolean
  autoPairMarkdownSyntax: boolean
  autoPairQuote: boolean
  /** Marker of the bullet lists that editing makes. */
  bulletListMarker: string
  /** What follows the number in the ordered lists that editing makes: ".", ")" or "()". */
  orderListDelimiter: string
  /** Spaces that a Tab inserts; "tab" inserts the character itself. */
  tabSize: number | 'tab'
  codeBlockLineNumbers: boolean
  wrapCodeBlocks: boolean
  /** Indentation of what a list item holds, in written Markdown: 1 to 4 spaces, or one of two schemes. */
  listIndentation: number | 'tab' | 'dfm'
  /** Delimiters of an inserted front matter: "-" YAML, "+" TOML, ";" or "{" JSON. */
  frontmatterType: string
  mermaidTheme: string
  vegaTheme: string
  plantumlServer: string
  sequenceTheme: string
  hideQuickInsertHint: boolean
  hideLinkPopup: boolean
  /** Checking a task also checks the tasks below it and, when all are done, the one above. */
  autoCheck: boolean
  spellcheckEnabled: boolean
  spellcheckHideMarks: boolean
  softNewlineAsSpace: boolean
  autoMoveCheckedToEnd: boolean
  /** HTML blocks are shown as source, never rendered. */
  disableHtml: boolean
  /** The user's own style sheet. A document's HTML keeps only classes that stand there: others could mean something to the host. */
  customCss: string
  locale: LocaleDictionary
}

/** What only the host can give. Without it, the engine does what the browser can, or skips the step. */
export interface KivoHostOptions {
  /** The document to start with in place of `markdown`. */
  json?: readonly BlockState[]
  editorFontFamily?: string
  /** In pixels. */
  codeFontSize?: number
  codeFontFamily?: string
  /** Identity of the open document, empty when there is none. */
  documentId?(): string
  clipboardText?(): Promise<string>
  clipboardWriteText?(text: string): Promise<unknown>
  clipboardWriteImage?(image: ImageClipboardData): Promise<unknown>
  /** Called when a command goes on until `work` ends. The host can hold back further input until then. */
  holdInput?(work: Promise<unknown>): void
  /**
   * The paths of images that were pasted, in their order; empty for one that is in no file. Where the page has got no image,
   * those of all files on the system's clipboard.
   */
  clipboardFilePaths?(files: readonly File[]): Promise<readonly string[]>
  /**
   * Stores a local image that came from another document; returns the source to write. It must refuse an image that
   * `clipboardWriteImage` did not get with the same marker: a web page may have made it up to get at the file.
   */
  clipboardImageAction?(image: Pick<ImageClipboardData, 'src' | 'marker'>): Promise<string>
  /**
   * Stores a picture that pasted HTML names by its file; returns the source to write, or nothing. It must refuse whatever
   * may come from a web page, which would get at the files of the user.
   */
  pastedPictureAction?(src: string): Promise<string>
  /** The page behind a pasted address, from which the link takes its title. The host limits the wait. */
  fetchLinkHtml?(url: string): Promise<string>
  /** Stores an inserted image; returns the source to write. */
  imageAction?(image: { src: string; alt: string; title: string }): Promise<string>
  /** Asked before a dropped image is stored; a promise of false drops nothing. */
  beforeImageDrop?(): Promise<boolean> | undefined
  getPathForFile?(file: File): string
}

export type KivoOptions = KivoDefaults & KivoHostOptions

/** The optional inline syntax, as it is without options. */
export const DEFAULT_FEATURES = {
  cjkEmphasis: true,
  superSubScript: true,
  footnote: false,
  texMathDollars: true,
  texMathGfm: false,
  texMathSingleBackslash: false,
  texMathDoubleBackslash: false,
  highlightSyntax: false,
  inlineDiff: false,
}

export const KIVO_DEFAULT_OPTIONS: Readonly<KivoDefaults> = {
  readOnly: false,
  fontSize: 16,
  lineHeight: 1.6,
  focusMode: false,
  markdown: '',
  trimUnnecessaryCodeBlockEmptyLines: false,
  preferLooseListItem: true,
  autoPairBracket: true,
  autoPairMarkdownSyntax: true,
  autoPairQuote: true,
  bulletListMarker: '-',
  orderListDelimiter: '.',
  tabSize: 4,
  codeBlockLineNumbers: false,
  wrapCodeBlocks: false,
  listIndentation: 1,
  frontmatterType: '-',
  mermaidTheme: 'default',
  vegaTheme: 'latimes',
  plantumlServer: 'https://www.plantuml.com/plantuml',
  sequenceTheme: 'hand',
  hideQuickInsertHint: false,
  hideLinkPopup: false,
  autoCheck: false,
  spellcheckEnabled: false,
  spellcheckHideMarks: false,
  frontMatter: true,
  ...DEFAULT_FEATURES,
  multilineBlockquote: false,
  githubAlerts: false,
  fancyLists: false,
  softNewlineAsSpace: false,
  autoMoveCheckedToEnd: false,
  disableHtml: false,
  customCss: '',
  locale: ENGLISH,
}

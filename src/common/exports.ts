import type { Element } from './pandocTree'

/** What a page sends with "lv::response-export" when its document is ready to be written. */
export type ExportRequest = {
  readonly type: 'styledHtml' | 'pdf'
  /** The whole page; empty for a PDF, which is printed from the window. */
  readonly content: string
  /** Of the document; empty for an unsaved one. */
  readonly pathname: string
  readonly title: string
  readonly pageOptions?: PdfPageOptions
}

export type PdfPageOptions = {
  /** A named paper, or "custom" with a width and a height in millimetres. */
  readonly pageSize?: string
  readonly pageSizeWidth?: number
  readonly pageSizeHeight?: number
  readonly isLandscape?: boolean
}

/** What a page sends with "lv::response-pandoc-export". */
export type PandocExportRequest = {
  /** The id of a format. */
  readonly target: string
  readonly title: string
  readonly pathname: string
  /** The document as the page reads it. */
  readonly blocks: readonly Element[]
  /** The tags of what could not become a block or text. */
  readonly leftOut: readonly string[]
  /** As written, without its delimiters; empty when there is none. */
  readonly frontMatter: string
  readonly isRightToLeft: boolean
}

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

/** A diagram as the page has drawn it. */
export type DiagramPicture = {
  readonly type: string
  readonly code: string
  readonly png: Uint8Array
  /** At which it is to be shown, in CSS pixels; without it, at the picture's own. */
  readonly width?: number
}

/** What a page sends with "lv::response-pandoc-export". */
export type PandocExportRequest = {
  /** The id of a format. */
  readonly target: string
  readonly markdown: string
  /** For a format that embeds its pictures. */
  readonly diagrams?: readonly DiagramPicture[]
  readonly title: string
  readonly pathname: string
  readonly superSubScript: boolean
  readonly githubAlerts: boolean
  readonly footnote: boolean
  readonly texMathDollars: boolean
  readonly texMathGfm: boolean
  readonly texMathSingleBackslash: boolean
  readonly texMathDoubleBackslash: boolean
  readonly fancyLists: boolean
}

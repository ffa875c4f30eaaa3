import type { Element } from './pandocTree'

/** What the export dialog can make, in the order of the command palette. The dialog that asks for the file shows the `label`. */
export const EXPORT_FORMATS = [
  { id: 'styledHtml', name: 'HTML', label: 'Hypertext Markup Language', extension: '.html' },
  { id: 'pdf', name: 'PDF', label: 'Portable Document Format', extension: '.pdf' },
] as const

export type ExportFormat = (typeof EXPORT_FORMATS)[number]['id']

/** What the dialog can be opened for. */
export type ExportType = ExportFormat | 'print'

/** What is to be written: a text, or what the window shows when it is printed. */
export type ExportContent = { readonly content: string } | { readonly pageOptions: PdfPageOptions }

/** What a page sends with "lv::response-export" when its document is ready to be written. */
export type ExportRequest = ExportContent & {
  readonly type: ExportFormat
  /** Of the document; empty for an unsaved one. */
  readonly pathname: string
  readonly title: string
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

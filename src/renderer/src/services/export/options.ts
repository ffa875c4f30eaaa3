import type { ExportType, PdfPageOptions } from '#common/exports'

/**
 * What can be chosen for each kind of export beside the look of the text. On paper, these are the margins and what stands
 * above and below each page.
 */
export const EXPORT_CHOICES: Readonly<
  Record<ExportType, { readonly title: boolean; readonly paper: boolean; readonly paperSize: boolean }>
> = {
  styledHtml: { title: true, paper: false, paperSize: false },
  pdf: { title: false, paper: true, paperSize: true },
  print: { title: false, paper: true, paperSize: false },
}

/** What stands above or below every printed page. The texts are HTML. */
export interface HeaderFooterSpec {
  /** One centred cell, or three cells. */
  readonly type: 1 | 2
  readonly left?: string
  readonly center?: string
  readonly right?: string
}

export interface TocOptions {
  /** HTML. */
  readonly tocTitle?: string
  /** Headings of the first level are listed too. */
  readonly tocIncludeTopHeading?: boolean
}

/** What the user has chosen in the export dialog. Margins are in millimetres, font sizes in pixels. */
export interface ExportOptions extends PdfPageOptions, TocOptions {
  readonly type: ExportType
  readonly htmlTitle?: string
  readonly pageMarginTop: number
  readonly pageMarginRight: number
  readonly pageMarginBottom: number
  readonly pageMarginLeft: number
  readonly autoNumberingHeadings?: boolean
  readonly showFrontMatter?: boolean
  /** A built-in theme, or the name of a file in the user's folder of themes. */
  readonly theme?: string | null
  readonly fontFamily?: string | null
  readonly fontSize?: number
  readonly lineHeight?: number
  readonly header?: HeaderFooterSpec
  readonly footer?: HeaderFooterSpec
  /** With or without a separating line; the theme decides when it is not given. */
  readonly headerFooterStyled?: boolean
  readonly headerFooterFontSize?: number
}

export const userThemesFolder = (): string =>
  path.join(window.quirelle.paths.userDataPath, 'themes', 'export')

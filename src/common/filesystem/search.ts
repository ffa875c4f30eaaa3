/** A search in folders, as a page asks for it with "lv::rg::start". Options that are absent are off. */
export type SearchRequest = {
  /** Chosen by the page; everything that comes back carries it. */
  readonly searchId: string
  /** "files" lists paths, "text" looks into the files. */
  readonly mode: 'files' | 'text'
  readonly directories: readonly string[]
  readonly pattern: string
  readonly options: SearchOptions
}

export type SearchOptions = {
  readonly isRegexp?: boolean
  readonly isCaseSensitive?: boolean
  readonly isWholeWord?: boolean
  readonly followSymlinks?: boolean
  readonly includeHidden?: boolean
  /** Also searches what ignore files leave out. */
  readonly noIgnore?: boolean
  /** "2M", or a number of bytes. */
  readonly maxFileSize?: string | number
  readonly inclusions?: readonly string[]
  readonly exclusions?: readonly string[]
}

/** Row and column, both from 0; columns count UTF-16 units. */
export type TextPosition = readonly [row: number, column: number]

export type SearchMatch = {
  readonly matchText: string
  /** The line of the match, or all its lines. */
  readonly lineText: string
  readonly range: readonly [start: TextPosition, end: TextPosition]
  readonly leadingContextLines: readonly string[]
  readonly trailingContextLines: readonly string[]
}

export type FileMatches = {
  readonly filePath: string
  readonly matches: readonly SearchMatch[]
}

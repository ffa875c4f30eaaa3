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
  /** Looks only into this file of the folder. */
  readonly file?: string
  /** How many matches of a file are reported; the others are only counted. */
  readonly mostMatches?: number
}

/** How many characters before the start of a match are reported, and how many from there on. A line may be megabytes long. */
export const EXCERPT_REACH = 300

/** Row and column, both from 0; columns count UTF-16 units. */
export type TextPosition = readonly [row: number, column: number]

export type SearchMatch = {
  readonly matchText: string
  /** What is near the start of the match in its line, or in all its lines. */
  readonly lineText: string
  /** The column at which `lineText` begins. */
  readonly lineTextStart: number
  readonly range: readonly [start: TextPosition, end: TextPosition]
  readonly leadingContextLines: readonly string[]
  readonly trailingContextLines: readonly string[]
}

export type FileMatches = {
  readonly filePath: string
  readonly matchCount: number
  /** The first of them. */
  readonly matches: readonly SearchMatch[]
}

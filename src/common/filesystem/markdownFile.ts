import type { DiskBaseline, SaveFormat } from '../applicationState/records'

/** The members of an interface as a plain record, which a message can carry. */
type Members<Record> = { readonly [Name in keyof Record]: Record[Name] }

/** A Markdown file as the editor gets it, with what it takes to write the same bytes again. */
export type LoadedMarkdownFile = Members<SaveFormat> & {
  /** With line feeds only, without a byte-order mark. */
  readonly markdown: string
  readonly rawBaseline: Members<DiskBaseline>
  readonly filename: string
  readonly pathname: string
  /** The file had both kinds of line ending; the next save makes them one. */
  readonly isMixedLineEndings: boolean
  /** Not every byte can be shown as a character and written back: saving would damage the file. It opens read-only. */
  readonly isLossy: boolean
  /** The file was named on the command line and is made by its first save. */
  readonly isPendingCreation?: true
}

/**
 * Brings the end of a text into the form that its document keeps: 0 no line ends, 1 exactly one, 2 and 3 as it is. As a
 * preference, 2 means that each file decides for itself.
 */
export function adjustTrailingNewlines(text: string, mode: SaveFormat['trimTrailingNewline']): string {
  if (mode > 1 || (mode === 1 && /[^\n]\n$/.test(text.slice(-2)))) return text
  let end = text.length
  while (end > 0 && (text[end - 1] === '\n' || text[end - 1] === '\r')) end -= 1
  const trimmed = text.slice(0, end)
  return mode === 1 && trimmed ? `${trimmed}\n` : trimmed
}

import type { IndexCursor } from 'kivo'
import type { DocumentViewState, SaveFormat } from '#common/applicationState/records'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { type DocumentText, documentText } from '../../documentText/textPieces'
import { getUniqueId } from '../../util'

/** A notice above the current document. */
export interface TabNotification {
  readonly msg: string
  readonly showConfirm: boolean
  readonly style: 'info' | 'warn' | 'crit'
  /** Of a type that is not empty, a tab has one notice only. */
  readonly exclusiveType: '' | 'disk_silent' | 'file_changed' | 'reading_mode' | 'save_failed'
  /** Called with whether the user agreed. */
  readonly action: (isConfirmed: boolean) => void
}

/** The find state of a tab. */
export interface SearchMatches {
  /** Of the active match; -1 when there is none. */
  readonly index: number
  readonly count: number
  readonly value: string
  /** The search took too long, and did not reach the end of the document. */
  readonly isCutShort: boolean
  /** What is selected within one block. */
  selectedText: string
}

/** An open document of the window. */
export interface IFileState extends Omit<Mutable<SaveFormat>, 'encoding'> {
  /** The one that the main process gave it. */
  readonly id: string
  /** Absolute; empty for a document without a file. */
  pathname: string
  filename: string
  /**
   * The text as the views last gave it. The engine makes Markdown only when somebody needs it: whoever reads the text of
   * the current tab calls `flushActiveEditor` first.
   */
  text: DocumentText
  readonly markdown: string
  encoding: { encoding: string; isBom: boolean }
  isSaved: boolean
  readOnly: boolean
  /** The tab is locked only because its file held bytes that are no text when it was loaded anew. */
  isLockedByFile?: boolean
  /** The tab gives way to the next file that is clicked in the side bar. */
  isPreview: boolean
  /** The file is made by the first save. */
  isPendingCreation?: boolean
  diskMissing?: boolean
  /** The file has changed on disk while the tab had unsaved text. */
  diskConflict?: boolean
  /** The text that is known to be on disk. */
  lastSavedMarkdown?: string
  /** Of a text that was unsaved when the window opened: the version on disk that it is based on. */
  originSha256?: string | null
  /** Of such a text that differs from its file: when it was changed last. */
  keptSinceMs?: number | undefined
  /**
   * Which version on disk a save may replace unasked: since the last one, the tab has taken it over or knew its text. Null
   * when undo has taken back what another program wrote: then it may replace none.
   */
  acceptedDiskSha256?: string | null
  /** What `lastSavedMarkdown` was before each undo that took back what another program wrote, the latest one last. */
  savedBeforeUndo?: (string | undefined)[]
  /** The text has been read anew from the file since the rendered view had it last. */
  isReadAnew?: boolean
  /** The tab is on its way into or out of reading mode. */
  modeChanging?: boolean
  /** A selection in the text, for the view that shows the document next. */
  kivoIndexCursor: IndexCursor | null
  searchMatches: SearchMatches
  notifications: TabNotification[]
  tocCollapsedKeys: string[]
  /** What the session stores of the view. */
  viewState: DocumentViewState | null
}

export interface DiskVersion {
  readonly pathname: string
  readonly data: LoadedMarkdownFile
}

type Mutable<Record> = { -readonly [Name in keyof Record]: Record[Name] }

/** A new tab's state: that of an empty document without a file, except for the given values. */
export function createDocumentState(
  { markdown = '', ...given }: Partial<Omit<IFileState, 'id' | 'isPreview' | 'text'>> = {},
  id = getUniqueId(),
): IFileState {
  return {
    pathname: '',
    filename: 'Untitled-1',
    text: documentText([markdown]),
    get markdown() {
      return this.text.markdown
    },
    encoding: { encoding: 'utf8', isBom: false },
    lineEnding: 'lf',
    trimTrailingNewline: 3,
    adjustLineEndingOnSave: false,
    isSaved: true,
    readOnly: false,
    kivoIndexCursor: null,
    searchMatches: { index: -1, count: 0, value: '', isCutShort: false, selectedText: '' },
    notifications: [],
    tocCollapsedKeys: [],
    viewState: null,
    ...given,
    id,
    isPreview: false,
  }
}

/** How the document becomes bytes. */
export function getOptionsFromState(state: SaveFormat): SaveFormat {
  const { encoding, isBom } = state.encoding
  return {
    encoding: { encoding, isBom },
    lineEnding: state.lineEnding === 'crlf' ? 'crlf' : 'lf',
    adjustLineEndingOnSave: state.adjustLineEndingOnSave,
    trimTrailingNewline: state.trimTrailingNewline,
  }
}

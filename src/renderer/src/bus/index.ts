import type { Kivo, SelectionState } from 'kivo'
import type { SourceSelection } from '../../../common/applicationState/records'

/** An inline format. */
export type FormatType = Parameters<Kivo['format']>[0]

/** What the document views are to show. */
export interface FileChange {
  readonly id?: string
  /** Without a text only the caret moves. */
  readonly markdown?: string
  readonly cursor?: SelectionState | null
  readonly kivoIndexCursor?: SourceSelection | null
  /** The file has changed on disk: the same document with another text. */
  readonly isReload?: boolean
  /** The source view hands the document back. */
  readonly reason?: 'source-handoff'
}

/**
 * What the parts of a page tell one another. Where a name is that of a message from the main process, both lead to the
 * same action. Whoever tells or hears something new adds it here.
 */
export interface BusEvents {
  /** The views show the text before `emit` returns. */
  'file-changed': FileChange
  /** The rendered view gives its latest text to the editor store before `emit` returns. */
  'flush-active-editor': undefined
  'editor-focus': undefined
  'editor-blur': undefined
  /** The GitHub slug of a heading, or the id of an element in the document. */
  'scroll-to-anchor': string
  'toggle-read-only': undefined
  'language-changed': string
  'show-command-palette': undefined

  undo: undefined
  redo: undefined
  selectAll: undefined
  copyAsRich: undefined
  copyAsHtml: undefined
  pasteAsPlainText: undefined
  duplicate: undefined
  createParagraph: undefined
  deleteParagraph: undefined
  find: undefined
  findNext: undefined
  findPrev: undefined
  replace: undefined
  findInFolder: undefined
  paragraph: string
  format: FormatType

  importDialog: boolean
  'SIDEBAR::focus-tree': undefined
  'view:toggle-layout-entry': string
  'view:toggle-view-entry': string

  'lv::editor-edit-action': string
  'lv::editor-ask-file-save': undefined
  'lv::editor-ask-file-save-as': undefined
  'lv::editor-close-tab': undefined
  'lv::new-untitled-tab': { readonly selected?: boolean; readonly markdown?: string } | undefined
  'lv::tabs-cycle-left': undefined
  'lv::tabs-cycle-right': undefined
  'lv::set-line-ending': 'lf' | 'crlf'
  'lv::set-file-encoding': string
  'lv::set-final-newline': 0 | 1 | 3
  'lv::window-zoom': number
}

type Payload<Name extends keyof BusEvents> = undefined extends BusEvents[Name]
  ? [payload?: BusEvents[Name]]
  : [payload: BusEvents[Name]]
type Handler<Name extends keyof BusEvents> = (...payload: Payload<Name>) => void

const handlers = new Map<keyof BusEvents, Handler<never>[]>()

export const emitter = {
  /** Answers the function that takes the handler away again. */
  on<Name extends keyof BusEvents>(name: Name, handler: Handler<Name>): () => void {
    const ofName = handlers.get(name) ?? []
    handlers.set(name, [...ofName, handler])
    return () => emitter.off(name, handler)
  },

  off<Name extends keyof BusEvents>(name: Name, handler: Handler<Name>): void {
    const ofName = handlers.get(name) ?? []
    const index = ofName.indexOf(handler)
    if (index >= 0) handlers.set(name, ofName.toSpliced(index, 1))
  },

  /** Runs the handlers, in the order in which they came, before it returns. */
  emit<Name extends keyof BusEvents>(name: Name, ...payload: Payload<Name>): void {
    for (const handler of handlers.get(name) ?? []) Reflect.apply(handler, undefined, payload)
  },
}

import { TypedEmitter } from '@quirelle/primitives'
import type { IndexCursor, Kivo, SelectionState } from 'kivo'
import type { ParagraphAction } from 'kivo/actions'
import { getCurrentScope, onScopeDispose } from 'vue'
import type { Pushes } from '#common/channels'
import type { EditAction } from '#common/channels/commands'
import { COMMAND_TABLE } from '#common/commands'
import type { ExportType } from '#common/exports'
import type { PaletteCommand } from '../commands/paletteCommand'
import type { Media } from '../components/mediaViewer/content'
import { listen } from '../messages'
import type { ShownPlace } from '../services/documentView/shownPlace'
import type { ExportOptions } from '../services/export/options'
import { isDocumentCovered } from '../util/openDialogs'

/** An inline format. */
export type FormatType = Parameters<Kivo['format']>[0]

/** What stands in a text for an image that is copied or uploaded, and the Markdown that belongs there. */
export interface ImagePlaceholder {
  readonly placeholder: string
  readonly markdown: string
}

/** What the document views are to show. */
export interface FileChange {
  readonly id?: string
  /** Without a text only the caret moves. */
  readonly markdown?: string
  readonly cursor?: SelectionState | null
  readonly kivoIndexCursor?: IndexCursor | null
  /** The file has changed on disk: the same document with another text. */
  readonly isReload?: boolean
  /** The source view hands the document back. */
  readonly reason?: 'source-handoff'
  /** What the source view showed of it. */
  readonly shownPlace?: ShownPlace
}

/**
 * The events that the parts of a page exchange. They may also raise any "lv::" push of the main process under its own
 * name and with its own values, so that a menu and the command palette lead to the same action. Editing actions are
 * events, too.
 */
export interface BusEvents extends Record<EditAction, undefined> {
  /** The views show the text before `emit` returns. */
  'file-changed': FileChange
  /** The view that is shown gives its latest text to the editor store before `emit` returns. */
  'flush-active-editor': undefined
  /** The user saves the current document. */
  'document-saving': undefined
  'editor-focus': undefined
  'editor-blur': undefined
  /** The GitHub slug of a heading, or the id of an element in the document. */
  'scroll-to-anchor': string
  /** The source view begins: the rendered view gives its text and its caret to the tab, and is hidden. */
  'source-takeover': undefined
  'image-stored': ImagePlaceholder
  /** The slug of an entry of the outline. */
  'scroll-to-header': string
  'language-changed': string
  /** Without a command the palette shows its root. */
  'show-command-palette': PaletteCommand | undefined
  'cmd::register-command': PaletteCommand
  'cmd::sort-commands': undefined
  /** The id of one of the palette's root entries. */
  'cmd::execute': string
  'outline:set-all-expanded': boolean
  /** The code of a dictionary. */
  'switch-spellchecker-language': string

  paragraph: ParagraphAction
  format: FormatType
  tableDialog: undefined
  'insert-table': { readonly rows: number; readonly columns: number }
  searchValue: {
    readonly value: string
    readonly opt: Parameters<Kivo['search']>[1] & object
    /** Whether the match comes into view; if nothing is said, one that is selected does. */
    readonly isShown?: boolean
  }
  replaceValue: { readonly value: string; readonly opt: Parameters<Kivo['replace']>[1] }
  'find-action': 'next' | 'previous'
  'search-visibility': boolean
  'search-focus-editor': undefined
  /** Hides the find bar. */
  'search-blur': undefined

  aboutDialog: undefined
  rename: undefined
  showExportDialog: ExportType
  export: ExportOptions
  /** The main process is done with the print view. */
  'print-service-clearup': undefined
  /** Opens the viewer; null closes it. */
  'show-media': Media | null
  /** Whether the viewer is open. */
  'viewer-open-change': boolean
  /** The path of the picture; empty when none was taken. */
  'screenshot-captured': string
  insertParagraph: 'before' | 'after'
  'replace-misspelling': { readonly word: string; readonly replacement: string }
  'open-command-spellchecker-switch-language': undefined
  'invalidate-image-cache': undefined
  importDialog: boolean
  'SIDEBAR::focus-tree': undefined
  /** The root's key; without one, no root is left. */
  'SIDEBAR::focus-root': string | undefined
  /** Opens the side bar on a file, or on the current document's. */
  'SIDEBAR::reveal-file': string | undefined
  /** Has the tree, which is shown already, unfold and scroll to a path. */
  'SIDEBAR::reveal-path': string
  'SIDEBAR::new': 'file' | 'directory'
  'SIDEBAR::copy-cut': 'copy' | 'cut'
  'SIDEBAR::paste': undefined
  'SIDEBAR::rename': undefined
  'SIDEBAR::remove': undefined
  'SIDEBAR::copy-path': undefined
  'SIDEBAR::show-in-folder': undefined
  'SIDEBAR::show-new-input': undefined
  'SIDEBAR::show-rename-input': undefined

  'lv::set-file-encoding': string
  'lv::set-final-newline': 0 | 1 | 3
}

type PushName = Extract<keyof Pushes, `lv::${string}`>

/** The values that go with each name. */
type PageEvents = { [Name in PushName]: Parameters<Pushes[Name]> } & {
  [Name in keyof BusEvents]: undefined extends BusEvents[Name]
    ? [payload?: BusEvents[Name]]
    : [payload: BusEvents[Name]]
}

type PageEventName = keyof PageEvents

const bus = new TypedEmitter<Record<PageEventName, unknown[]>>()

const isPushName = (name: PageEventName): name is PushName => name.startsWith('lv::')

/** They stay away from a document behind a dialog. Editing commands may be meant for a text field of the dialog. */
const documentCommands = new Set<string | undefined>(
  Object.values(COMMAND_TABLE).map(({ push }) => push?.[0]),
)
documentCommands.delete('lv::editor-edit-action')

const isRefused = (name: PushName) => isDocumentCovered() && documentCommands.has(name)

/**
 * Listens to a bus event and to the main process's push of the same name, until the component or store that calls it
 * ends. Returns the function that ends it earlier; after an `await` there is no owner, and only that function ends it.
 */
export function subscribe<Name extends PageEventName>(
  name: Name,
  listener: (...values: PageEvents[Name]) => void,
): () => void {
  const call = (...values: unknown[]): void => Reflect.apply(listener, undefined, values)
  const stopEvents = bus.on(name, call)
  const stopPushes = isPushName(name)
    ? listen<PushName>(name, (...values: unknown[]) => isRefused(name) || call(...values))
    : null
  const stop = () => {
    stopPushes?.()
    stopEvents()
  }
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

export const emitter = {
  /** Runs the listeners, in the order in which they came, before it returns. */
  emit<Name extends PageEventName>(name: Name, ...values: PageEvents[Name]): void {
    bus.emit(name, ...values)
  },
}

import type { Point, PopupMenuItem } from '../bridge/pageGlobals'
import type { LayoutEntry, ViewMode } from './commands'

export interface Requests {
  /** Newest first; only what is there. */
  'lv::get-recently-used-documents'(): readonly RecentDocument[]
}

/** A menu state belongs to the window of the page that sends it, whichever `windowId` it names. */
export interface Messages {
  'lv::menu::popup'(template: readonly PopupMenuItem[], position?: Point): void
  'lv::menu::popup-application'(position?: Point): void
  'lv::update-document-mode'(readOnly: boolean, hasDocument?: boolean): void
  'lv::view-layout-changed'(windowId: number, changed: ViewState): void
  'lv::update-line-ending-menu'(windowId: number, lineEnding: 'lf' | 'crlf'): void
  'lv::editor-selection-changed'(windowId: number, state: ApplicationMenuState): void
  'lv::update-format-menu'(windowId: number, formats: SelectionFormatState): void
  'lv::set-editor-format-menus-enabled'(windowId: number, enabled: boolean): void
  'lv::remove-recently-used-document'(pathname: string): void
}

export interface Pushes {
  'lv::menu::click'(choice: { readonly windowId: number; readonly id: string | undefined }): void
  'lv::menu::closed'(menu: { readonly windowId: number }): void
  'lv::cm-insert-paragraph'(where: 'before' | 'after'): void
  'lv::cm-copy-as-rich'(): void
  'lv::cm-copy-as-html'(): void
  'lv::cm-paste-as-plain-text'(): void
  'lv::spelling-show-switch-language'(): void
  'lv::spelling-replace-misspelling'(correction: {
    readonly word: string
    readonly replacement: string
  }): void
}

/** Which parts and modes of a window its page shows; only what has changed. */
export type ViewState = Readonly<Partial<Record<LayoutEntry | ViewMode, boolean>>>

/** Where the selection is, for the Paragraph and Format menus. */
export interface ApplicationMenuState {
  /** The kinds of block around the selection: "h1", "p", "ul", "task", "figure", "fencecode" and the like. */
  readonly affiliation: Readonly<Record<string, true>>
  /** No paragraph command applies here. */
  readonly isDisabled: boolean
  /** The selection starts and ends in different blocks. */
  readonly isMultiline: boolean
  /** Of the innermost list. */
  readonly isLooseListItem: boolean
  readonly isTaskList: boolean
  /** In code, math, HTML, front matter, a diagram or the cells of a table. */
  readonly isCodeFences: boolean
  /** One end is in the text of a code block. */
  readonly isCodeContent: boolean
  readonly isTable: boolean
  readonly hasFrontMatter: boolean
  /** Of the outermost block. */
  readonly alertType?: string
  readonly canGithubAlerts: boolean
}

/** The inline formats at the selection: "strong", "u", "link" and the like. */
export type SelectionFormatState = Readonly<Record<string, true>>

export interface RecentDocument {
  readonly pathname: string
  readonly isDirectory: boolean
}

import type { FormatType, ParagraphAction } from 'kivo/actions'
import type { CommandId } from '../commands'

export interface Requests {
  /** Resolves when no write of the document is under way any more. */
  'lv::set-document-read-only'(documentId: string, readOnly: boolean): void
  /** Asks the user where editing could damage the file; false when they want to stay in reading mode. */
  'lv::confirm-editing'(pathname: string): boolean
  /** Resolves when the document has its new name, or keeps the old one. */
  'lv::rename'(request: { readonly id: string; readonly newPathname: string }): void
  /** Asks the user where to. Resolves when the document is there, or stays. */
  'lv::response-file-move-to'(request: { readonly id: string }): void
}

/** Commands of the main process, for the window of the page that sends them. */
export interface Messages {
  'lv::cmd-open-file'(): void
  'lv::cmd-open-folder'(): void
  'lv::cmd-add-folder'(): void
  'lv::cmd-new-editor-window'(): void
  'lv::cmd-close-window'(): void
  'lv::cmd-toggle-autosave'(): void
  'lv::format-link-click'(click: LinkClick): void
  'lv::cmd-import-file'(): void
  /** Files that were dropped on the window, in their order. */
  'lv::window::drop'(paths: readonly string[]): void
}

/** Commands that the page carries out. */
export interface Pushes {
  'lv::new-untitled-tab'(selected?: boolean, markdown?: string): void
  'lv::editor-ask-file-save'(): void
  'lv::editor-ask-file-save-as'(): void
  'lv::editor-move-file'(): void
  'lv::editor-rename-file'(): void
  'lv::editor-close-tab'(): void
  'lv::set-line-ending'(lineEnding: 'lf' | 'crlf'): void
  'lv::editor-edit-action'(action: EditAction): void
  'lv::editor-paragraph-action'(action: { readonly type: ParagraphAction }): void
  'lv::editor-format-action'(action: { readonly type: FormatType }): void
  'lv::show-command-palette'(): void
  /** Runs a command of the palette. */
  'lv::execute-command-by-id'(id: CommandId): void
  'lv::toggle-read-only'(): void
  'lv::toggle-view-mode-entry'(entry: ViewMode): void
  'lv::toggle-view-layout-entry'(entry: LayoutEntry): void
  'lv::set-view-layout'(layout: { readonly rightColumn?: string; readonly showSideBar?: boolean }): void
  'lv::invalidate-image-cache'(): void
  'lv::tabs-cycle-left'(): void
  'lv::tabs-cycle-right'(): void
  'lv::switch-tab-by-index'(index: number): void
}

export type EditAction =
  | 'undo'
  | 'redo'
  | 'copyAsRich'
  | 'copyAsHtml'
  | 'pasteAsPlainText'
  | 'selectAll'
  | 'duplicate'
  | 'createParagraph'
  | 'deleteParagraph'
  | 'find'
  | 'findNext'
  | 'findPrev'
  | 'replace'
  | 'findInFolder'

export type ViewMode = 'sourceCode' | 'typewriter' | 'focus'
export type LayoutEntry = 'showSideBar' | 'showTabBar' | 'showToc'

/** A link of a document that the user followed. */
export interface LinkClick {
  readonly data?: { readonly href?: string | null; readonly text?: string }
  /** The folder of the document; empty for one that was never saved. */
  readonly dirname?: string
  /** The document is open for reading only. */
  readonly readOnly?: boolean
}

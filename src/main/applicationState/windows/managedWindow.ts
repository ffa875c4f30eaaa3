import { SerialQueue } from '@quirelle/primitives'
import type { DesktopWindow, DialogParent } from 'shell'
import type { Draft, SessionNotification } from '#common/applicationState/protocol'
import type { Push } from '#common/channels'
import { pushTo } from '../../channels'
import type { SessionEditor } from '../services'
import type { SilentDocument } from '../startup/documentRestoration'
import type { LateFile } from '../startup/windowPreparation'

/** An editor window of the session, with what is known of its page. */
export class ManagedWindow {
  readonly id: string
  /** Opening, folder changes and moves: one after another. */
  readonly operations = new SerialQueue()
  /** Asking the page for its latest state. A task here may wait for the page, and never for `operations`. */
  readonly checkpoints = new SerialQueue()
  /** The token that the page was given last. */
  pageToken: string | null = null
  /** The page has applied what it was given. Until then the session's own state is the latest there is. */
  isInitialized = false
  /** The page hangs, and the user closes the window without it. Holds until the page responds again. */
  isPageGivenUp = false
  /** The user is asked whether to save documents of the window. */
  isAsking = false
  /** The close or move that has asked last. No automatic save changes a file until it has ended. */
  asked: Promise<unknown> = Promise.resolve()
  /** What the page has sent since its checkpoints. */
  drafts: readonly Draft[] = []
  /** The page is about to get a new context; until then it must not learn that its old one is invalid. */
  contextChange: Promise<void> = Promise.resolve()
  /** The tab that the next page shows first, in place of the active one. */
  frontDocumentId: string | null = null
  /** The tab that the next preview replaces. */
  previewId: string | null = null
  /** The side bar's latest click. */
  previewRequest: number | null = null
  lastUntitledNumber = 0
  /** What the user is told once the page can show it. */
  notices: readonly SessionNotification[] = []
  /** The files that differ from what their unsaved documents started from, which a new page does not know. */
  changedFiles: readonly string[] = []
  /** The documents of the start whose disks did not respond. */
  silentDocuments: readonly SilentDocument[] = []
  lateFiles: readonly LateFile[] = []
  /** Stores where the window stands, when that is still to be done. */
  storeGeometry: () => Promise<void> = async () => {}

  constructor(readonly editor: SessionEditor) {
    if (!editor.nativeWindow || !editor.sessionStateId) throw new Error('Missing editor identity')
    this.id = editor.sessionStateId
  }

  get nativeWindow(): DesktopWindow {
    const window = this.editor.nativeWindow
    if (!window || window.isDestroyed) throw new Error('Window unavailable')
    return window
  }

  /** Whether there is a page that can be asked for its text, and can show something. */
  get hasPage(): boolean {
    return this.isInitialized && !this.isPageGivenUp
  }

  /** Dialogs are drawn in their window's page. Without one they get a window of their own. */
  get dialogParent(): DialogParent {
    if (this.hasPage) return this.nativeWindow
    const before = this.editor.nativeWindow
    return before && { before }
  }

  /** Shows the document while the user is asked about it: "Untitled-1" does not say which text that is. */
  askAbout<T>(documentId: string, ask: () => Promise<T>): Promise<T> {
    const show = (id: string | null) => this.hasPage && this.push('lv::state::show-asked', id)
    show(documentId)
    return ask().finally(() => show(null))
  }

  push(...message: Push): void {
    pushTo(this.nativeWindow.page, ...message)
  }
}

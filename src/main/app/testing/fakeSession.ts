/*
 * Takes the place of the session in tests of windows and the application. Windows are prepared
 * with nothing but a fresh id, questions get a fixed answer, and many requests are accepted
 * without any effect. The exceptions are closing, which destroys the editor at once, and moving a
 * resource, which runs the given write.
 */
import type { SidebarMoveResult } from '#common/channels/project'
import type { SessionHost } from '../../applicationState/sessionHost'
import type { EditorWindow } from '../../windows/editorWindow'

/** As much of it as a window reads. */
interface PreparedWindow {
  readonly snapshot: { readonly id: string }
}

/** A session that keeps nothing: windows open empty and close without a question. */
export class FakeSession {
  #windows = 0

  async start(_paths: unknown, createWindow: (prepared: PreparedWindow) => void): Promise<void> {
    createWindow(this.#prepare())
  }

  async prepareNewWindow(_root: string | null, _files: readonly string[]): Promise<PreparedWindow> {
    return this.#prepare()
  }

  #prepare(): PreparedWindow {
    // Counted up first, so the first window is `session-1`, whether it comes from `start` or from
    // `prepareNewWindow`.
    this.#windows += 1
    return { snapshot: { id: `session-${this.#windows}` } }
  }

  report(error: unknown): void {
    // Thrown and not logged, so that a failure the application would only report can fail the
    // test.
    throw error
  }

  isRendererInitialized(): boolean {
    return true
  }

  async closeWindow(editor: EditorWindow): Promise<void> {
    editor.destroy()
  }

  async removeRoot(): Promise<boolean> {
    return false
  }

  async moveSidebarItem(): Promise<SidebarMoveResult> {
    return { status: 'canceled' }
  }

  async moveResource(_id: string, _from: string, _to: string, write: () => Promise<void>): Promise<void> {
    // No documents are moved along; if `write` rejects, the caller gets its error.
    await write()
  }

  registerEditor(): void {}
  async bindEditor(): Promise<void> {}
  rendererGone(): void {}
  async openFile(..._request: Parameters<SessionHost['openFile']>): Promise<void> {}
  async newDocument(): Promise<void> {}
  async changeFolder(..._request: Parameters<SessionHost['changeFolder']>): Promise<void> {}
  cancelPreview(): void {}
  async observeFile(): Promise<void> {}
  async renameDocument(): Promise<void> {}
  async moveDocument(): Promise<void> {}
}

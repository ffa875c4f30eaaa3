import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { Accessor } from '../../app/accessor'
import { mainEvents } from '../../events'
import { AppPaths } from '../../utils/environment'
import { EditorWindow } from '../../windows/editorWindow'
import type { PathRequest } from '../startup/pathRequest'
import type { PreparedWindow } from '../startup/windowPreparation'
import { FakeDesktop, type User } from './fakeDesktop'
import { type PageObserver, SimulatedPage } from './simulatedPage'

interface ApplicationOptions {
  readonly user?: Partial<User>
  readonly observer?: PageObserver
  readonly checkpointDelay?: number
}

interface OpenPage {
  readonly page: SimulatedPage
  readonly started: Promise<void>
  readonly isAlive: () => boolean
}

/** The main process with its real windows and services, on a desktop without a screen. */
export class TestApplication {
  readonly desktop: FakeDesktop
  readonly accessor: Accessor
  #pages: readonly OpenPage[] = []

  constructor(
    readonly folder: string,
    { user, observer, checkpointDelay }: ApplicationOptions = {},
  ) {
    const answers: User = { choose: async () => 0, save: async () => null, ...user }
    this.desktop = new FakeDesktop(folder, answers, (connection) => {
      const page = new SimulatedPage(connection, observer, checkpointDelay)
      const isAlive = () => !connection.window.isDestroyed
      this.#pages = [...this.#pages, { page, started: page.start(), isAlive }]
    })
    for (const name of ['documents', 'userData']) mkdirSync(join(folder, name), { recursive: true })
    this.accessor = new Accessor(this.desktop, {
      paths: new AppPaths(this.desktop),
      debug: false,
      disableSpellcheck: true,
    })
    // Nobody waits for that list: it would still be written when a test has removed the folder.
    Object.assign(this.accessor.menu, { addRecentlyUsedDocument() {}, relocateRecentlyUsedDocuments() {} })
  }

  /** The pages of the open windows, by age. */
  get pages(): readonly SimulatedPage[] {
    return this.#pages.filter(({ isAlive }) => isAlive()).map(({ page }) => page)
  }

  async start(
    paths: readonly PathRequest[] = [],
    forceNewWindow = false,
    mayCreateWindows?: () => Promise<void>,
  ): Promise<readonly SimulatedPage[]> {
    const open = (prepared: PreparedWindow) => this.openWindow(prepared)
    await this.accessor.sessionHost.start(paths, open, forceNewWindow, mayCreateWindows)
    return this.loaded()
  }

  /** The pages once all of them have their documents. */
  async loaded(): Promise<readonly SimulatedPage[]> {
    await Promise.all(this.#pages.filter(({ isAlive }) => isAlive()).map(({ started }) => started))
    return this.pages
  }

  /**
   * Ends everything where it stands: what is in the session's folder then is all that the next start finds. A write that is
   * under way must not get into that one's way, so it ends first.
   */
  async kill(): Promise<void> {
    this.desktop.receivers.clear()
    mainEvents.unsubscribeAll()
    this.accessor.windowManager.closeWatcher()
    await this.accessor.sessionHost.settled()
  }

  openWindow(prepared?: PreparedWindow): EditorWindow {
    const editor = new EditorWindow(this.accessor, prepared)
    editor.createWindow()
    this.accessor.windowManager.add(editor)
    return editor
  }

  editorOf(page: SimulatedPage): EditorWindow {
    const editor = this.accessor.windowManager.editors.find(
      ({ sessionStateId }) => sessionStateId === page.windowId,
    )
    if (!editor) throw new Error('The window is gone')
    return editor
  }
}

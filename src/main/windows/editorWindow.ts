import { randomUUID } from 'node:crypto'
import type { DesktopWindow, WindowOptions } from 'shell'
import type { OpenFileOptions } from '#common/applicationState/protocol'
import type { FileLocation } from '#common/applicationState/records'
import type { ProjectRoot } from '#common/types/projectRoots'
import type { OptionsByPath } from '../applicationState/startup/pathRequest'
import type { PreparedWindow } from '../applicationState/startup/windowPreparation'
import { showEditorContextMenu } from '../contextMenu/editor'
import { mainEvents } from '../events'
import { log } from '../utils/logger'
import { BaseWindow, WindowLifecycle, WindowType } from './baseWindow'
import { askAboutDeadPage } from './deadPage'
import { ALREADY_OPEN, type Candidate, scoreFile } from './filePlacement'
import { ProjectRoots } from './projectRoots'
import type { WindowServices } from './services'
import { windowAddress } from './windowAddress'
import { appearanceOptions, editorWinOptions, fitWindowOptions } from './windowOptions'
import { zoomIn, zoomOut } from './zoom'

/** What the window opens when no prepared session window says so. */
export interface WindowContent {
  readonly rootDirectory?: string | null
  readonly files?: readonly string[]
  readonly markdown?: readonly string[]
  readonly fileOptions?: OptionsByPath
}

/**
 * A window with documents. Its documents, its last checkpoint and its closing belong to the session host; the window
 * stays hidden until its page has taken over what the session gave it.
 */
export class EditorWindow extends BaseWindow {
  override readonly type = WindowType.EDITOR
  /** The id of the window's record in the stored session. */
  readonly sessionStateId: string
  readonly projectRoots: ProjectRoots
  /** Settles when the session has bound the window; everything the session does for it waits for this. */
  sessionReady: Promise<void> = Promise.resolve()
  #prepared: PreparedWindow | null
  #openedFiles: readonly FileLocation[] = []
  /** What the window was made for, until it has joined the session. */
  #expectedFiles: readonly string[] = []

  constructor(services: WindowServices, prepared: PreparedWindow | null = null) {
    super(services)
    this.#prepared = prepared
    this.sessionStateId = prepared?.snapshot.id ?? randomUUID()
    this.projectRoots = new ProjectRoots({
      publish: (snapshot) => this.pushToPage('lv::project-roots-changed', snapshot),
      watch: (root) => this.#watchRoot(root),
      unwatch: ({ pathname }) => {
        if (this.nativeWindow) mainEvents.emit('watcher-unwatch-directory', this.nativeWindow, pathname)
      },
      remember: (pathname) => services.menu.addRecentlyUsedDocument(pathname),
    })
  }

  get openedFiles(): readonly string[] {
    return this.#openedFiles.map(({ path }) => path)
  }

  createWindow(content: WindowContent = {}, options: WindowOptions = {}): DesktopWindow {
    const { desktop, env, menu, preferences, sessionHost } = this.services
    log.verbose('Opening an editor window')
    const window = desktop.createWindow({
      ...fitWindowOptions(desktop, editorWinOptions),
      ...appearanceOptions(preferences),
      ...options,
      show: false,
    })
    this.nativeWindow = window
    this.id = window.id
    this.#expectedFiles = content.files ?? []
    sessionHost.registerEditor(this)
    this.sessionReady = this.#bindSession(content)
    this.sessionReady.catch((error) => {
      if (this.lifecycle === WindowLifecycle.QUITTED) return
      this.#report(error)
      // The page says what failed, and the user can close the window.
      super.bringToFront()
    })
    this.#setUpSpelling()
    menu.addEditorMenu(window, { sourceCodeModeEnabled: preferences.getItem('sourceCodeModeEnabled') })
    this.#followPage(window)
    this.#followWindow(window)
    this.lifecycle = WindowLifecycle.LOADING
    window.page.load(windowAddress({ env, preferences }, window, this.type))
    return window
  }

  override bringToFront(): void {
    const { sessionHost } = this.services
    // A window that is still hidden comes when its page can show something.
    if (this.nativeWindow?.isVisible || sessionHost.isRendererInitialized(this.sessionStateId))
      super.bringToFront()
  }

  override destroy(): void {
    // The watches belong to the window, so they are stopped while it is still known.
    this.projectRoots.clear()
    super.destroy()
    this.#openedFiles = []
  }

  openTab(path: string, options: OpenFileOptions = {}, selected = true): Promise<void> {
    const opened = this.#ask((sessionHost) => sessionHost.openFile(this, path, options, selected))
    // What is typed next belongs in the file, unless the side bar opens it: the keys go on moving through its rows.
    if (selected && options.requestId === undefined) this.nativeWindow?.page.holdKeys(opened)
    return opened
  }

  /** The first file becomes the current tab. */
  openTabsFromPaths(paths: readonly string[], options: OptionsByPath = {}): void {
    paths.forEach((path, index) => {
      this.openTab(path, options[path], index === 0)
    })
  }

  openUntitledTab(selected = true, markdown = ''): void {
    this.#ask(async (sessionHost) => {
      await this.sessionReady
      await sessionHost.newDocument(this.sessionStateId, '', markdown, selected)
    })
  }

  /** Makes the folder the only one of the window. */
  openFolder(path: string): void {
    this.addFolder(path, true)
  }

  addFolder(path: string, replace = false): void {
    if (path) this.#ask((sessionHost) => sessionHost.changeFolder(this, path, replace))
  }

  removeRoot(key: string): Promise<boolean> {
    return this.services.sessionHost.removeRoot(this, key)
  }

  cancelPendingPreview(requestId: number): void {
    this.services.sessionHost.cancelPreview(this.sessionStateId, requestId)
  }

  /** Lists the file, once. It is watched from then on, unless it has still to be read. */
  addToOpenedFiles(location: FileLocation, isRead = true): void {
    if (this.openedFiles.includes(location.path) || !this.nativeWindow) return
    this.#openedFiles = [...this.#openedFiles, location]
    if (isRead) mainEvents.emit('watcher-watch-file', this.nativeWindow, location.path)
  }

  removeFromOpenedFiles(path: string): void {
    this.#openedFiles = this.#openedFiles.filter((opened) => opened.path !== path)
    if (this.nativeWindow) mainEvents.emit('watcher-unwatch-file', this.nativeWindow, path)
  }

  changeOpenedFilePath(location: FileLocation, oldPath: string): void {
    this.removeFromOpenedFiles(oldPath)
    this.addToOpenedFiles(location)
  }

  /** How well each file fits into this window; see `scoreFile`. */
  getCandidateScores(files: readonly FileLocation[]): Candidate[] {
    const keys = this.projectRoots.roots.map((root) => root.key)
    const opened = this.#openedFiles.map(({ canonicalPath }) => canonicalPath)
    return files.map((file) => {
      const isExpected = this.#expectedFiles.includes(file.path)
      return { id: this.id, score: isExpected ? ALREADY_OPEN : scoreFile(file.canonicalPath, opened, keys) }
    })
  }

  hasOpen(file: FileLocation): boolean {
    return this.getCandidateScores([file])[0]?.score === ALREADY_OPEN
  }

  async #bindSession({ rootDirectory = null, files = [], markdown = [], fileOptions = {} }: WindowContent) {
    const { sessionHost } = this.services
    const given = this.#prepared
    this.#prepared = null
    const prepared =
      given ?? (await sessionHost.prepareNewWindow(rootDirectory, files, markdown, fileOptions))
    await sessionHost.bindEditor(this, prepared)
    this.#expectedFiles = []
  }

  #setUpSpelling(): void {
    const { desktop, env, preferences } = this.services
    const enabled = preferences.getItem('spellcheckerEnabled') && !env.disableSpellcheck
    desktop.spelling.enabled = enabled
    if (!enabled || process.platform === 'darwin') return
    desktop.spelling.setLanguage(preferences.getItem('spellcheckerLanguage')).catch((error) => {
      log.error('Unable to set spell checker language on startup:', error)
    })
  }

  #followPage(window: DesktopWindow): void {
    const { desktop, menu, preferences } = this.services
    const { page } = window
    page.on('contextMenu', (request) => showEditorContextMenu(desktop, window, request))
    page.once('loaded', () => {
      this.lifecycle = WindowLifecycle.READY
      menu.presetLineEnding(window.id, preferences.getPreferredEol())
      page.on('zoomGesture', (direction) => (direction === 'in' ? zoomIn(window) : zoomOut(window)))
    })
    page.on('loadFailed', ({ code, text, address }) => {
      log.error(`The window failed to load or was cancelled: ${code}; ${text}; @ ${address}`)
      // A window without a page would stay hidden for ever.
      super.bringToFront()
    })
    page.on('gone', ({ reason }) => {
      if (reason === 'clean') return
      this.services.sessionHost.rendererGone(this)
      log.error(`The renderer process has crashed unexpected or is killed (${reason}).`)
    })
    page.on('emptied', () => void this.#askAboutPage(window))
    page.on('unresponsive', (silence) => void this.#askAboutPage(window, silence))
  }

  #followWindow(window: DesktopWindow): void {
    window.on('focus', () => {
      this.emit('window-focus')
      this.pushToPage('lv::window-active-status', { status: true })
    })
    window.on('blur', () => this.pushToPage('lv::window-active-status', { status: false }))
    window.on('maximize', () => this.pushToPage('lv::window-maximize'))
    window.on('unmaximize', () => this.pushToPage('lv::window-unmaximize'))
    window.on('enterFullScreen', () => this.pushToPage('lv::window-enter-full-screen'))
    window.on('leaveFullScreen', () => this.pushToPage('lv::window-leave-full-screen'))
    window.on('close', (request) => {
      request.refuse()
      window.page.holdKeys(this.#close(window))
    })
    window.on('closed', () => {
      if (this.lifecycle === WindowLifecycle.QUITTED) return
      // It went without asking: its last checkpoint is all there is, and nobody may wait for another.
      this.services.sessionHost.rendererGone(this)
      this.services.menu.removeWindowMenu(window.id)
      this.destroy()
    })
  }

  /**
   * Closes through the session: a last checkpoint, the question about unsaved documents, then the window goes. A page that
   * hangs until `silence` is aborted is not waited for.
   */
  async #close(window: DesktopWindow, silence?: AbortSignal): Promise<void> {
    await this.#ask((sessionHost) => sessionHost.closeWindow(this, { withoutPage: silence !== undefined }))
    const isDead = silence ? !silence.aborted : window.page.hasCrashed
    if (this.nativeWindow !== window || !isDead) return
    // Whoever cancels has the same dead page as before. A question that is still open comes first.
    if (!this.services.desktop.dialogs.bringToFront(window)) void this.#askAboutPage(window, silence)
  }

  async #askAboutPage(window: DesktopWindow, silence?: AbortSignal): Promise<void> {
    const answer = await askAboutDeadPage(this.services.desktop, window, silence)
    if (this.nativeWindow !== window) return
    if (answer === 'close') void this.#close(window, silence)
    if (answer === 'reloadEmpty') this.#ask((sessionHost) => sessionHost.reloadEmpty(this.sessionStateId))
    if (answer === 'reload') this.reload()
  }

  #watchRoot({ key, pathname, watchToken }: ProjectRoot): void {
    if (!this.nativeWindow) return
    mainEvents.emit('watcher-watch-directory', this.nativeWindow, pathname, {
      rootKey: key,
      watchToken,
      onStatus: (status, error) => this.projectRoots.setStatus(key, watchToken, status, error),
      onReturn: () => this.projectRoots.retry(key),
    })
  }

  /** Has the session do something for this window; a failure is shown there. */
  async #ask(request: (sessionHost: WindowServices['sessionHost']) => Promise<void>): Promise<void> {
    if (this.lifecycle === WindowLifecycle.QUITTED) return
    await request(this.services.sessionHost).catch((error) => this.#report(error))
  }

  #report(error: unknown): void {
    this.services.sessionHost.report(error, this.sessionStateId)
  }
}

import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type {
  OpenFileOptions,
  SessionNotification,
  WindowInitialization,
} from '../../common/applicationState/protocol'
import type { ApplicationState } from '../../common/applicationState/records'
import type { FileRecord } from '../../common/filesystem/watchRecords'
import type { OptionsByPath, PathRequest, SidebarMove, SidebarMoveResult } from '../app/services'
import { log } from '../utils/logger'
import { CheckpointService } from './checkpointService'
import { DocumentMoves } from './documentMoves'
import { DocumentOpening } from './documentOpening'
import { DocumentSaving } from './documentSaving'
import { documentWrites } from './documentWrites'
import { createStateId } from './identity'
import { ManagedWindow } from './managedWindow'
import { MoveJournal } from './moveJournal'
import { PageCheckpoints } from './pageCheckpoints'
import { RunningSession } from './runningSession'
import { SerialQueue } from './serialQueue'
import type { SessionEditor, SessionServices } from './services'
import { unsavedDocuments } from './session'
import { SessionClosing } from './sessionClosing'
import { inWords } from './sessionFailure'
import { registerSessionRequests } from './sessionRequests'
import { prepareStart } from './startup'
import { ApplicationStateStore, RecoveryStore } from './storage'
import { UnsavedElsewhere } from './unsavedElsewhere'
import { followFocus, followGeometry, restoreGeometry } from './windowFollowing'
import { type PreparedWindow, WindowPreparation } from './windowPreparation'

/** How long a vanished window waits for the others: when all of them vanish, the next start brings them back. */
const VANISHED_DELAY_MS = 1000

/**
 * Owns the documents of the editor windows: opens them as they were stored, keeps what is stored up to date, and lets a
 * window go when nothing in it can be lost. What it says to the pages is told in `protocol.ts`.
 */
export class SessionHost {
  readonly #session: RunningSession
  readonly #metadata: ApplicationStateStore
  readonly #recovery: RecoveryStore
  readonly #journal: MoveJournal
  readonly #unsavedElsewhere: UnsavedElsewhere
  readonly #preparation: WindowPreparation
  readonly #checkpoints: PageCheckpoints
  readonly #opening: DocumentOpening
  readonly #saving: DocumentSaving
  readonly #moves: DocumentMoves
  readonly #closing: SessionClosing
  readonly #stored: Promise<ApplicationState>
  readonly #starts = new SerialQueue()
  #createWindow: (prepared: PreparedWindow) => void = () => {}
  /** The windows of the start whose pages are not there yet, and the one that comes to the front after them. */
  #startupWindows: ReadonlySet<string> = new Set()
  #startupActiveId: string | null = null
  #startupWarning: string | undefined
  /** What the first page tells about the stored session. */
  #startupNotices: readonly SessionNotification[] = []
  #hasToldUnsaved = false

  constructor(services: SessionServices) {
    const { userDataPath } = services.paths
    this.#session = new RunningSession(services)
    this.#metadata = new ApplicationStateStore(userDataPath)
    this.#recovery = new RecoveryStore(userDataPath)
    this.#journal = new MoveJournal(userDataPath)
    this.#unsavedElsewhere = new UnsavedElsewhere(this.#recovery)
    this.#stored = this.#load()
    const session = this.#session
    const state = async () => (session.hasStarted ? session.service.getState() : this.#stored)
    this.#preparation = new WindowPreparation(services.preferences, state)
    this.#checkpoints = new PageCheckpoints(session)
    this.#opening = new DocumentOpening(session, this.#checkpoints, (window) => this.#initialize(window))
    this.#saving = new DocumentSaving(session)
    this.#moves = new DocumentMoves(session, this.#checkpoints, this.#journal)
    this.#closing = new SessionClosing(session, this.#checkpoints, this.#opening, this.#saving)
    registerSessionRequests({
      session,
      checkpoints: this.#checkpoints,
      opening: this.#opening,
      saving: this.#saving,
      closing: this.#closing,
      initializePage: (window) => this.#initializePage(window),
      pageInitialized: (window) => this.#pageInitialized(window),
      restoreUnsaved: () => this.#restoreUnsaved(),
    })
  }

  /** What the last session left. A damaged file makes way, so that this session can be stored. */
  async #load(): Promise<ApplicationState> {
    const result = await this.#metadata.load()
    if (result.status !== 'read-only-defaulted') return result.value
    log.error(`The stored session is ${result.reason}`)
    if (result.reason === 'invalid-data') {
      try {
        const path = await this.#metadata.setDamagedAside()
        const message = `The list of open windows was damaged. It is kept as "${path}".`
        this.#startupNotices = [{ title: 'Windows could not be restored', type: 'warning', message }]
      } catch (error) {
        log.error('The damaged file cannot be renamed', error)
      }
    }
    return result.value
  }

  /** The first call opens the windows of the start, each later one a new window. */
  start(
    paths: readonly PathRequest[],
    createWindow: (prepared: PreparedWindow) => void,
    forceNewWindow = false,
  ): Promise<void> {
    return this.#starts.run(async () => {
      if (this.#session.hasStarted) {
        createWindow(await this.#preparation.prepareNewWindow(null))
        return
      }
      this.#createWindow = createWindow
      const stored = await this.#stored
      const sources = {
        preferences: this.#session.services.preferences,
        recovery: this.#recovery,
        journal: this.#journal,
        preparation: this.#preparation,
      }
      const { windows, warning } = await prepareStart(sources, stored, paths, forceNewWindow)
      this.#startupWarning = warning
      const joined = await this.#begin(stored, windows)
      this.#startupWindows = new Set(joined.map(({ snapshot }) => snapshot.id))
      for (const window of joined) createWindow(window)
    })
  }

  /**
   * Begins a new session with the windows of the start. All of them join before the first is written, since a kill in
   * between must not leave a session with some; one that cannot join does not keep the others away.
   */
  async #begin(
    stored: ApplicationState,
    windows: readonly PreparedWindow[],
  ): Promise<readonly PreparedWindow[]> {
    const { activeWindowId } = stored.session
    const wasActive = windows.some(({ snapshot }) => snapshot.id === activeWindowId)
    this.#startupActiveId = wasActive ? activeWindowId : null
    const session = {
      id: createStateId(),
      lifecycle: 'running',
      windows: [],
      activeWindowId: this.#startupActiveId,
      lastWindow: null,
    } as const
    const stores = { metadata: this.#metadata, recovery: this.#recovery }
    const service = new CheckpointService({ ...stored, session }, stores)
    const joined: PreparedWindow[] = []
    for (const window of windows) {
      try {
        await service.attachWindow(window.snapshot, window.contents)
        joined.push(window)
      } catch (error) {
        log.error('A stored window could not be opened', error)
      }
    }
    this.#session.begin(service)
    return joined.length > 0 ? joined : [await this.#preparation.prepareNewWindow(null)]
  }

  report(error: unknown, windowId?: string): void {
    this.#session.report(error, windowId)
  }

  registerEditor(editor: SessionEditor): void {
    const window = new ManagedWindow(editor)
    const { id, page } = window.nativeWindow
    this.#session.windows.set(window.id, window)
    page.on('destroyed', () => documentWrites.clearOwner(id))
  }

  prepareNewWindow(
    root: string | null,
    files: readonly string[],
    markdown: readonly string[],
    options?: OptionsByPath,
  ): Promise<PreparedWindow> {
    return this.#preparation.prepareNewWindow(root, files, markdown, options)
  }

  /** Makes a native window part of the session. */
  async bindEditor(editor: SessionEditor, prepared: PreparedWindow): Promise<void> {
    await this.#starts.run(() => {})
    const session = this.#session
    const window = session.window(editor.sessionStateId)
    const snapshot = { ...prepared.snapshot, id: window.id }
    if (!session.service.getWindow(window.id)) await session.service.attachWindow(snapshot, prepared.contents)
    window.notices = prepared.notices

    if (prepared.restoreGeometry) restoreGeometry(session, window, snapshot.geometry)
    const roots = snapshot.workspace?.roots ?? []
    editor.projectRoots.restore(roots.map(({ location }) => ({ pathname: location.path })))
    for (const { resource } of snapshot.documents) {
      if (resource.kind === 'file' && !resource.pendingCreation)
        editor.addToOpenedFiles(resource.location.path)
    }
    for (const path of prepared.rememberPaths) session.services.menu.addRecentlyUsedDocument(path)

    followFocus(session, window, () => this.#closing.isQuitting)
    await followGeometry(session, window, prepared.restoreGeometry ? snapshot.geometry : undefined)
    const { status } = await session.service.flush(window.id)
    if (status === 'persisted') await this.#journal.end(window.id)
    else log.warn('Window initialized with unavailable recovery storage', window.id)
  }

  isRendererInitialized(windowId: string): boolean {
    return this.#session.windows.get(windowId)?.isInitialized ?? false
  }

  /** The page has died, or its window has gone without asking. */
  rendererGone(editor: SessionEditor): void {
    const window = this.#session.windows.get(editor.sessionStateId)
    if (!window) return
    this.#checkpoints.pageGone(window)
    if (!editor.nativeWindow?.isDestroyed) return
    this.#session.windows.delete(window.id)
    const settled = wait(VANISHED_DELAY_MS)
      .then(() => this.#bringBack(window.id))
      .catch((error) => this.report(error))
    this.#session.vanished = Promise.all([this.#session.vanished, settled])
  }

  /** Unsaved text of a window that vanished comes back in a new one; without any, the window counts as closed. */
  async #bringBack(windowId: string): Promise<void> {
    const { service, windows } = this.#session
    const snapshot = service.getWindow(windowId)
    if (!snapshot || windows.size === 0) return
    const isSaved = unsavedDocuments(snapshot).length === 0
    if (isSaved && (await service.closeWindows([snapshot], windowId, false))) return
    this.#createWindow({ snapshot, contents: [], restoreGeometry: true, rememberPaths: [], notices: [] })
  }

  /** Completes when the window is closed, or is to stay. */
  async closeWindow(editor: SessionEditor): Promise<void> {
    // A window that could not join the session is closed like any other.
    await editor.sessionReady.catch(() => {})
    const window = this.#session.windows.get(editor.sessionStateId)
    if (window) await this.#closing.closeWindow(window)
  }

  async openFile(
    editor: SessionEditor,
    pathname: string,
    options: OpenFileOptions,
    selected: boolean,
  ): Promise<void> {
    const window = this.#session.window(editor.sessionStateId)
    await inWords(`Unable to open "${basename(pathname)}"`, () =>
      this.#opening.openFile(window, pathname, options, selected),
    )
  }

  async newDocument(windowId: string, title: string, markdown?: string, selected?: boolean): Promise<void> {
    await this.#opening.newDocument(this.#session.window(windowId), title, markdown, selected)
  }

  cancelPreview(windowId: string, requestId: number): void {
    const window = this.#session.windows.get(windowId)
    if (window?.previewRequest === requestId) window.previewRequest = null
  }

  async changeFolder(editor: SessionEditor, pathname: string, replace: boolean): Promise<void> {
    await editor.sessionReady
    const window = this.#session.window(editor.sessionStateId)
    await inWords(`Unable to open "${basename(pathname)}"`, () =>
      this.#opening.changeFolder(window, pathname, replace),
    )
  }

  async removeRoot(editor: SessionEditor, key: string): Promise<boolean> {
    await editor.sessionReady
    return this.#opening.removeRoot(this.#session.window(editor.sessionStateId), key)
  }

  async observeFile(windowId: string, record: FileRecord): Promise<void> {
    const window = this.#session.windows.get(windowId)
    if (window) await this.#moves.observeFile(window, record)
  }

  renameDocument(windowId: string, documentId: string, destination: string): Promise<void> {
    return this.#moves.renameDocument(this.#session.window(windowId), documentId, destination)
  }

  moveDocument(windowId: string, documentId: string): Promise<void> {
    return this.#moves.moveDocument(this.#session.window(windowId), documentId)
  }

  moveSidebarItem(windowId: string, request: SidebarMove): Promise<SidebarMoveResult> {
    return this.#moves.moveSidebarItem(this.#session.window(windowId), request)
  }

  /** Runs `write`, which moves a file or folder, while the open documents at or below `source` follow it. */
  moveResource(
    windowId: string,
    source: string,
    destination: string,
    write: () => Promise<void>,
  ): Promise<void> {
    return this.#moves.moveResource(this.#session.window(windowId), source, destination, write)
  }

  /** What a page needs that has just loaded, perhaps not for the first time. */
  async #initializePage(window: ManagedWindow): Promise<WindowInitialization> {
    const { projectRoots, sessionReady } = window.editor
    await sessionReady
    if (window.isInitialized) {
      // The old page is gone, and with it what it knew of the folders.
      this.#checkpoints.pageGone(window)
      projectRoots.restore(projectRoots.roots)
    }
    const initialization = await this.#initialize(window)
    const startupWarning = this.#startupWarning
    this.#startupWarning = undefined
    const unsavedElsewhere = await this.#findUnsaved(initialization.persistenceAvailable)
    return {
      ...initialization,
      ...(startupWarning !== undefined && { startupWarning }),
      ...(unsavedElsewhere.length > 0 && { unsavedElsewhere }),
    }
  }

  async #initialize(window: ManagedWindow): Promise<WindowInitialization> {
    const { service, services } = this.#session
    const { status } = await service.flush(window.id)
    const { context, snapshot, documentContents } = await service.initializeRenderer(window.id)
    window.isInitialized = false
    window.pageToken = context.contextToken
    return {
      context,
      snapshot,
      documentContents,
      preferences: services.preferences.getAll(),
      projectRoots: window.editor.projectRoots.snapshot(),
      documentStatuses: service.getDiskStatuses(window.id),
      persistenceAvailable: status === 'persisted',
    }
  }

  /** The page shows what it was given, so its window can be shown. */
  #pageInitialized(window: ManagedWindow): void {
    window.isInitialized = true
    if (!window.nativeWindow.isVisible) window.editor.bringToFront()
    for (const notice of [...this.#startupNotices, ...window.notices]) {
      window.push('lv::show-notification', notice)
    }
    this.#startupNotices = []
    window.notices = []
    if (this.#startupWindows.size === 0) return
    this.#startupWindows = new Set([...this.#startupWindows].filter((id) => id !== window.id))
    if (this.#startupWindows.size > 0 || !this.#startupActiveId) return
    this.#session.windows.get(this.#startupActiveId)?.editor.bringToFront()
  }

  async #findUnsaved(isStored: boolean): Promise<readonly string[]> {
    if (this.#hasToldUnsaved) return []
    this.#hasToldUnsaved = true
    const { windows } = this.#session.service.getState().session
    return this.#unsavedElsewhere.search(new Set(windows.map(({ id }) => id)), isStored)
  }

  async #restoreUnsaved(): Promise<void> {
    const { snapshot: blank } = await this.#preparation.prepareNewWindow(null)
    for (const { snapshot, records } of await this.#unsavedElsewhere.take(blank)) {
      const plan = { kind: 'restore', snapshot, restoreGeometry: false } as const
      const window = await this.#preparation.preparePlan(plan, {}, records)
      if (window) this.#createWindow(window)
    }
  }
}

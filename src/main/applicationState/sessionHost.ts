import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { SerialQueue } from '@quirelle/primitives'
import type {
  OpenFileOptions,
  SessionNotification,
  WindowInitialization,
} from '#common/applicationState/protocol'
import type { ApplicationState } from '#common/applicationState/records'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import type { FileRecord } from '#common/filesystem/watchRecords'
import { mainEvents } from '../events'
import { patientDisk } from '../filesystem'
import { rememberOwnFolder } from '../filesystem/ownData'
import { t } from '../i18n'
import { log } from '../utils/logger'
import { CheckpointService } from './checkpoints/checkpointService'
import { SessionClosing } from './closing/sessionClosing'
import { DocumentMoves } from './documents/moving'
import { DocumentOpening } from './documents/opening'
import { DocumentSaving } from './documents/saving'
import { documentWrites } from './documents/writeCoordinator'
import { HostContext } from './hostContext'
import { createStateId } from './records/identity'
import type { DirtyRecoveryRecord } from './records/recoveryRecord'
import { unsavedDocuments } from './records/sessionTransitions'
import type { SessionEditor, SessionServices } from './services'
import { withFailureTitle } from './sessionFailure'
import { registerSessionRequests } from './sessionRequests'
import type { OptionsByPath, PathRequest } from './startup/pathRequest'
import { prepareStart } from './startup/prepareStart'
import { UnsavedElsewhere } from './startup/unsavedElsewhere'
import { type PreparedWindow, WindowPreparation } from './startup/windowPreparation'
import { MoveJournal } from './storage/moveJournal'
import { ApplicationStateStore, RecoveryStore } from './storage/stores'
import { ManagedWindow } from './windows/managedWindow'
import { PageCheckpoints } from './windows/pageCheckpoints'
import { followFocus, followGeometry, restoreGeometry } from './windows/windowFollowing'

/** How long a vanished window waits for the others: when all of them vanish, the next start brings them back. */
const VANISHED_DELAY_MS = 1000

/**
 * Owns the documents of the editor windows: opens them as they were stored, keeps what is stored up to date, and lets a
 * window go when nothing in it can be lost. Its messages to the pages are in `#common/channels/session`.
 */
export class SessionHost {
  readonly #shared: HostContext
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
  /** The notices about the stored session that the first page shows. */
  #startupNotices: readonly SessionNotification[] = []
  #hasOfferedUnsaved = false

  constructor(services: SessionServices) {
    const { userDataPath } = services.paths
    rememberOwnFolder(userDataPath)
    patientDisk()
      .clearLeftovers()
      .catch((error) => log.warn('Leftovers remain', error))
    this.#shared = new HostContext(services)
    this.#metadata = new ApplicationStateStore(userDataPath)
    this.#recovery = new RecoveryStore(userDataPath)
    this.#journal = new MoveJournal(userDataPath)
    this.#unsavedElsewhere = new UnsavedElsewhere(this.#recovery)
    this.#stored = this.#load()
    const host = this.#shared
    const state = async () => (host.hasStarted ? host.service.getState() : this.#stored)
    this.#preparation = new WindowPreparation(services.preferences, state, this.#recovery)
    this.#checkpoints = new PageCheckpoints(host)
    this.#opening = new DocumentOpening(host, this.#checkpoints, (window) => this.#initialize(window))
    this.#saving = new DocumentSaving(host)
    this.#moves = new DocumentMoves(host, this.#checkpoints, this.#journal)
    this.#closing = new SessionClosing(host, this.#checkpoints, this.#opening, this.#saving)
    registerSessionRequests({
      host,
      checkpoints: this.#checkpoints,
      opening: this.#opening,
      saving: this.#saving,
      closing: this.#closing,
      initializePage: (window) => this.#initializePage(window),
      pageInitialized: (window) => this.#pageInitialized(window),
      restoreUnsaved: () => this.#restoreUnsaved(),
    })
  }

  /** What the last session left. A damaged file is moved aside, so that this session can be stored. */
  async #load(): Promise<ApplicationState> {
    const result = await this.#metadata.load()
    if (result.status !== 'read-only-defaulted') return result.value
    log.error(`The stored session is ${result.reason}`)
    if (result.reason === 'invalid-data') {
      try {
        const path = await this.#metadata.setDamagedAside()
        const message = t('session.damagedState', { path })
        this.notify({ title: t('session.notRestored'), type: 'warning', message })
      } catch (error) {
        log.error('The damaged file cannot be renamed', error)
      }
    }
    return result.value
  }

  /**
   * The first call opens the windows of the start, each later one a new window. Until `mayCreateWindows` has settled, it only
   * reads.
   */
  start(
    paths: readonly PathRequest[],
    createWindow: (prepared: PreparedWindow) => void,
    forceNewWindow = false,
    mayCreateWindows = async () => {},
  ): Promise<void> {
    return this.#starts.run(async () => {
      if (this.#shared.hasStarted) {
        createWindow(await this.#preparation.prepareNewWindow(null))
        return
      }
      this.#createWindow = createWindow
      const stored = await this.#stored
      const sources = {
        preferences: this.#shared.services.preferences,
        recovery: this.#recovery,
        journal: this.#journal,
        preparation: this.#preparation,
      }
      const { windows, warning, notices } = await prepareStart(sources, stored, paths, forceNewWindow)
      for (const notice of notices) this.notify(notice)
      this.#startupWarning = warning
      await mayCreateWindows()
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
    // A page that has told its user that nothing can be stored takes that back with its next checkpoint.
    const service = new CheckpointService({ ...stored, session }, stores, () =>
      this.#checkpoints.requestAll(),
    )
    const joined: PreparedWindow[] = []
    for (const window of windows) {
      try {
        await service.attachWindow(window.snapshot, window.contents)
        joined.push(window)
      } catch (error) {
        log.error('A stored window could not be opened', error)
      }
    }
    this.#shared.begin(service)
    return joined.length > 0 ? joined : [await this.#preparation.prepareNewWindow(null)]
  }

  /** Shows a notice that concerns no window in particular; during the start, in the first one that is ready. */
  notify(notice: SessionNotification): void {
    const ready = [...this.#shared.windows.values()].filter(({ hasPage }) => hasPage)
    const window = ready.find(({ editor }) => editor.nativeWindow?.isFocused) ?? ready[0]
    if (!window) this.#startupNotices = [...this.#startupNotices, notice]
    window?.push('lv::show-notification', notice)
    window?.editor.bringToFront()
  }

  /** Shows a notice in its window, as soon as the page can. */
  notifyWindow(windowId: string, notice: SessionNotification): void {
    const window = this.#shared.windows.get(windowId)
    if (window?.isInitialized) window.push('lv::show-notification', notice)
    else if (window) window.notices = [...window.notices, notice]
  }

  report(error: unknown, windowId?: string): void {
    this.#shared.report(error, windowId)
  }

  registerEditor(editor: SessionEditor): void {
    const window = new ManagedWindow(editor)
    const { id, page } = window.nativeWindow
    this.#shared.windows.set(window.id, window)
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
    await this.#starts.settled()
    const host = this.#shared
    const window = host.window(editor.sessionStateId)
    const snapshot = { ...prepared.snapshot, id: window.id }
    if (!host.service.getWindow(window.id)) await host.service.attachWindow(snapshot, prepared.contents)
    window.notices = [...prepared.notices, ...window.notices]
    window.silentDocuments = prepared.silentDocuments ?? []
    window.lateFiles = prepared.lateFiles ?? []

    if (prepared.restoreGeometry) restoreGeometry(host, window, snapshot.geometry)
    const folders = snapshot.workspace?.roots.map(({ location }) => location) ?? []
    editor.projectRoots.restore(
      folders.map(({ path, canonicalPath: key, needsDisk }) => ({ pathname: path, key, needsDisk })),
    )
    for (const { resource, returnsReadOnly } of snapshot.documents) {
      if (resource.kind !== 'file' || resource.pendingCreation) continue
      // What becomes of a file that its disk has still to give says nothing about the empty tab in its place.
      editor.addToOpenedFiles(resource.location, returnsReadOnly === undefined)
    }
    for (const path of prepared.rememberPaths) host.services.menu.addRecentlyUsedDocument(path)

    followFocus(host, window, () => this.#closing.isQuitting)
    await followGeometry(host, window, prepared.restoreGeometry ? snapshot.geometry : undefined)
    const { status } = await host.service.flush(window.id)
    if (status === 'persisted') await this.#journal.end(window.id)
    else log.warn('Window initialized with unavailable recovery storage', window.id)
  }

  isRendererInitialized(windowId: string): boolean {
    return this.#shared.windows.get(windowId)?.isInitialized ?? false
  }

  /** The page has died, or its window has gone without asking. */
  rendererGone(editor: SessionEditor): void {
    const window = this.#shared.windows.get(editor.sessionStateId)
    if (!window) return
    this.#checkpoints.pageGone(window)
    if (!editor.nativeWindow?.isDestroyed) return
    this.#shared.windows.delete(window.id)
    const settled = wait(VANISHED_DELAY_MS)
      .then(() => this.#bringBack(window.id))
      .catch((error) => this.report(error))
    this.#shared.vanished = Promise.all([this.#shared.vanished, settled])
  }

  /** Unsaved text of a window that vanished comes back in a new one; without any, the window counts as closed. */
  async #bringBack(windowId: string): Promise<void> {
    const { service, windows } = this.#shared
    const snapshot = service.getWindow(windowId)
    if (!snapshot || windows.size === 0) return
    const isSaved = unsavedDocuments(snapshot).length === 0
    if (isSaved && (await service.closeWindows([snapshot], windowId, false))) return
    this.#createWindow({ snapshot, contents: [], restoreGeometry: true, rememberPaths: [], notices: [] })
  }

  /** Completes when the window is closed, or is to stay. */
  async closeWindow(editor: SessionEditor, { withoutPage = false } = {}): Promise<void> {
    // A window that could not join the session is closed like any other.
    await editor.sessionReady.catch(() => {})
    const window = this.#shared.windows.get(editor.sessionStateId)
    if (!window) return
    if (withoutPage) this.#checkpoints.giveUp(window)
    else window.isPageGivenUp = false
    await this.#closing.closeWindow(window)
  }

  /** The process has to end, and nobody can be asked: stores what the pages have now, and lets saves finish. */
  async storeEverything(): Promise<void> {
    const store = async (window: ManagedWindow) => {
      const { documents } = await this.#checkpoints.request(window)
      await this.#shared.service.settlePendingSaves(documents.map(({ id }) => id))
    }
    await Promise.allSettled([...this.#shared.windows.values()].map(store))
  }

  /** The pages are about to be ended. One that hangs, or was ended at the same moment, has left its drafts. */
  async storeDrafts(): Promise<void> {
    for (const window of this.#shared.windows.values()) this.#checkpoints.pageGone(window)
    await this.settled()
  }

  /** Resolves when what has changed so far is stored, or has failed to be. */
  async settled(): Promise<void> {
    if (this.#shared.hasStarted) await this.#shared.service.settled()
  }

  async openFile(
    editor: SessionEditor,
    pathname: string,
    options: OpenFileOptions,
    selected: boolean,
  ): Promise<void> {
    const window = this.#shared.window(editor.sessionStateId)
    await withFailureTitle(t('session.openFailed', { name: basename(pathname) }), () =>
      this.#opening.openFile(window, pathname, options, selected),
    )
  }

  /** The same for a file whose disk did not respond when it was asked for. */
  async openLate(editor: SessionEditor, pathname: string, options: OpenFileOptions): Promise<void> {
    await editor.sessionReady
    await this.#opening.openLate(this.#shared.window(editor.sessionStateId), pathname, options)
  }

  async newDocument(windowId: string, title: string, markdown?: string, selected?: boolean): Promise<void> {
    await this.#opening.newDocument(this.#shared.window(windowId), title, markdown, selected)
  }

  reloadEmpty(windowId: string): Promise<void> {
    return this.#opening.reloadEmpty(this.#shared.window(windowId))
  }

  cancelPreview(windowId: string, requestId: number): void {
    const window = this.#shared.windows.get(windowId)
    if (window?.previewRequest === requestId) window.previewRequest = null
  }

  async changeFolder(editor: SessionEditor, pathname: string, replace: boolean): Promise<void> {
    await editor.sessionReady
    const window = this.#shared.window(editor.sessionStateId)
    await withFailureTitle(t('session.openFailed', { name: basename(pathname) }), () =>
      this.#opening.changeFolder(window, pathname, replace),
    )
  }

  async removeRoot(editor: SessionEditor, key: string): Promise<boolean> {
    await editor.sessionReady
    return this.#opening.removeRoot(this.#shared.window(editor.sessionStateId), key)
  }

  async observeFile(windowId: string, record: FileRecord): Promise<void> {
    const window = this.#shared.windows.get(windowId)
    if (window) await this.#moves.observeFile(window, record)
  }

  renameDocument(windowId: string, documentId: string, destination: string): Promise<void> {
    return this.#moves.renameDocument(this.#shared.window(windowId), documentId, destination)
  }

  moveDocument(windowId: string, documentId: string): Promise<void> {
    return this.#moves.moveDocument(this.#shared.window(windowId), documentId)
  }

  moveSidebarItem(windowId: string, request: SidebarMove): Promise<SidebarMoveResult> {
    return this.#moves.moveSidebarItem(this.#shared.window(windowId), request)
  }

  /** Runs `write`, which moves a file or folder, while the open documents at or below `source` follow it. */
  moveResource(
    windowId: string,
    source: string,
    destination: string,
    write: () => Promise<void>,
  ): Promise<void> {
    return this.#moves.moveResource(this.#shared.window(windowId), source, destination, write)
  }

  /** What a page needs that has just loaded, perhaps not for the first time. */
  async #initializePage(window: ManagedWindow): Promise<WindowInitialization> {
    const { projectRoots, sessionReady } = window.editor
    await sessionReady
    if (window.pageToken !== null) {
      // The old page is gone, and with it what it knew of the folders.
      this.#checkpoints.pageGone(window)
      projectRoots.restore(projectRoots.roots)
    }
    const found = await this.#initialize(window)
    const isSilent = (id: string) => window.silentDocuments.some(({ document }) => document.id === id)
    const initialization = {
      ...found,
      // Nothing is known yet of what stands on a disk that does not respond, but for what the text began with.
      documentStatuses: found.documentStatuses.map((status) =>
        isSilent(status.documentId) ? { ...status, diskMissing: false, diskConflict: false } : status,
      ),
    }
    window.changedFiles = changedFiles(initialization)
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
    const { service, services } = this.#shared
    const stored = await service.flush(window.id)
    const { context, snapshot, documentContents } = await service.initializeRenderer(window.id)
    window.isInitialized = false
    window.pageToken = context.contextToken
    const front = window.frontDocumentId && {
      activeDocumentId: window.frontDocumentId,
      // The other tabs can be closed there without being shown.
      layout: { ...snapshot.layout, tabBar: { visible: true } },
    }
    window.frontDocumentId = null
    return {
      context,
      snapshot: { ...snapshot, ...front },
      documentContents,
      preferences: services.preferences.getAll(),
      projectRoots: window.editor.projectRoots.snapshot(),
      documentStatuses: service.getDiskStatuses(window.id),
      persistenceAvailable: stored.status === 'persisted',
      ...(stored.status === 'failed' && { obstacle: stored.obstacle }),
    }
  }

  /** The page shows what it was given, so its window can be shown. */
  #pageInitialized(window: ManagedWindow): void {
    window.isInitialized = true
    window.isPageGivenUp = false
    if (!window.nativeWindow.isVisible) this.#show(window)
    for (const notice of [...this.#startupNotices, ...window.notices]) {
      window.push('lv::show-notification', notice)
    }
    this.#startupNotices = []
    window.notices = []
    for (const path of window.changedFiles) mainEvents.emit('watcher-report-file', window.nativeWindow, path)
    window.changedFiles = []
    // Those that have not been read yet are waited for.
    const silent = new Set(window.silentDocuments.map(({ document }) => document.id))
    for (const document of this.#shared.snapshot(window.id).documents)
      if (!silent.has(document.id)) this.#shared.reportChangeSinceRead(window, document)
    for (const document of window.silentDocuments) {
      this.#opening.awaitDisk(window, document).catch((error) => this.report(error, window.id))
    }
    window.silentDocuments = []
    for (const { path, options } of window.lateFiles) {
      this.#opening.openLate(window, path, options).catch((error) => this.report(error, window.id))
    }
    window.lateFiles = []
    if (this.#startupWindows.size === 0) return
    this.#startupWindows = new Set([...this.#startupWindows].filter((id) => id !== window.id))
    if (this.#startupWindows.size > 0 || !this.#startupActiveId) return
    this.#shared.windows.get(this.#startupActiveId)?.editor.bringToFront()
  }

  /** At a start, what somebody types stays in the window that was in use last, whichever others come after it. */
  #show(window: ManagedWindow): void {
    const isBehind = this.#startupWindows.has(window.id) && this.#startupActiveId !== window.id
    if (isBehind && this.#startupActiveId) window.nativeWindow.showBehind()
    else window.editor.bringToFront()
  }

  async #findUnsaved(isStored: boolean): Promise<readonly string[]> {
    if (this.#hasOfferedUnsaved) return []
    this.#hasOfferedUnsaved = true
    const { windows } = this.#shared.service.getState().session
    return this.#unsavedElsewhere.search(new Set(windows.map(({ id }) => id)), isStored)
  }

  async #restoreUnsaved(): Promise<void> {
    const { snapshot: blank } = await this.#preparation.prepareNewWindow(null)
    const reopen = (record: DirtyRecoveryRecord) => this.#opening.recoverOpenFile(record)
    for (const { snapshot, records } of await this.#unsavedElsewhere.take(blank, reopen)) {
      const plan = { kind: 'restore', snapshot, restoreGeometry: false } as const
      const window = await this.#preparation.preparePlan(plan, {}, records)
      if (window) this.#createWindow(window)
    }
  }
}

function changedFiles({ snapshot, documentStatuses }: WindowInitialization): readonly string[] {
  const changed = documentStatuses.filter(({ diskMissing, diskConflict }) => diskMissing || diskConflict)
  const ids = changed.map(({ documentId }) => documentId)
  return snapshot.documents.flatMap(({ id, resource }) =>
    resource.kind === 'file' && ids.includes(id) ? [resource.location.path] : [],
  )
}

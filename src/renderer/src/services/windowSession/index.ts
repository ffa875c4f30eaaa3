/*
 * Connects one window to the main process for as long as its session lasts. At the start it
 * subscribes to messages, offers the session actions to the stores, asks for the window's content
 * and fills the stores with it; only then does it watch for changes. From there edits and view
 * changes schedule checkpoints, while messages and answers flow back through SessionDocuments into
 * the tabs. The context token held by Checkpoints ties requests to the current context, and it is
 * replaced when the window's folders change.
 */
import { shownName } from '@quirelle/primitives'
import { nextTick, watch } from 'vue'
import type { PrepareCloseRequest, SaveKind, WindowInitialization } from '#common/applicationState/protocol'
import type { WorkspaceDescriptor } from '#common/applicationState/records'
import { subscribe } from '../../bus'
import { t } from '../../i18n'
import { log } from '../../log'
import { request, send } from '../../messages'
import { type NoticeOptions, notification } from '../../notification'
import { useMainStore } from '../../store'
import { useEditorStore } from '../../store/editor'
import { loadSourceView } from '../../store/editor/sourceView'
import { useLayoutStore } from '../../store/layout'
import { usePreferencesStore } from '../../store/preferences'
import { useProjectStore } from '../../store/project'
import { requestWindowCheckpoint, type SaveResult, setSessionActions } from '../../store/sessionActions'
import { whenIdle } from '../../util/idle'
import { documentViewChanged, onDocumentViewChange } from '../documentView/documentViewState'
import { Checkpoints } from './checkpoints'
import { SessionDocuments } from './documents'
import { DocumentViews } from './views'

/** Resolves when the window shows its documents, with the function that ends the session. */
export async function startWindowSession(): Promise<() => void> {
  const session = new WindowSession()
  await session.start()
  return () => session.dispose()
}

/**
 * The page's half of the session protocol. The main process decides what a document is, where it lives and whether it is
 * saved; the page owns its text, the layout and the view.
 */
class WindowSession {
  readonly #editor = useEditorStore()
  readonly #project = useProjectStore()
  readonly #views = new DocumentViews()
  /**
   * The callbacks use #documents and #workspace, which are initialised further down, so they may
   * run only after construction is complete.
   */
  readonly #checkpoints: Checkpoints = new Checkpoints({
    captureView: () => this.#views.capture(),
    captureProjectView: () => this.#project.CAPTURE_PROJECT_VIEW(this.#workspace),
    received: ({ documents, metadataRevision }, isUnchanged) => {
      // A stored checkpoint ends the failure. Clearing the field matters as much as withdrawing
      // the notice, because #report stays silent while it is set.
      if (this.#failure) notification.withdraw(this.#failure)
      this.#failure = null
      for (const document of documents) {
        const tab = this.#documents.update(document, metadataRevision)
        // Content of the kind 'recovery' is text that differs from the file. If a tab says saved
        // and the answer says 'recovery', setSaved only lowers the flag; the other way round it
        // also clears the disk marks and notices. An outdated revision gives no tab, so it cannot
        // touch the flag.
        const isSaved = document.content.kind !== 'recovery'
        // The question takes the text as it is now, which a key press must not wait for without need.
        if (tab && tab.isSaved !== isSaved && isUnchanged(tab)) this.#documents.setSaved(tab, isSaved)
      }
    },
    failed: (error, obstacle) => this.#report(error, obstacle),
  })
  /**
   * Must stay below #views and #checkpoints: fields are initialised in order, and both are passed
   * in here.
   */
  readonly #documents = new SessionDocuments(this.#checkpoints, this.#views)
  /**
   * Kept for captureProjectView, so it has to be set again whenever the context changes.
   */
  #workspace: WorkspaceDescriptor | null = null
  /** What tells the user that nothing is stored at the moment. */
  #failure: NoticeOptions | null = null
  /**
   * What dispose has to undo: subscriptions, watchers and the pending idle callback.
   */
  readonly #stops: (() => void)[] = []

  async start(): Promise<void> {
    // Messages that arrive before the window has its documents are handled after them.
    let isReady = (): void => {}
    // Handlers chained to this promise run in the order in which their messages came, so a
    // document opened and then ended during the start is treated in that order too.
    const ready = new Promise<void>((resolve) => {
      isReady = resolve
    })
    // Subscribed before the content is requested, so that nothing sent while the request is under
    // way is missed.
    this.#stops.push(
      subscribe(
        'lv::state::document-opened',
        (payload) => void ready.then(() => this.#documents.open(payload)),
      ),
      subscribe('lv::state::documents-ended', (ids) => void ready.then(() => this.#documents.end(ids))),
      subscribe('lv::state::show-asked', (id) => this.#documents.showAsked(id)),
      subscribe('lv::state::document-saved', (result) => this.#documents.saved(result)),
      subscribe('lv::state::document-relocated', (document, revision) => {
        this.#documents.update(document, revision)
      }),
      subscribe('lv::state::context-changed', (initialization) => this.#changeContext(initialization)),
      subscribe('lv::state::prepare-close', (question) => this.#prepareClose(question)),
      subscribe(
        'lv::state::disk-silent',
        (id, reason) => void ready.then(() => this.#documents.diskSilent(id, reason)),
      ),
      subscribe('lv::tab-save-failure', (id, reason) => this.#documents.saveFailed(id, reason)),
    )
    setSessionActions({
      checkpoint: (transactionId) => this.#checkpoints.run(transactionId),
      scheduleCheckpoint: () => this.#checkpoints.schedule(),
      findHeld: (documentId, text) => this.#checkpoints.findHeld(documentId, text),
      captureView: () => void this.#views.capture().catch((error) => this.#report(error)),
      save: (id, kind) => this.#save(id, kind),
      saveAll: (closeTabs) => this.#saveAll(closeTabs),
      create: (markdown, selected) => this.#create(markdown, selected),
      close: (ids) => this.#close(ids),
    })
    const initialization = await request('lv::state::get-window-initialization')
    await this.#initialize(initialization)
    // Released only after #initialize, which replaces the whole tab list: a tab opened earlier
    // would be lost. A document that is both in the snapshot and in a waiting message is found by
    // its id and not added twice.
    isReady()
    this.#showStartNotices(initialization)
  }

  dispose(): void {
    this.#checkpoints.cancel()
    // Emptying the list while reading it means that a second call stops nothing twice.
    for (const stop of this.#stops.splice(0)) stop()
    setSessionActions(null)
    onDocumentViewChange(null)
  }

  /** Fills the window. It is shown when everything stands where it was left. */
  async #initialize(initialization: WindowInitialization): Promise<void> {
    const { snapshot, documentContents, documentStatuses } = initialization
    const preferences = usePreferencesStore()
    const layout = useLayoutStore()
    preferences.SET_USER_PREFERENCE(initialization.preferences)
    layout.INITIALIZE_WINDOW_LAYOUT(snapshot.layout, () => this.#checkpoints.schedule())
    if (preferences.sourceCode) await loadSourceView()
    this.#workspace = snapshot.workspace
    // The roots go in before the view that is restored on them.
    this.#project.APPLY_ROOTS(initialization.projectRoots)
    this.#project.RESTORE_PROJECT_VIEW(snapshot.workspace, snapshot.projectView)

    const bodies = new Map(documentContents.map((body) => [body.documentId, body]))
    const statuses = new Map(documentStatuses.map((status) => [status.documentId, status]))
    // A document without a body gets no tab, since there would be no text to show. Status is
    // optional: without one, both disk marks are false.
    this.#editor.tabs = snapshot.documents.flatMap((document) => {
      const body = bodies.get(document.id)
      if (!body) return []
      const status = statuses.get(document.id)
      const { diskMissing = false, diskConflict = false, originSha256 } = status ?? {}
      // The time counts only for a conflict. With changedAtMs 5000 and diskConflict false, the tab
      // gets undefined.
      const keptSinceMs = diskConflict ? status?.changedAtMs : undefined
      const tab = this.#documents.createTab(document, body.markdown, body.contentRevision)
      return Object.assign(tab, { diskMissing, diskConflict, originSha256, keptSinceMs })
    })
    const { tabs } = this.#editor
    // Falls back to the first tab when the active document is unknown or had no body. With no tabs
    // at all, no current file is set.
    const active = tabs.find(({ id }) => id === snapshot.activeDocumentId) ?? tabs[0]
    if (active) this.#editor.UPDATE_CURRENT_FILE(active)
    useMainStore().SET_INITIALIZED()
    // While the token is null, #create and #close do nothing and #save reports a failure.
    this.#checkpoints.contextToken = initialization.context.contextToken
    // Vue has to render the chosen tab before its stored view can be put back.
    await nextTick()
    await this.#views.restore()
    // Comes after the filling, so that the assignments above do not set off the watchers.
    // #followChanges schedules one checkpoint itself.
    this.#followChanges()
    send('lv::window-initialized')
    // The text is painted before the side bar is filled.
    this.#stops.push(whenIdle(() => send('lv::project-renderer-ready')))
    layout.DISPATCH_LAYOUT_MENU_ITEMS()
    const { sourceCode, focus, typewriter } = preferences
    preferences.DISPATCH_EDITOR_VIEW_STATE({ sourceCode, focus, typewriter })
  }

  /** From now on the session stores whatever changes. */
  #followChanges(): void {
    const store = () => this.#checkpoints.schedule()
    // A document restored in the background still waits for its stored view; it gets it here once
    // it is shown and ready. For other documents restore returns at once.
    onDocumentViewChange(() => {
      this.#views.restore().catch((error) => this.#report(error))
      store()
    })
    // The first getter builds a new array on each run, so replacing a tab's text, or adding or
    // removing a tab, counts as a change. The last watcher calls showDeferred only when
    // renameCache becomes null, and after rendering, so that the tree has already left the rename.
    this.#stops.push(
      watch(() => this.#editor.tabs.map((tab) => [tab.text, tab.readOnly, tab.tocCollapsedKeys]), store),
      watch(() => this.#editor.currentFile?.id, documentViewChanged, { flush: 'post' }),
      watch(
        () => this.#editor.currentFile?.id,
        () => {
          this.#project.restoringSession = false
        },
      ),
      watch(
        () => this.#project.renameCache,
        (renamed) => renamed ?? this.#documents.showDeferred(),
        { flush: 'post' },
      ),
    )
    store()
  }

  /** The window's folders have changed. Everything else stays as the page has it. */
  #changeContext({ context, snapshot, preferences, projectRoots }: WindowInitialization): void {
    this.#checkpoints.contextToken = context.contextToken
    this.#workspace = snapshot.workspace
    usePreferencesStore().SET_USER_PREFERENCE(preferences)
    // Put back after APPLY_ROOTS, so that a change of folders alone leaves the mark as it was.
    const { restoringSession } = this.#project
    this.#project.APPLY_ROOTS(projectRoots)
    this.#project.restoringSession = restoringSession
    send('lv::window-initialized')
    send('lv::project-renderer-ready')
    this.#checkpoints.schedule()
  }

  #showStartNotices({
    persistenceAvailable,
    obstacle,
    startupWarning,
    unsavedElsewhere = [],
  }: WindowInitialization): void {
    if (startupWarning !== undefined) {
      // Used both as the title and as the prefix to cut: with the title "X", the warning "X: /a"
      // leaves "/a". A warning without the prefix is shown whole.
      const title = t('sideBar.tree.unavailableFolder')
      // The warning begins with the same words.
      const message = startupWarning.replace(`${title}: `, '')
      void notification.notify({ title, type: 'warning', message })
    }
    if (!persistenceAvailable) this.#report(new Error('Recovery storage unavailable'), obstacle)
    if (unsavedElsewhere.length === 0) return
    const restore = () => {
      request('lv::state::restore-unsaved').catch((error) => this.#report(error))
    }
    void notification.notify({
      title: t('session.unsavedElsewhere'),
      message: unsavedElsewhere.map(shownName).join('\n'),
      type: 'info',
      time: 0,
      actions: [{ label: t('session.openUnsaved'), onClick: restore }],
    })
  }

  #prepareClose({ contextToken, transactionId }: PrepareCloseRequest): void {
    // A question that belongs to a replaced context is dropped without an answer from here.
    if (contextToken !== this.#checkpoints.contextToken) return
    requestWindowCheckpoint(transactionId).catch((error) => this.#report(error))
  }

  /** Saves what was typed up to now. When only the session cannot be stored, the file is written all the same. */
  async #save(id: string, kind: SaveKind = 'save'): Promise<SaveResult> {
    // The save request carries no text, only the id, so what was typed must reach the main process
    // first.
    const checkpoint = await this.#checkpoints.run()
    // Read after the wait, because the context may have changed during the checkpoint.
    const { contextToken } = this.#checkpoints
    const isTakenIn = checkpoint.status === 'persisted' || checkpoint.reason === 'storage-unavailable'
    if (contextToken === null || !isTakenIn) {
      this.#documents.saveFailed(id, t('sideBar.tree.sessionSaveFailed'))
      return { status: 'failed' }
    }
    const result = await request('lv::state::save-document', contextToken, id, kind)
    // A successful save passes through saved(), which updates the tab and withdraws an earlier
    // failure notice. Any other result goes to the caller as it is.
    return result.status === 'saved' ? this.#documents.saved(result) : result
  }

  async #saveAll(closeTabs: boolean): Promise<void> {
    // Closing sends the ids without saving here.
    if (closeTabs) return this.#close(this.#editor.tabs.map(({ id }) => id))
    // Runs over a copy, as the list may change during the waits. The flags are read when each
    // tab's turn comes, and a save that returns a failed result does not stop the rest.
    for (const { id, isSaved, readOnly } of [...this.#editor.tabs]) {
      if (!isSaved && !readOnly) await this.#save(id)
    }
  }

  async #create(markdown: string, selected: boolean): Promise<void> {
    const { contextToken } = this.#checkpoints
    if (contextToken === null) return
    const untitled = { contextToken, title: '', markdown, selected }
    const { status } = await request('lv::state::register-untitled', untitled)
    // Makes no tab itself; a refusal reaches the caller as an error.
    if (status !== 'registered') throw new Error('New document was not registered')
  }

  /** The documents that may go are ended by the main process. */
  async #close(ids: readonly string[]): Promise<void> {
    // Tabs stay in place after this request and go only when 'documents-ended' arrives, so a
    // refused close loses nothing.
    const { contextToken } = this.#checkpoints
    if (contextToken !== null && ids.length > 0)
      await request('lv::state::close-documents', contextToken, ids)
  }

  /** Warns once that nothing can be stored, and again only after a write has succeeded. */
  #report(error: unknown, obstacle?: string): void {
    // Logged each time, even when the notice is already up.
    log.error('Recovery operation did not complete', error)
    if (this.#failure) return
    // The object itself is kept, since withdraw is later given the same one. Without an obstacle
    // the message is just the advice to keep the window open, with no leading space.
    this.#failure = {
      title: t('sideBar.tree.sessionSaveFailed'),
      message: [obstacle, t('session.keepWindowOpen')].filter(Boolean).join(' '),
      type: 'error',
      time: 0,
    }
    void notification.notify(this.#failure)
  }
}

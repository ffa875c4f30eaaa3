import { isDeepStrictEqual } from 'node:util'
import { shownName } from '@quirelle/primitives'
import type { Refusable } from 'shell'
import type { CloseDocumentsResult } from '#common/applicationState/protocol'
import type { DocumentSnapshot, WindowSnapshot } from '#common/applicationState/records'
import { t } from '../../i18n'
import { confirm } from '../../utils/confirm'
import { log } from '../../utils/logger'
import { askAboutDeadPage } from '../../windows/deadPage'
import { StorageError } from '../checkpoints/stateCommits'
import type { DocumentOpening } from '../documents/opening'
import { type DocumentSaving, pathOf } from '../documents/saving'
import type { HostContext } from '../hostContext'
import { withFailureTitle } from '../sessionFailure'
import type { ManagedWindow } from '../windows/managedWindow'
import { type PageCheckpoints, SilentPageError } from '../windows/pageCheckpoints'
import { type CloseChoice, CloseCoordinator, type CommitOutcome } from './closeCoordinator'

/** Closes tabs and windows, and quits. Unsaved text goes only when the user gave up exactly that text. */
export class SessionClosing {
  readonly #coordinator: CloseCoordinator
  readonly #closingTabs = new Map<ManagedWindow, Promise<CloseDocumentsResult>>()
  #isQuitAllowed = false
  #quitting: Promise<void> | null = null

  constructor(
    private readonly host: HostContext,
    private readonly checkpoints: PageCheckpoints,
    private readonly opening: DocumentOpening,
    private readonly saving: DocumentSaving,
  ) {
    this.#coordinator = new CloseCoordinator({
      getSession: () => host.service.getState().session,
      checkpoint: (windowId) => this.#capture(host.window(windowId)),
      choose: (window) => this.#choose(window.id, window.documents),
      save: (window) => this.#saveAll(host.window(window.id), window.documents),
      commit: (windows, windowId) => this.#commit(windows, windowId),
      destroy: (windowId) => this.destroy(host.window(windowId)),
      endsUnasked: (work) => this.#endsUnasked(work),
    })
    host.services.desktop.on('beforeQuit', (request) => this.#beforeQuit(request))
  }

  get isQuitting(): boolean {
    return this.#quitting !== null
  }

  async closeWindow(window: ManagedWindow): Promise<void> {
    const { desktop } = this.host.services
    // With its last window the application ends, unless the user cancels.
    const letLaunchesGoOn = this.host.windows.size === 1 ? desktop.holdLaunches() : () => {}
    try {
      await this.#closeWindow(window)
    } finally {
      letLaunchesGoOn()
    }
  }

  async #closeWindow(window: ManagedWindow): Promise<void> {
    const { host } = this
    // A window that never joined the session has nothing to lose.
    if (host.hasStarted && host.service.getWindow(window.id)) await this.#coordinator.closeWindow(window.id)
    else this.destroy(window)
    if (host.windows.size > 0 || process.platform === 'darwin') return
    // When its last window closes the desktop asks to quit too; that request was refused while this window was closing.
    await this.#quitting
    host.services.desktop.quit()
  }

  destroy(window: ManagedWindow): void {
    const { editor } = window
    this.host.windows.delete(window.id)
    if (editor.id !== null) this.host.services.menu.removeWindowMenu(editor.id)
    editor.destroy()
  }

  /** Closes tabs, in each window one request at a time. */
  async closeDocuments(window: ManagedWindow, ids: readonly string[]): Promise<CloseDocumentsResult> {
    if (this.#closingTabs.has(window)) return { status: 'canceled' }
    const closing = withFailureTitle(t('session.closeFailed'), () =>
      this.#closeDocuments(window, new Set(ids)),
    )
    this.#closingTabs.set(window, closing)
    try {
      return await closing
    } catch (error) {
      this.host.report(error, window.id)
      return { status: 'failed' }
    } finally {
      this.#closingTabs.delete(window)
    }
  }

  async #closeDocuments(window: ManagedWindow, ids: ReadonlySet<string>): Promise<CloseDocumentsResult> {
    const asked = ({ documents }: WindowSnapshot) => documents.filter(({ id }) => ids.has(id))
    const settled = await this.#settle(window)
    if (!settled) return { status: 'canceled' }
    const before = asked(settled)
    if (before.length !== ids.size) return { status: 'failed' }
    const isUnsaved = before.some(({ content }) => content.kind === 'recovery')
    const choice = isUnsaved ? await this.#choose(window.id, before) : 'discard'
    if (choice === 'cancel') return { status: 'canceled' }
    if (choice === 'save') {
      const result = await this.#saveAll(window, before)
      if (result !== 'saved') return { status: result }
    }

    const agreed = choice === 'discard' ? before : []
    const isAgreed = (document: DocumentSnapshot) =>
      document.content.kind !== 'recovery' ||
      agreed.some(({ id, content }) => id === document.id && isDeepStrictEqual(content, document.content))
    const select = (latest: WindowSnapshot) => {
      const after = asked(latest)
      return after.length === ids.size && after.every(isAgreed) ? after : null
    }
    const ended = await this.opening.endDocuments(window, select, { discard: choice === 'discard' })
    return { status: ended ? 'closed' : 'canceled' }
  }

  async #saveAll(window: ManagedWindow, documents: readonly DocumentSnapshot[]) {
    for (const { id, content } of documents) {
      if (content.kind !== 'recovery') continue
      const { status } = await this.saving.saveDocument(window, id, 'save', true)
      if (status !== 'saved') return status
    }
    return 'saved'
  }

  /** Asks what becomes of the unsaved ones among the documents. */
  async #choose(windowId: string, documents: readonly DocumentSnapshot[]): Promise<CloseChoice> {
    const unsaved = documents.filter(({ content }) => content.kind === 'recovery')
    const names = unsaved.map((document) => shownName(pathOf(document) || document.title))
    const isLocked = unsaved.some(({ readOnly }) => readOnly)
    const window = this.host.window(windowId)
    // A quit asks in every window, also in one that nobody sees.
    window.editor.bringToFront()
    window.asked = Promise.allSettled([this.#closingTabs.get(window), this.#coordinator.running])
    window.isAsking = true
    const ask = () =>
      this.host.services.desktop.dialogs.showMessage(window.dialogParent, {
        type: 'warning',
        message: t('dialog.saveChanges'),
        detail: [...names, '', t('dialog.changesWillBeLost')].join('\n'),
        buttons: [
          t(isLocked ? 'readingMode.closeSave' : 'dialog.save'),
          t('dialog.dontSave'),
          t('dialog.cancel'),
        ],
        defaultButton: 0,
        cancelButton: 2,
      })
    const [first, second] = unsaved
    const { button } = await (first && !second ? window.askAbout(first.id, ask) : ask())
    window.isAsking = false
    return (['save', 'discard'] as const)[button] ?? 'cancel'
  }

  /**
   * The window as its page has it. A page that no longer responds is closed as it was last known, if the user says so.
   */
  async #capture(window: ManagedWindow): Promise<WindowSnapshot | null> {
    try {
      return await this.#settle(window)
    } catch (error) {
      if (!(error instanceof SilentPageError)) throw error
      log.warn(error.message, window.id)
      const { desktop } = this.host.services
      const answer = await askAboutDeadPage(desktop, window.nativeWindow, error.silence)
      if (error.silence.aborted) return this.#capture(window)
      if (answer === 'reloadEmpty') await this.opening.reloadEmpty(window)
      if (answer === 'reload') window.editor.reload()
      if (answer !== 'close') return null
      this.checkpoints.giveUp(window)
      return this.#settle(window)
    }
  }

  /**
   * The latest state of the window once its saves have ended: nobody is asked about a text that is being written. Null when
   * a save, or whatever else, is asking the user something there: that comes first.
   */
  async #settle(window: ManagedWindow): Promise<WindowSnapshot | null> {
    const { service } = this.host
    const saved = this.checkpoints.request(window).then(async ({ documents }) => {
      const ids = documents.map(({ id }) => id)
      // Others may begin meanwhile.
      while (ids.some((id) => service.hasPendingSave(id))) await service.settlePendingSaves(ids)
    })
    return (await this.#endsUnasked(saved, window)) ? this.host.snapshot(window.id) : null
  }

  /** False as soon as a question is open, in that window or in any: the close that meets it shows it, and ends. */
  async #endsUnasked(work: Promise<unknown>, window?: ManagedWindow): Promise<boolean> {
    const { dialogs } = this.host.services.desktop
    let stop = () => {}
    const asked = new Promise<boolean>((resolve) => {
      const look = () => dialogs.bringToFront(window?.nativeWindow) && resolve(false)
      stop = dialogs.onOpened(look)
      look()
    })
    return Promise.race([asked, work.then(() => true)]).finally(stop)
  }

  /** When only the storage fails, the user decides whether to close anyway. */
  async #commit(windows: readonly WindowSnapshot[], windowId?: string): Promise<CommitOutcome> {
    const close = async (mustBeWritten: boolean) => {
      const isCommitted = await this.host.service.closeWindows(windows, windowId, mustBeWritten)
      return isCommitted ? 'committed' : 'outdated'
    }
    try {
      return await close(windows.length > 0)
    } catch (error) {
      if (!(error instanceof StorageError)) throw error
      log.error('Session was not stored', error)
      return (await this.#mayForget(windows)) ? close(false) : 'canceled'
    }
  }

  #mayForget([first]: readonly WindowSnapshot[]): Promise<boolean> {
    const parent = first ? this.host.window(first.id).dialogParent : null
    return confirm(this.host.services.desktop.dialogs, parent, {
      type: 'warning',
      message: t('sideBar.tree.sessionSaveFailed'),
      detail: t('session.closeWithoutState'),
      action: t('dialog.close'),
    })
  }

  /** Defers a quit until the session is closed, and then requests it again. */
  #beforeQuit(request: Refusable): void {
    const { host } = this
    if (this.#isQuitAllowed || !host.hasStarted) return
    request.refuse()
    // All windows are gone without having been closed: the next start brings them back, with the drafts of their pages.
    if (host.windows.size === 0 && host.service.getState().session.windows.length > 0) {
      this.#isQuitAllowed = true
      void host.service.settled().then(() => host.services.desktop.quit())
      return
    }
    if (this.#quitting) {
      host.services.desktop.dialogs.bringToFront()
      return
    }
    const letLaunchesGoOn = host.services.desktop.holdLaunches()
    this.#quitting = this.#quit()
      .catch((error) => host.report(error))
      .finally(() => {
        this.#quitting = null
        if (!this.#isQuitAllowed) letLaunchesGoOn()
      })
    host.services.desktop.focusedWindow?.page.holdKeys(this.#endsUnasked(this.#quitting))
  }

  async #quit(): Promise<void> {
    const { host } = this
    await host.vanished
    if (host.services.desktop.dialogs.bringToFront()) return
    await this.#coordinator.quit()
    if (host.service.getState().session.lifecycle !== 'closed') return
    this.#isQuitAllowed = true
    // A window that was only just opening came too late to join the session.
    for (const window of host.windows.values()) this.destroy(window)
    host.services.desktop.quit()
  }
}

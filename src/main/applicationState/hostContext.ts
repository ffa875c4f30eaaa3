import type { Page } from 'shell'
import type { DocumentSnapshot, FileLocation, WindowSnapshot } from '#common/applicationState/records'
import { mainEvents } from '../events'
import { patientDisk } from '../filesystem'
import { failureInWords } from '../filesystem/failureWords'
import { t } from '../i18n'
import { log } from '../utils/logger'
import type { CheckpointService } from './checkpoints/checkpointService'
import type { SessionServices } from './services'
import { SessionFailure } from './sessionFailure'
import type { ManagedWindow } from './windows/managedWindow'

interface OpenFile {
  readonly windowId: string
  readonly documentId: string
  readonly location: FileLocation
}

/** What the parts of the session host share: the services, the session once it has started, and its windows. */
export class HostContext {
  readonly windows = new Map<string, ManagedWindow>()
  /** Settles when every window that has vanished is either back or closed. */
  vanished: Promise<unknown> = Promise.resolve()
  #service: CheckpointService | null = null
  /** Where documents are being opened, saved or moved to, by document id. */
  readonly #claims = new Map<string, string>()

  constructor(readonly services: SessionServices) {}

  get hasStarted(): boolean {
    return this.#service !== null
  }

  get service(): CheckpointService {
    if (!this.#service) throw new Error('Session is not initialized')
    return this.#service
  }

  begin(service: CheckpointService): void {
    this.#service = service
  }

  /** The window whose page sent something. */
  windowOf(sender: Page): ManagedWindow {
    const window = [...this.windows.values()].find(({ editor }) => editor.nativeWindow?.page === sender)
    if (!window) throw new Error('Unrecognized editor window')
    return window
  }

  window(id: string): ManagedWindow {
    const window = this.windows.get(id)
    if (!window) throw new Error('Window unavailable')
    return window
  }

  snapshot(id: string): WindowSnapshot {
    const window = this.service.getWindow(id)
    if (!window) throw new Error('Unknown window')
    return window
  }

  /**
   * Takes a path for a document that is about to live there. Throws when another document does, or will: two tabs of one
   * file would overwrite each other.
   */
  claimPath(documentId: string, locationKey: string): void {
    const isOpen = this.openFiles().some(
      (file) => file.documentId !== documentId && file.location.key === locationKey,
    )
    const isClaimed = [...this.#claims].some(([id, key]) => id !== documentId && key === locationKey)
    if (isOpen || isClaimed) throw new Error(t('sideBar.move.destinationOpen'))
    this.#claims.set(documentId, locationKey)
  }

  releasePath(documentId: string): void {
    this.#claims.delete(documentId)
  }

  /** Takes a path for a document that is being opened, once no other is being saved there. */
  async awaitPath(documentId: string, locationKey: string): Promise<void> {
    const arriving = () =>
      [...this.#claims].flatMap(([id, key]) =>
        key === locationKey && this.service.hasPendingSave(id) ? id : [],
      )
    for (let ids = arriving(); ids.length > 0; ids = arriving()) await this.service.settlePendingSaves(ids)
    this.#claims.set(documentId, locationKey)
  }

  /** The open documents of all windows that are files. */
  openFiles(): readonly OpenFile[] {
    return this.service
      .getState()
      .session.windows.flatMap(({ id, documents }) =>
        documents.flatMap(({ id: documentId, resource }) =>
          resource.kind === 'file' ? [{ windowId: id, documentId, location: resource.location }] : [],
        ),
      )
  }

  /** A document's file is watched some time after it was read. Tells the page what has happened to it in between. */
  reportChangeSinceRead(window: ManagedWindow, { resource, content }: DocumentSnapshot): void {
    if (resource.kind !== 'file' || content.kind !== 'disk') return
    const { path } = resource.location
    const { mtimeMs, sizeBytes } = content.baseline
    const report = () => mainEvents.emit('watcher-report-file', window.nativeWindow, path)
    patientDisk()
      .readStatus(path)
      .then((now) => (now.mtimeMs !== mtimeMs || now.size !== sizeBytes) && report(), report)
  }

  /** Logs a failure and shows it in the window, or in the first one. */
  report(error: unknown, windowId?: string): void {
    log.error('Session recovery operation failed', error)
    const window = windowId === undefined ? [...this.windows.values()][0] : this.windows.get(windowId)
    if (!window?.editor.nativeWindow || window.editor.nativeWindow.isDestroyed) return
    const title = error instanceof SessionFailure ? error.title : t('error.unexpectedMainProcess')
    window.push('lv::show-notification', { title, type: 'error', message: failureInWords(error) })
  }
}

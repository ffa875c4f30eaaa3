import type { DocumentSaveResult, SavedDocument, SaveKind } from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import { failureInWords } from '../../filesystem/failureWords'
import { Silence } from '../../filesystem/silence'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import type { SaveCapture } from '../checkpoints/documentRegistry'
import type { HostContext } from '../hostContext'
import type { ManagedWindow } from '../windows/managedWindow'
import { DocumentFileWriter } from './fileWriter'
import { documentWrites } from './writeCoordinator'

/** Saves documents. What is typed meanwhile stays unsaved. */
export class DocumentSaving {
  readonly #files: DocumentFileWriter
  /** Saves that were asked for while an earlier one waits for its disk, by document id. */
  readonly #postponed = new Map<string, SaveKind>()

  constructor(private readonly host: HostContext) {
    this.#files = new DocumentFileWriter(host)
  }

  /**
   * `isClosing` when the user was asked, also about documents in reading mode. While the disk does not respond the save
   * counts as failed. It goes on by itself, and so does the next one, with the text of that moment.
   */
  async saveDocument(
    window: ManagedWindow,
    documentId: string,
    kind: SaveKind = 'save',
    isClosing = false,
  ): Promise<DocumentSaveResult> {
    await documentWrites.moved(window.nativeWindow.id, documentId)
    // "Don't Save" leaves the file as it is, unless the user saves it after that answer. Another close may ask meanwhile.
    let ended: unknown
    while (!isClosing && (window.isAsking || kind === 'auto-save') && ended !== window.asked) {
      ended = window.asked
      await ended
    }
    const document = this.#find(window, documentId)
    if (!document || (document.readOnly && !isClosing)) return { status: 'failed' }
    const reportSilence = async (): Promise<DocumentSaveResult> => {
      await this.#showFailure(window, document, t('fileFailure.diskSilent'))
      return { status: 'failed' }
    }
    if (kind !== 'save-as' && this.host.service.isSilent(documentId)) {
      this.#postponed.set(documentId, kind)
      return reportSilence()
    }
    const silence = new Silence()
    return Promise.race([
      this.#saveInTurn(window, document, kind, silence),
      silence.begun.then(reportSilence),
    ])
  }

  async #saveInTurn(
    window: ManagedWindow,
    document: DocumentSnapshot,
    kind: SaveKind,
    silence: Silence,
  ): Promise<DocumentSaveResult> {
    const { id } = document
    const owner = window.nativeWindow.id
    if (document.readOnly) await documentWrites.setReadOnly(owner, id, false)
    try {
      return await this.#save(window, document, kind, silence)
    } catch (error) {
      log.error('Document was not saved', error)
      if (this.#find(window, id)) await this.#showFailure(window, document, failureInWords(error))
      return { status: 'failed' }
    } finally {
      this.host.releasePath(id)
      if (document.readOnly && this.#find(window, id)?.readOnly) {
        await documentWrites.setReadOnly(owner, id, true)
      }
      if (silence.hasBegun) this.#saveAgain(window, id)
    }
  }

  /** The disk responds again: what was to be saved meanwhile is saved now, with whatever else was typed. */
  #saveAgain(window: ManagedWindow, documentId: string): void {
    const kind = this.#postponed.get(documentId)
    this.#postponed.delete(documentId)
    const isUnsaved = this.#find(window, documentId)?.content.kind === 'recovery'
    if (kind && isUnsaved) void this.saveDocument(window, documentId, kind)
  }

  async #save(
    window: ManagedWindow,
    document: DocumentSnapshot,
    kind: SaveKind,
    silence: Silence,
  ): Promise<DocumentSaveResult> {
    const { service, services } = this.host
    let savedMarkdown = ''
    let savedFormat = document.saveFormat
    let previousPath = ''
    const write = (capture: SaveCapture) => {
      savedMarkdown = capture.markdown
      savedFormat = capture.snapshot.saveFormat
      previousPath = pathOf(capture.snapshot)
      return this.#files.write(window, capture, kind, silence)
    }
    const result = await service.saveDocument(window.id, document.id, write, silence)
    if (result.status === 'cancelled') return { status: 'canceled' }
    // That only the session could not be stored is told by the page, whose checkpoints fail as well.
    if (result.status === 'failed' && result.reason !== 'storage-unavailable') return { status: 'failed' }

    const saved = service.getDocument(document.id)
    if (saved.resource.kind !== 'file') return { status: 'failed' }
    const { location } = saved.resource
    const { path } = location
    if (previousPath && previousPath !== path) window.editor.changeOpenedFilePath(location, previousPath)
    else window.editor.addToOpenedFiles(location)
    services.menu.addRecentlyUsedDocument(path)
    const reply: SavedDocument = {
      status: 'saved',
      document: saved,
      savedMarkdown,
      savedFormat,
      metadataRevision: service.getState().revision,
    }
    window.push('lv::state::document-saved', reply)
    return reply
  }

  async #showFailure(window: ManagedWindow, { id, title }: DocumentSnapshot, reason: string): Promise<void> {
    if (window.hasPage) return window.push('lv::tab-save-failure', id, reason)
    const message = t('session.saveFailed', { name: title })
    await this.host.services.desktop.dialogs.showMessage(null, { type: 'error', message, detail: reason })
  }

  #find(window: ManagedWindow, documentId: string): DocumentSnapshot | undefined {
    return this.host.service.getWindow(window.id)?.documents.find(({ id }) => id === documentId)
  }
}

export function pathOf({ resource }: DocumentSnapshot): string {
  return resource.kind === 'file' ? resource.location.path : ''
}

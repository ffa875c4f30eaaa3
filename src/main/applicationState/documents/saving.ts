import type { DocumentSaveResult, SavedDocument, SaveKind } from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import type { HostContext } from '../hostContext'
import { storageFailure } from '../sessionFailure'
import type { ManagedWindow } from '../windows/managedWindow'
import { DocumentFileWriter } from './fileWriter'
import { documentWrites } from './writeCoordinator'

/** Saves documents. What is typed meanwhile stays unsaved. */
export class DocumentSaving {
  readonly #files: DocumentFileWriter

  constructor(private readonly host: HostContext) {
    this.#files = new DocumentFileWriter(host)
  }

  /** `allowReadOnly` is for closing, where the user was asked about documents in reading mode too. */
  async saveDocument(
    window: ManagedWindow,
    documentId: string,
    kind: SaveKind = 'save',
    allowReadOnly = false,
  ): Promise<DocumentSaveResult> {
    const document = this.#find(window, documentId)
    if (!document || (document.readOnly && !allowReadOnly)) return { status: 'failed' }
    const owner = window.nativeWindow.id
    if (document.readOnly) await documentWrites.setReadOnly(owner, documentId, false)
    await documentWrites.moved(owner, documentId)
    try {
      return await this.#save(window, document, kind)
    } catch (error) {
      log.error('Document was not saved', error)
      await this.#showFailure(window, document, failureInWords(error))
      return { status: 'failed' }
    } finally {
      this.host.releasePath(documentId)
      if (document.readOnly && this.#find(window, documentId)?.readOnly) {
        await documentWrites.setReadOnly(owner, documentId, true)
      }
    }
  }

  async #save(
    window: ManagedWindow,
    document: DocumentSnapshot,
    kind: SaveKind,
  ): Promise<DocumentSaveResult> {
    const { service, services } = this.host
    let savedMarkdown = ''
    let savedFormat = document.saveFormat
    let previousPath = ''
    const result = await service.saveDocument(window.id, document.id, async (capture) => {
      savedMarkdown = capture.markdown
      savedFormat = capture.snapshot.saveFormat
      previousPath = pathOf(capture.snapshot)
      return this.#files.write(window, capture, kind)
    })
    if (result.status === 'cancelled') return { status: 'canceled' }
    if (result.status === 'failed') {
      if (result.reason !== 'storage-unavailable') return { status: 'failed' }
      this.host.report(storageFailure(), window.id)
    }

    const saved = service.getDocument(document.id)
    const path = pathOf(saved)
    if (previousPath && previousPath !== path) window.editor.changeOpenedFilePath(path, previousPath)
    else window.editor.addToOpenedFiles(path)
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

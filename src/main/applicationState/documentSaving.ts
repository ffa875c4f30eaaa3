/*
 * Saves one document of a window and tells the editor, the menu and the page about it.
 * `saveDocument` settles whether the document may be written and turns errors thrown during the
 * save into a `failed` answer. `#save` hands the session service a callback that writes the file,
 * then builds the answer from the document as it is afterwards.
 */
import type { DocumentSaveResult, SavedDocument } from '../../common/applicationState/protocol'
import type { DocumentSnapshot } from '../../common/applicationState/records'
import { errorMessage } from '../filesystem/errors'
import { log } from '../utils/logger'
import { DocumentFileWriting } from './documentFileWriting'
import { documentWrites } from './documentWrites'
import type { ManagedWindow } from './managedWindow'
import type { RunningSession } from './runningSession'
import { storageFailure } from './sessionFailure'

/** Saves documents. What is typed meanwhile stays unsaved. */
export class DocumentSaving {
  readonly #files: DocumentFileWriting

  constructor(private readonly session: RunningSession) {
    this.#files = new DocumentFileWriting(session)
  }

  /** `allowReadOnly` is for closing, where the user was asked about documents in reading mode too. */
  async saveDocument(
    window: ManagedWindow,
    documentId: string,
    saveAs = false,
    allowReadOnly = false,
  ): Promise<DocumentSaveResult> {
    const document = this.#find(window, documentId)
    if (!document || (document.readOnly && !allowReadOnly)) return { status: 'failed' }
    const owner = window.nativeWindow.id
    // Lifts the write block for this save. `document` is the earlier snapshot and still says
    // read-only, which is how `finally` knows to restore it.
    if (document.readOnly) await documentWrites.setReadOnly(owner, documentId, false)
    await documentWrites.moved(owner, documentId)
    try {
      return await this.#save(window, document, saveAs)
    } catch (error) {
      log.error('Document was not saved', error)
      window.push('lv::tab-save-failure', documentId, errorMessage(error))
      return { status: 'failed' }
    } finally {
      this.session.releasePath(documentId)
      // Looks the document up again, since it may have been closed or switched to editing during
      // the save.
      if (document.readOnly && this.#find(window, documentId)?.readOnly) {
        await documentWrites.setReadOnly(owner, documentId, true)
      }
    }
  }

  async #save(
    window: ManagedWindow,
    document: DocumentSnapshot,
    saveAs: boolean,
  ): Promise<DocumentSaveResult> {
    const { service, services } = this.session
    let savedMarkdown = ''
    let savedFormat = document.saveFormat
    let previousPath = ''
    // The callback notes what was captured for writing, because the document can change before the
    // save returns. The page gets this text and format, not the latest ones.
    const result = await service.saveDocument(window.id, document.id, async (capture) => {
      savedMarkdown = capture.markdown
      savedFormat = capture.snapshot.saveFormat
      previousPath = pathOf(capture.snapshot)
      return this.#files.write(window, capture, saveAs)
    })
    if (result.status === 'cancelled') return { status: 'canceled' }
    if (result.status === 'failed') {
      if (result.reason !== 'storage-unavailable') return { status: 'failed' }
      // The failure to store the session is reported, but the save still counts and goes on to the
      // `saved` answer.
      this.session.report(storageFailure(), window.id)
    }

    const saved = service.getDocument(document.id)
    const path = pathOf(saved)
    // Saving `/a.md` as `/b.md` replaces the old entry. An untitled document had the path '', so
    // its new file is added, as is one saved in place.
    if (previousPath && previousPath !== path) window.editor.changeOpenedFilePath(path, previousPath)
    else window.editor.addToOpenedFiles(path)
    services.menu.addRecentlyUsedDocument(path)
    const answer: SavedDocument = {
      status: 'saved',
      document: saved,
      savedMarkdown,
      savedFormat,
      metadataRevision: service.getState().revision,
    }
    window.push('lv::state::document-saved', answer)
    return answer
  }

  #find(window: ManagedWindow, documentId: string): DocumentSnapshot | undefined {
    return this.session.service.getWindow(window.id)?.documents.find(({ id }) => id === documentId)
  }
}

export function pathOf({ resource }: DocumentSnapshot): string {
  return resource.kind === 'file' ? resource.location.path : ''
}

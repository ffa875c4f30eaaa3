import { isDeepStrictEqual } from 'node:util'
import type { OpenFileOptions, WindowInitialization } from '#common/applicationState/protocol'
import type { DocumentSnapshot, WindowSnapshot } from '#common/applicationState/records'
import { mainEvents } from '../../events'
import { disk, patientDisk } from '../../filesystem'
import { requireOrdinary } from '../../filesystem/refusal'
import { t } from '../../i18n'
import { confirm } from '../../utils/confirm'
import { COMMIT_ATTEMPTS } from '../checkpoints/closeGuard'
import type { RegisterOptions } from '../checkpoints/openDocument'
import type { HostContext } from '../hostContext'
import { createStateId, createWorkspaceDescriptor, locationOf } from '../records/identity'
import type { DirtyRecoveryRecord } from '../records/recoveryRecord'
import { storageFailure } from '../sessionFailure'
import { restoreDocument, type SilentDocument } from '../startup/documentRestoration'
import type { Reopening } from '../startup/unsavedElsewhere'
import type { ManagedWindow } from '../windows/managedWindow'
import { isTakenIn, type PageCheckpoints } from '../windows/pageCheckpoints'
import { changeWindow } from '../windows/windowFollowing'
import { blankDocument, isData, lossyNotice, readDocument } from './reading'

/** Brings documents and folders into a window. What the page has is fetched first, so that nothing typed is missed. */
export class DocumentOpening {
  constructor(
    private readonly host: HostContext,
    private readonly checkpoints: PageCheckpoints,
    private readonly initialize: (window: ManagedWindow) => Promise<WindowInitialization>,
  ) {}

  async openFile(window: ManagedWindow, pathname: string, options: OpenFileOptions, selected: boolean) {
    const { requestId } = options
    if (requestId !== undefined) window.previewRequest = requestId
    // Of several quick clicks in the side bar only the last one opens a file.
    const isObsolete = () =>
      options.preview === true && requestId !== undefined && window.previewRequest !== requestId

    await window.operations.run(async () => {
      await window.editor.sessionReady
      if (isObsolete() || (await this.#showOpen(window, pathname, options))) return
      const { preferences } = this.host.services
      const status = await disk.readStatus(pathname).catch(() => null)
      if (status) requireOrdinary(status)
      const { document, markdown, isLossy } = await readDocument(preferences, pathname, options)
      if (isObsolete() || (isData(markdown) && !(await this.#askToShowData(window, document)))) return
      // Another document may have been saved there while the file was read, or may be now.
      await this.host.awaitPath(document.id, (await disk.locate(pathname)).key)
      try {
        if (isObsolete() || (await this.#showOpen(window, pathname, options))) return

        const isPreview = options.preview === true && preferences.getItem('openFilesInPreviewMode')
        const isReplaced = ({ id, content, resource }: DocumentSnapshot, activeId: string | null) =>
          (isPreview && id === window.previewId && content.kind === 'disk') ||
          (selected && id === activeId && resource.kind === 'untitled' && content.kind === 'empty')
        const retired = await this.endDocuments(
          window,
          ({ documents, activeDocumentId }) =>
            isObsolete() ? null : documents.filter((document) => isReplaced(document, activeDocumentId)),
          { discard: false, notifyPage: false },
        )
        if (!retired && isObsolete()) return
        if (!retired) throw new Error('Preview replacement was not committed')
        await this.#add(window, document, markdown)
        if (isPreview) window.previewId = document.id
        const { resource } = document
        if (resource.kind === 'file' && !resource.pendingCreation) {
          window.editor.addToOpenedFiles(resource.location)
        }
        this.host.services.menu.addRecentlyUsedDocument(pathname)
        window.push('lv::state::document-opened', {
          document,
          markdown,
          contentRevision: 0,
          selected,
          options,
          replacedDocumentIds: retired.map(({ id }) => id),
        })
        this.host.reportChangeSinceRead(window, document)
        if (isLossy) window.push('lv::show-notification', lossyNotice(document))
      } finally {
        this.host.releasePath(document.id)
      }
    })
  }

  /** Opens a file when its disk responds again. Whoever writes in another one by then goes on there. */
  async openLate(window: ManagedWindow, pathname: string, options: OpenFileOptions): Promise<void> {
    // The system may remember that the file is there; only its content tells that the disk responds.
    await patientDisk()
      .readBytes(pathname)
      .catch(() => {})
    if (!this.host.windows.has(window.id)) return
    const { documents, activeDocumentId } = this.host.snapshot(window.id)
    const isIdle = documents.some(({ id, content }) => id === activeDocumentId && content.kind === 'empty')
    await this.openFile(window, pathname, options, isIdle)
  }

  #askToShowData(window: ManagedWindow, { title }: DocumentSnapshot): Promise<boolean> {
    return confirm(this.host.services.desktop.dialogs, window.dialogParent, {
      type: 'question',
      message: t('dialog.holdsData', { name: title }),
      action: t('dialog.openAnyway'),
    })
  }

  /** Shows the tab that has the file already. False when there is none. */
  async #showOpen(window: ManagedWindow, pathname: string, options: OpenFileOptions): Promise<boolean> {
    const open = await findFile(this.host.snapshot(window.id).documents, pathname)
    if (open !== undefined) window.push('lv::switch-tab-by-file_path', open, options)
    return open !== undefined
  }

  newDocument(
    window: ManagedWindow,
    title: string,
    markdown = '',
    selected = true,
  ): Promise<DocumentSnapshot> {
    return window.operations.run(async () => {
      const { documents } = this.host.snapshot(window.id)
      const numbers = documents.map((document) => Number(/^Untitled-(\d+)$/.exec(document.title)?.[1] ?? 0))
      window.lastUntitledNumber = Math.max(window.lastUntitledNumber, ...numbers) + 1
      const name = title || `Untitled-${window.lastUntitledNumber}`
      const document = blankDocument(this.host.services.preferences, name, markdown)
      await this.#add(window, document, markdown)
      const contentRevision = markdown ? 1 : 0
      window.push('lv::state::document-opened', { document, markdown, contentRevision, selected })
      return document
    })
  }

  /** Loads a window's page anew with an empty tab in front, so that none of its documents is drawn. */
  async reloadEmpty(window: ManagedWindow): Promise<void> {
    window.frontDocumentId = (await this.newDocument(window, '')).id
    window.editor.reload()
  }

  /**
   * Says in its tab why a stored document has to wait for its disk, and waits for that. Then the tab gets its text, or goes
   * when there is none; one with unsaved text learns what its file has become.
   */
  async awaitDisk(window: ManagedWindow, silent: SilentDocument): Promise<void> {
    const { id, resource, view, content } = silent.document
    if (resource.kind !== 'file') return
    const isOpen = () =>
      this.host.service.getWindow(window.id)?.documents.some((document) => document.id === id) ?? false
    window.push('lv::state::disk-silent', id, silent.reason)
    const read = await silent.file.readWhenBack(isOpen)
    if (!isOpen()) return
    window.push('lv::state::disk-silent', id, null)
    if (content.kind === 'recovery') {
      if (read) await this.host.service.observeDisk(window.id, id, read.document, read.markdown)
      if (!read || this.#hasChangedOnDisk(window, id))
        mainEvents.emit('watcher-report-file', window.nativeWindow, resource.location.path)
      return
    }
    await window.operations.run(async () => {
      // First the new one: a kill in between leaves one tab too many, and none too few.
      if (read)
        await this.#openBefore(window, id, { ...read.document, id: createStateId(), view }, read.markdown)
      const isUnused = (other: DocumentSnapshot) => other.id === id && other.content.kind !== 'recovery'
      const select = ({ documents }: WindowSnapshot) => documents.filter(isUnused)
      // Whoever types meanwhile must not be left with an empty tab.
      while (!(await this.endDocuments(window, select, { discard: false })));
      const notice = read ? undefined : silent.file.failureNotice
      if (notice) window.push('lv::show-notification', notice)
      if (!read) return
      // It was not watched yet, though it stays listed when somebody has written in its tab.
      window.editor.removeFromOpenedFiles(resource.location.path)
      window.editor.addToOpenedFiles(resource.location)
      this.host.reportChangeSinceRead(window, read.document)
    })
  }

  async #openBefore(
    window: ManagedWindow,
    nextDocumentId: string,
    document: DocumentSnapshot,
    markdown: string,
  ): Promise<void> {
    const selected = this.host.snapshot(window.id).activeDocumentId === nextDocumentId
    await this.#add(window, document, markdown)
    const payload = { document, markdown, contentRevision: 0, selected, nextDocumentId }
    window.push('lv::state::document-opened', payload)
  }

  /** Puts an unsaved text from before in the place of the tab that has its file, unless that has unsaved text itself. */
  async recoverOpenFile(record: DirtyRecoveryRecord): Promise<Reopening> {
    const { resource } = record.document
    if (resource.kind !== 'file') return 'not-open'
    const open = this.host.openFiles().find(({ location }) => location.key === resource.location.key)
    if (!open) return 'not-open'
    const window = this.host.window(open.windowId)
    return window.operations.run(async () => {
      // Its old record stays until the new one is written, and two records cannot share an id.
      const renewed = { ...record.document, id: createStateId() }
      const records = [{ ...record, documentId: renewed.id }]
      const { restored, notice } = await restoreDocument(this.host.services.preferences, renewed, records)
      if (!restored) return 'occupied'
      const retired = await this.endDocuments(
        window,
        ({ documents }) => {
          const tab = documents.filter(({ id }) => id === open.documentId)
          return tab.some(({ content }) => content.kind === 'recovery') ? null : tab
        },
        { discard: false, notifyPage: false },
      )
      if (!retired) return 'occupied'
      const { markdown } = restored.content
      const isStored = await this.#add(window, renewed, markdown, restored.content)
      window.editor.addToOpenedFiles(resource.location)
      const hasChanged = this.#hasChangedOnDisk(window, renewed.id)
      window.push('lv::state::document-opened', {
        ...(hasChanged && { keptSinceMs: record.changedAtMs ?? record.updatedAtMs }),
        document: this.host.service.getDocument(renewed.id),
        markdown,
        contentRevision: record.contentRevision,
        selected: true,
        replacedDocumentIds: retired.map(({ id }) => id),
      })
      if (notice) window.push('lv::show-notification', notice)
      if (hasChanged) mainEvents.emit('watcher-report-file', window.nativeWindow, resource.location.path)
      window.editor.bringToFront()
      return isStored ? 'stored' : 'shown'
    })
  }

  /** Whether the file is not what the document's text started from. */
  #hasChangedOnDisk(window: ManagedWindow, id: string): boolean {
    const statuses = this.host.service.getDiskStatuses(window.id)
    return statuses.some(
      ({ documentId, diskMissing, diskConflict }) => documentId === id && (diskMissing || diskConflict),
    )
  }

  /** The document opens also when it cannot be stored: then the user is told, and the result is false. */
  async #add(
    window: ManagedWindow,
    document: DocumentSnapshot,
    markdown: string,
    options?: RegisterOptions,
  ): Promise<boolean> {
    const result = await this.host.service.addDocument(window.id, document, markdown, options)
    if (result.status === 'failed') this.host.report(storageFailure(), window.id)
    return result.status === 'persisted'
  }

  /**
   * Closes the documents that `select` finds in the window as it is now, and lets go of their files. Null when it finds
   * that they must stay, or when they keep changing. Storage that fails does not keep them open.
   */
  async endDocuments(
    window: ManagedWindow,
    select: (latest: WindowSnapshot) => readonly DocumentSnapshot[] | null,
    { discard, notifyPage = true }: { readonly discard: boolean; readonly notifyPage?: boolean },
  ): Promise<readonly DocumentSnapshot[] | null> {
    for (let attempt = 1; attempt <= COMMIT_ATTEMPTS; attempt += 1) {
      const documents = select(await this.checkpoints.request(window))
      if (!documents || documents.length === 0) return documents
      if (!isTakenIn(await this.host.service.endDocuments(window.id, documents, discard))) continue
      for (const { resource } of documents) {
        if (resource.kind === 'file') window.editor.removeFromOpenedFiles(resource.location.path)
      }
      const ids = documents.map(({ id }) => id)
      if (notifyPage) window.push('lv::state::documents-ended', ids)
      return documents
    }
    return null
  }

  async changeFolder(window: ManagedWindow, pathname: string, replace: boolean): Promise<void> {
    await window.operations.run(async () => {
      await this.checkpoints.request(window)
      await window.editor.projectRoots.add(pathname, replace)
      await this.#synchronizeRoots(window)
    })
  }

  removeRoot(window: ManagedWindow, key: string): Promise<boolean> {
    return window.operations.run(async () => {
      const { projectRoots } = window.editor
      if (!projectRoots.roots.some((root) => root.key === key)) return false
      await this.checkpoints.request(window)
      projectRoots.remove(key)
      await this.#synchronizeRoots(window)
      return true
    })
  }

  /** Stores the window's folders and gives its page a context in which they hold. */
  async #synchronizeRoots(window: ManagedWindow): Promise<void> {
    const { roots: folders } = window.editor.projectRoots
    const workspace = createWorkspaceDescriptor(
      folders.map(({ pathname, key, needsDisk }) => ({ ...locationOf(pathname, key), needsDisk })),
    )
    const { workspace: previous, projectView } = this.host.snapshot(window.id)
    if (isDeepStrictEqual(workspace, previous)) return
    const rootIds = workspace?.roots.map(({ id }) => id) ?? []
    const roots = projectView.roots.filter(({ rootId }) => rootIds.includes(rootId))
    // Between the two steps the page's context is invalid, so nobody may ask it for a checkpoint.
    await window.checkpoints.run(async () => {
      const change = async () => {
        await changeWindow(this.host, window.id, { workspace, projectView: { roots } })
        window.push('lv::state::context-changed', await this.initialize(window))
      }
      const changed = change()
      window.contextChange = changed.catch(() => {})
      await changed
    })
  }
}

async function findFile(
  documents: readonly DocumentSnapshot[],
  pathname: string,
): Promise<string | undefined> {
  const locations = documents.flatMap(({ resource }) => (resource.kind === 'file' ? [resource.location] : []))
  if (locations.some(({ path }) => path === pathname)) return pathname
  const { key } = await disk.locate(pathname)
  return locations.find((location) => location.key === key)?.path
}

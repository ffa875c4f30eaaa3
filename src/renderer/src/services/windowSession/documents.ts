import { nextTick } from 'vue'
import type { DocumentOpenedPayload, SavedDocument } from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import { emitter } from '../../bus'
import { t } from '../../i18n'
import { type NoticeOptions, notification } from '../../notification'
import { createDocumentState, getOptionsFromState, type IFileState, useEditorStore } from '../../store/editor'
import { withoutPlaceholders } from '../../store/editor/imagePlaceholders'
import { usePreferencesStore } from '../../store/preferences'
import { useProjectStore } from '../../store/project'
import type { SaveResult } from '../../store/sessionActions'
import { type Checkpoints, formatKey } from './checkpoints'
import type { DocumentViews } from './views'

const ENDED_BY_SAVE = ['file_changed', 'save_failed']

/** Makes tabs of the session's documents, and takes over what the main process says of them. */
export class SessionDocuments {
  readonly #editor = useEditorStore()
  readonly #preferences = usePreferencesStore()
  readonly #project = useProjectStore()
  /** The document that would have been shown, had it not opened while a name was typed in the side bar. */
  #deferredId: string | null = null
  /** The document that gave way to the one that the user is asked about. */
  #coveredId: string | null = null
  /** The latest revision received for each document; an older one is ignored. */
  readonly #revisions = new Map<string, number>()
  /** What the window says of documents that could not be saved, by their ids. */
  readonly #failures = new Map<string, NoticeOptions>()

  constructor(
    private readonly checkpoints: Checkpoints,
    private readonly views: DocumentViews,
  ) {}

  createTab(document: DocumentSnapshot, markdown: string, contentRevision: number): IFileState {
    const { id, resource, content, saveFormat, readOnly, title, view } = document
    const tab = createDocumentState(
      {
        ...saveFormat,
        encoding: { ...saveFormat.encoding },
        filename: title,
        pathname: resource.kind === 'file' ? resource.location.path : '',
        markdown,
        readOnly,
        isPendingCreation: resource.kind === 'file' && resource.pendingCreation,
        isSaved: content.kind !== 'recovery',
        ...(content.kind === 'disk' && { lastSavedMarkdown: markdown }),
        viewState: view,
        kivoIndexCursor: view?.sourceSelection ?? null,
        tocCollapsedKeys: [...(view?.collapsedOutlineKeys ?? [])],
      },
      id,
    )
    this.checkpoints.track(tab, contentRevision)
    if (view) this.views.expect(id)
    return tab
  }

  open({
    document,
    markdown,
    contentRevision,
    selected,
    options,
    replacedDocumentIds = [],
    keptSinceMs,
    nextDocumentId,
  }: DocumentOpenedPayload): void {
    const known = this.#editor.findTab(document.id)
    // A window that was still starting got it with the others.
    if (known && selected) this.#editor.UPDATE_CURRENT_FILE(known)
    if (known) return
    const tab = this.createTab(document, markdown, contentRevision)
    tab.keptSinceMs = keptSinceMs
    const { pathname } = tab
    const isPreview = this.#editor.PEEK_OPEN_INTENT(pathname)?.preview ?? options?.preview
    tab.isPreview = this.#preferences.openFilesInPreviewMode && isPreview === true
    if (options?.requestId !== undefined) this.#editor.SETTLE_SIDEBAR_OPEN(options.requestId, pathname)

    const isRenaming = this.#project.renameCache !== null
    if (selected) this.#deferredId = isRenaming ? tab.id : null
    if (selected && !isRenaming) this.#editor.UPDATE_CURRENT_FILE(tab)
    else this.#editor.tabs.push(tab)
    if (nextDocumentId) this.#editor.EXCHANGE_TABS_BY_ID({ fromId: tab.id, toId: nextDocumentId })
    this.end(replacedDocumentIds)
    if (isRenaming) this.#editor.DISCARD_OPEN_INTENT(pathname)
    else if (pathname) this.#editor.focusAfterOpening(pathname, selected && !options?.match)
    // A new document is there to be written in, whatever had the keys before.
    else if (selected) emitter.emit('editor-focus')
    if (options?.anchor) emitter.emit('scroll-to-anchor', options.anchor)
    if (options?.match && selected && !isRenaming) void this.#editor.SHOW_MATCH(tab, options.match)
    this.checkpoints.schedule()
  }

  /** The rename has ended: the document is shown after all, if its file is still the selected one. */
  showDeferred(): void {
    const tab = this.#editor.findTab(this.#deferredId ?? '')
    this.#deferredId = null
    if (!tab || tab.pathname !== this.#project.activeItem?.pathname) return
    this.#editor.SET_OPEN_INTENT(tab.pathname, false, tab.isPreview)
    this.#editor.UPDATE_CURRENT_FILE(tab)
    void nextTick().then(() => {
      this.#editor.DISCARD_OPEN_INTENT(tab.pathname)
      if (!document.activeElement?.closest('.editor-component')) emitter.emit('SIDEBAR::focus-tree')
    })
  }

  showAsked(documentId: string | null): void {
    const shownId = this.#editor.currentFile?.id ?? null
    const tab = this.#editor.findTab(documentId ?? this.#coveredId ?? '')
    this.#coveredId = documentId && documentId !== shownId ? shownId : null
    if (tab) this.#editor.UPDATE_CURRENT_FILE(tab)
  }

  end(documentIds: readonly string[]): void {
    for (const id of documentIds) {
      const tab = this.#editor.findTab(id)
      if (tab) this.#editor.FORCE_CLOSE_TAB(tab)
      this.checkpoints.forget(id)
      this.#revisions.delete(id)
    }
  }

  /** Where the document lives now, and what it is called. Returns its tab, or null for an outdated revision. */
  update({ id, resource, title }: DocumentSnapshot, revision: number): IFileState | null {
    const tab = this.#editor.findTab(id)
    if (!tab || (this.#revisions.get(id) ?? 0) > revision) return null
    this.#revisions.set(id, revision)
    tab.filename = title
    tab.pathname = resource.kind === 'file' ? resource.location.path : ''
    tab.isPendingCreation = resource.kind === 'file' && resource.pendingCreation
    return tab
  }

  diskSilent(tabId: string, reason: string | null): void {
    const tab = this.#editor.findTab(tabId)
    if (!tab) return
    tab.notifications = tab.notifications.filter(({ exclusiveType }) => exclusiveType !== 'disk_silent')
    if (reason === null) return
    this.#editor.pushTabNotification({ tabId, msg: reason, style: 'warn', exclusiveType: 'disk_silent' })
  }

  /** The tab keeps the notice until it is saved. For a tab that is not shown, the window shows one too. */
  saveFailed(tabId: string, reason: string): void {
    const msg = t('store.editor.errorWhileSaving', { msg: reason })
    this.#editor.pushTabNotification({ tabId, msg, style: 'crit', exclusiveType: 'save_failed' })
    const tab = this.#editor.findTab(tabId)
    if (!tab || tab.id === this.#editor.currentFile?.id) return
    const title = t('session.saveFailed', { name: tab.filename })
    const notice = { title, message: reason, type: 'error' } as const
    this.#failures.set(tabId, notice)
    void notification.notify({ ...notice, time: 0 })
  }

  /** Whether the main process finds the text in the document's file. */
  setSaved(tab: IFileState, isSaved: boolean): void {
    tab.isSaved = isSaved
    if (isSaved) this.#isOnDisk(tab, withoutPlaceholders(tab.text).markdown)
  }

  #isOnDisk(tab: IFileState, markdown: string): void {
    tab.diskConflict = false
    tab.diskMissing = false
    tab.notifications = tab.notifications.filter(
      ({ exclusiveType }) => !ENDED_BY_SAVE.includes(exclusiveType),
    )
    tab.lastSavedMarkdown = markdown
    tab.acceptedDiskSha256 = undefined
  }

  /** A document was written. What was typed since then is not saved. */
  saved({ document, savedMarkdown, savedFormat, metadataRevision }: SavedDocument): SaveResult {
    const tab = document.resource.kind === 'file' ? this.update(document, metadataRevision) : null
    const failure = this.#failures.get(document.id)
    if (failure) notification.withdraw(failure)
    this.#failures.delete(document.id)
    if (tab) {
      this.#editor.flushActiveEditor()
      this.#isOnDisk(tab, savedMarkdown)
      tab.isSaved =
        withoutPlaceholders(tab.text).markdown === savedMarkdown &&
        formatKey(getOptionsFromState(tab)) === formatKey(savedFormat)
      this.checkpoints.schedule()
    }
    const pathname = document.resource.kind === 'file' ? document.resource.location.path : ''
    return { status: 'saved', pathname, filename: document.title, savedMarkdown }
  }
}

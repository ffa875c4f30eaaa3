/*
 * Plays the page's side of the session protocol, with tabs held as immutable values and a progress
 * entry per tab that tells which revision of its text the main process was given. User actions
 * change a tab and schedule a checkpoint; typing also sends a draft at once. Checkpoints pass
 * through one queue, and their receipts mark revisions as delivered. Tabs are added and removed by
 * messages from the main process, not by the calls that ask for it. start() has to run first,
 * since it supplies the context token that later requests carry.
 */
import { SerialQueue } from '@quirelle/primitives'
import type {
  CheckpointResult,
  CloseDocumentsResult,
  DocumentOpenedPayload,
  DocumentSaveResult,
  SavedDocument,
  SaveKind,
  WindowInitialization,
} from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import type { FileRecord } from '#common/filesystem/watchRecords'
import { contentSha256 } from '../../filesystem/contentHash'
import type { PageConnection } from './fakeDesktop'

/** A tab as its user sees it. */
export interface Tab {
  readonly id: string
  readonly document: DocumentSnapshot
  readonly text: string
  readonly scrollTop: number
  readonly folds: readonly string[]
  readonly isSaved: boolean
}

/** How far the main process is with a tab. */
interface Progress {
  /**
   * The text that the current revision stands for. It can lag behind the tab's text until the next
   * checkpoint.
   */
  readonly text: string
  readonly revision: number
  /**
   * True from the moment a revision is assigned until a receipt confirms it, so a failed
   * checkpoint leaves it set.
   */
  readonly isPending: boolean
  /** The text that the main process has from a draft since this revision. */
  readonly drafted?: string
}

/** What somebody who watches a page wants to know. */
export interface PageObserver {
  initialized?(page: SimulatedPage): void
  /** Reports tabs that are stored on disk, as they were at the time of the checkpoint. */
  stored?(page: SimulatedPage, tabs: readonly Tab[]): void
  opened?(page: SimulatedPage, tab: Tab): void
  ended?(page: SimulatedPage, documentIds: readonly string[]): void
  saved?(page: SimulatedPage, result: SavedDocument): void
}

/** An editor page without an editor: it keeps tabs and speaks the session protocol. */
export class SimulatedPage {
  windowId = ''
  tabs: readonly Tab[] = []
  activeId: string | null = null
  /** What the latest initialization said. */
  initialization: WindowInitialization | null = null
  /** A page that hangs receives messages and replies to none. */
  isHanging = false
  readonly notices: string[] = []
  readonly fileChanges: FileRecord[] = []
  /** What was opened before the page knew its window. */
  #early: readonly DocumentOpenedPayload[] = []
  readonly #progress = new Map<string, Progress>()
  readonly #queue = new SerialQueue()
  #sequence = 0
  #timer: NodeJS.Timeout | undefined

  constructor(
    private readonly connection: PageConnection,
    private readonly observer: PageObserver = {},
    private readonly checkpointDelay = 250,
  ) {
    connection.on('lv::state::document-opened', (payload) => this.#opened(payload))
    connection.on('lv::state::documents-ended', (ids) => this.#ended(ids))
    connection.on('lv::state::document-saved', (result) => this.#saved(result))
    connection.on('lv::state::document-relocated', (document) => this.#change(document.id, { document }))
    connection.on('lv::state::context-changed', (initialization) => this.#begin(initialization))
    connection.on('lv::state::prepare-close', ({ contextToken, transactionId }) => {
      // A request for an earlier context is ignored. Otherwise the checkpoint carries the
      // transaction id, which ties it to this closing.
      if (contextToken === this.#token) void this.checkpoint(transactionId)
    })
    connection.on('lv::update-file', (record) => this.fileChanges.push(record))
    connection.on('lv::state::disk-silent', (_, reason) => this.notices.push(reason ?? 'The disk is back.'))
    connection.on('lv::tab-save-failure', (_, message) => this.notices.push(message))
    connection.on('lv::show-notification', ({ title, message }) => this.notices.push(`${title}: ${message}`))
  }

  async start(): Promise<void> {
    const initialization = await this.connection.invoke('lv::state::get-window-initialization')
    const { snapshot, documentContents } = initialization
    this.windowId = snapshot.id
    for (const { documentId, markdown, contentRevision } of documentContents) {
      const document = snapshot.documents.find(({ id }) => id === documentId)
      if (document) this.#add(document, markdown, contentRevision)
    }
    this.activeId = snapshot.activeDocumentId
    this.#begin(initialization)
    this.observer.initialized?.(this)
    // Replayed only after #begin has set the initialization, as #opened would otherwise just put
    // them aside again. Documents that the snapshot already contained are skipped there.
    for (const payload of this.#early) this.#opened(payload)
    await this.checkpoint()
  }

  tab(id: string): Tab | undefined {
    return this.tabs.find((tab) => tab.id === id)
  }

  type(id: string, text: string): void {
    // The tab changes before the draft goes out, because the draft's view contains the hash of the
    // tab's current text.
    this.#change(id, { text, isSaved: false })
    this.#sendDraft(id, text)
    this.#checkpointSoon()
  }

  /** Moves the view; the folds move with it, so that a test can check that both were stored together. */
  scroll(id: string, scrollTop: number): void {
    this.#change(id, { scrollTop, folds: [`heading-${scrollTop}`] })
    this.#checkpointSoon()
  }

  select(id: string): void {
    this.activeId = id
    this.#checkpointSoon()
  }

  async save(id: string, kind: SaveKind = 'save'): Promise<DocumentSaveResult> {
    // The save request names only the document, so its text has to be delivered first. Unavailable
    // storage does not prevent saving to a file; any other failure ends the attempt here.
    const result = await this.checkpoint()
    if (result.status === 'failed' && result.reason !== 'storage-unavailable') return { status: 'failed' }
    return this.connection.invoke('lv::state::save-document', this.#token, id, kind)
  }

  close(ids: readonly string[]): Promise<CloseDocumentsResult> {
    // The tabs stay until 'documents-ended' names them, so a close that is refused loses nothing
    // here.
    return this.connection.invoke('lv::state::close-documents', this.#token, ids)
  }

  async create(markdown = ''): Promise<void> {
    await this.connection.invoke('lv::state::register-untitled', {
      contextToken: this.#token,
      title: '',
      markdown,
    })
  }

  async restoreUnsaved(): Promise<void> {
    await this.connection.invoke('lv::state::restore-unsaved')
  }

  checkpoint(closeTransactionId: string | null = null): Promise<CheckpointResult> {
    // This run covers what the timer was waiting for. While the page hangs the promise never
    // settles, and a save that awaits it does not either.
    clearTimeout(this.#timer)
    if (this.isHanging) return new Promise(() => {})
    return this.#queue.run(() => this.#checkpoint(closeTransactionId))
  }

  get #token(): string {
    return this.initialization?.context.contextToken ?? ''
  }

  #begin(initialization: WindowInitialization): void {
    this.initialization = initialization
    // Sequence numbers count within one context, so the first checkpoint after a context change is
    // number 1 again.
    this.#sequence = 0
    this.connection.send('lv::window-initialized')
    this.#checkpointSoon()
  }

  #sendDraft(id: string, text: string): void {
    const [known, tab] = [this.#progress.get(id), this.tab(id)]
    if (!known || !tab || this.isHanging) return
    this.#progress.set(id, { ...known, drafted: text })
    this.connection.send('lv::state::draft', {
      documentId: id,
      contentRevision: known.revision,
      edits: [{ from: 0, to: known.text.length, text }],
      length: text.length,
      view: viewOf(tab),
    })
  }

  #checkpointSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.checkpoint(), this.checkpointDelay)
  }

  async #checkpoint(closeTransactionId: string | null): Promise<CheckpointResult> {
    if (!this.initialization) return { status: 'failed', reason: 'stale-context' }
    const { snapshot } = this.initialization
    // Changes replace this.tabs instead of altering it, so this still holds exactly what was sent
    // after the await below.
    const sent = this.tabs
    // Read before #advance, which drops the drafted text along with the old revision. A revision
    // that is still unconfirmed gives null, so its text is sent in full instead of relying on a
    // draft.
    const drafted = new Map(
      [...this.#progress].map(([id, known]) => [id, known.isPending ? null : known.drafted]),
    )
    const progress = sent.map(({ id, text }) => this.#advance(id, text))
    this.#sequence += 1
    const result = await this.connection.invoke('lv::state::checkpoint', {
      contextToken: this.#token,
      sequence: this.#sequence,
      closeTransactionId,
      layout: snapshot.layout,
      projectView: snapshot.projectView,
      documents: sent.map((tab, index) => ({
        id: tab.id,
        content: { kind: 'recovery', contentRevision: progress[index]?.revision ?? 0 },
        saveFormat: tab.document.saveFormat,
        readOnly: tab.document.readOnly,
        view: viewOf(tab),
      })),
      activeDocumentId: this.activeId,
      dirtyContents: sent.flatMap(({ id, text }, index) => {
        const { revision = 0, isPending = false } = progress[index] ?? {}
        const update = { documentId: id, contentRevision: revision }
        // Confirmed texts are left out. If 'abc' is confirmed as revision 2 and 'abcd' was
        // drafted, revision 3 goes out as a hash only; should that checkpoint fail, the next one
        // sends 'abcd' in full, still as revision 3.
        if (!isPending) return []
        return [
          drafted.get(id) === text
            ? { ...update, sha256: contentSha256(text) }
            : { ...update, markdown: text },
        ]
      }),
      previewDocumentId: null,
    })
    if (result.status === 'failed') return result
    for (const document of result.receipt.documents) {
      const tab = sent.find(({ id }) => id === document.id)
      const known = this.#progress.get(document.id)
      // A tab that ended during the round trip has no progress left and must not get a new entry.
      if (!tab || known?.text !== tab.text) continue
      // Spreading the current entry keeps a draft that was sent while the checkpoint was under
      // way.
      this.#progress.set(document.id, { ...known, isPending: false })
      const isSaved = document.content.kind !== 'recovery'
      // The receipt decides about isSaved only if the text is still the one that was sent; after
      // further typing the tab stays unsaved.
      this.#change(document.id, { document, ...(this.tab(document.id)?.text === tab.text && { isSaved }) })
    }
    this.observer.stored?.(this, sent)
    return result
  }

  /** A text that was not sent yet gets a revision. */
  #advance(id: string, text: string): Progress {
    const known = this.#progress.get(id) ?? { text: '', revision: 0, isPending: false }
    if (known.text === text) return known
    const next = { text, revision: known.revision + 1, isPending: true }
    this.#progress.set(id, next)
    return next
  }

  #add(document: DocumentSnapshot, text: string, revision: number): Tab {
    const tab: Tab = {
      id: document.id,
      document,
      text,
      scrollTop: document.view?.renderedScrollTopPx ?? 0,
      folds: document.view?.collapsedOutlineKeys ?? [],
      isSaved: document.content.kind !== 'recovery',
    }
    this.tabs = [...this.tabs, tab]
    // The text came from the main process under this revision, so nothing is pending and the next
    // checkpoint does not send it back.
    this.#progress.set(document.id, { text, revision, isPending: false })
    return tab
  }

  #opened(payload: DocumentOpenedPayload): void {
    const {
      document,
      markdown,
      contentRevision,
      selected,
      replacedDocumentIds = [],
      nextDocumentId,
    } = payload
    if (!this.initialization) this.#early = [...this.#early, payload]
    if (!this.initialization || this.tab(document.id)) return
    // Replaced tabs go first. This may move the active tab, which a selected document then
    // overrides below.
    this.#ended(replacedDocumentIds)
    const tab = this.#add(document, markdown, contentRevision)
    const others = this.tabs.filter((other) => other !== tab)
    const next = others.findIndex(({ id }) => id === nextDocumentId)
    // With a, b and c open and b as the next one, the order becomes a, new, b, c. An unknown or
    // absent id leaves the tab at the end.
    if (next >= 0) this.tabs = others.toSpliced(next, 0, tab)
    if (selected) this.activeId = document.id
    this.observer.opened?.(this, tab)
    this.#checkpointSoon()
  }

  #ended(ids: readonly string[]): void {
    this.tabs = this.tabs.filter(({ id }) => !ids.includes(id))
    for (const id of ids) this.#progress.delete(id)
    // If the active tab has gone, the first remaining one takes over, or null when none is left.
    if (!this.tab(this.activeId ?? '')) this.activeId = this.tabs[0]?.id ?? null
    if (ids.length > 0) this.observer.ended?.(this, ids)
  }

  #saved(result: SavedDocument): void {
    const { document, savedMarkdown } = result
    // Text typed while the save was running differs from savedMarkdown, so the tab remains
    // unsaved.
    this.#change(document.id, { document, isSaved: this.tab(document.id)?.text === savedMarkdown })
    this.observer.saved?.(this, result)
    this.#checkpointSoon()
  }

  #change(id: string, changes: Partial<Tab>): void {
    this.tabs = this.tabs.map((tab) => (tab.id === id ? { ...tab, ...changes } : tab))
  }
}

function viewOf({ text, scrollTop, folds }: Tab) {
  return {
    contentSha256: contentSha256(text),
    sourceSelection: null,
    kivoSelection: {
      kind: 'text' as const,
      anchor: { path: [0], offset: scrollTop },
      focus: { path: [0], offset: scrollTop },
    },
    sourceScrollTopPx: 0,
    renderedScrollTopPx: scrollTop,
    collapsedOutlineKeys: folds,
  }
}

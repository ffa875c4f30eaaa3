import { toRaw } from 'vue'
import {
  CHECKPOINT_DELAY_MS,
  type CheckpointReceipt,
  type CheckpointResult,
  type DocumentBody,
  LONGEST_CHECKPOINT_DELAY_MS,
} from '../../../../common/applicationState/protocol'
import type { ProjectViewState, SaveFormat } from '../../../../common/applicationState/records'
import { request } from '../../messages'
import { getOptionsFromState, type IFileState, useEditorStore } from '../../store/editor'
import { useLayoutStore } from '../../store/layout'

/** How far the main process is with the text of a document. */
interface Progress {
  readonly markdown: string
  readonly format: string
  readonly revision: number
  /** The main process has not acknowledged this revision: every checkpoint sends it again. */
  readonly isPending: boolean
}

export interface CheckpointHost {
  /** Brings the view state of the shown document up to date. */
  captureView(): Promise<void>
  captureProjectView(): ProjectViewState
  /** A checkpoint was taken; this is what the main process makes of the documents. */
  received(receipt: CheckpointReceipt, isUnchanged: (tab: IFileState) => boolean): void
  failed(error: unknown): void
}

const formatOf = (tab: IFileState): string => formatKey(getOptionsFromState(tab))

/** Two formats with the same key write the same bytes. */
export const formatKey = ({
  encoding,
  lineEnding,
  adjustLineEndingOnSave,
  trimTrailingNewline,
}: SaveFormat) =>
  [encoding.encoding, encoding.isBom, lineEnding, adjustLineEndingOnSave, trimTrailingNewline].join()

/**
 * Sends what must not be lost to the main process: one checkpoint at a time, a moment after a change, and without delay
 * before a save or a close.
 */
export class Checkpoints {
  readonly #editor = useEditorStore()
  readonly #layout = useLayoutStore()
  readonly #progress = new Map<string, Progress>()
  #contextToken: string | null = null
  #sequence = 0
  #queue: Promise<unknown> = Promise.resolve()
  /** A checkpoint that has not begun yet will carry whatever changes until then. */
  #isQueued = false
  #isUnderWay = false
  /** Something has changed that the one under way does not carry. */
  #hasNews = false
  #timer: ReturnType<typeof setTimeout> | undefined
  /** When the first change that is still to be sent has waited long enough. */
  #latest: number | null = null

  constructor(private readonly host: CheckpointHost) {}

  /** Null while the main process is about to give another one: nothing is sent then. */
  get contextToken(): string | null {
    return this.#contextToken
  }
  set contextToken(token: string | null) {
    this.#contextToken = token
    this.#sequence = 0
  }

  /** The main process knows the tab as it is now. */
  track(tab: IFileState, revision: number): void {
    const { id, markdown } = tab
    this.#progress.set(id, { markdown, format: formatOf(tab), revision, isPending: false })
  }

  forget(documentId: string): void {
    this.#progress.delete(documentId)
  }

  /**
   * Sends one soon. Between two of them there is a pause, however long they take: the text of a book must not keep the page
   * from its keys.
   */
  schedule(): void {
    if (this.#isUnderWay) {
      this.#hasNews = true
      return
    }
    const now = performance.now()
    this.#latest ??= now + LONGEST_CHECKPOINT_DELAY_MS
    clearTimeout(this.#timer)
    const send = () => {
      if (!this.#isQueued) this.run().catch((error) => this.host.failed(error))
    }
    this.#timer = setTimeout(send, Math.min(CHECKPOINT_DELAY_MS, this.#latest - now))
  }

  cancel(): void {
    clearTimeout(this.#timer)
    this.#latest = null
    this.#hasNews = false
  }

  /** Sends a checkpoint after those that are under way. */
  run(closeTransactionId: string | null = null): Promise<CheckpointResult> {
    this.cancel()
    this.#isQueued = true
    const send = async () => {
      this.#isQueued = false
      this.#isUnderWay = true
      try {
        return await this.#send(closeTransactionId)
      } finally {
        this.#isUnderWay = false
        if (this.#hasNews) this.schedule()
      }
    }
    const result = this.#queue.then(send, send)
    this.#queue = result
    return result
  }

  async #send(closeTransactionId: string | null): Promise<CheckpointResult> {
    if (this.#contextToken === null) return { status: 'failed', reason: 'stale-context' }
    this.#editor.flushActiveEditor()
    await this.host.captureView()
    const contextToken = this.#contextToken
    if (contextToken === null) return { status: 'failed', reason: 'stale-context' }

    this.#hasNews = false
    const sent = new Map(this.#editor.tabs.map((tab) => [tab.id, this.#advance(tab)]))
    this.#sequence += 1
    const result = await request('lv::state::checkpoint', {
      contextToken,
      sequence: this.#sequence,
      closeTransactionId,
      layout: this.#layout.CAPTURE_WINDOW_LAYOUT(),
      projectView: this.host.captureProjectView(),
      documents: this.#editor.tabs.map((tab) => ({
        id: tab.id,
        ...(tab.acceptedDiskSha256 !== undefined && { acceptedDiskSha256: tab.acceptedDiskSha256 }),
        content: { kind: 'recovery', contentRevision: sent.get(tab.id)?.revision ?? 0 },
        saveFormat: getOptionsFromState(tab),
        readOnly: tab.readOnly,
        view: toRaw(tab.viewState),
      })),
      activeDocumentId: this.#editor.currentFile?.id ?? null,
      dirtyContents: [...sent].flatMap(([id, progress]) => bodyOf(id, progress)),
      previewDocumentId: this.#editor.tabs.find(({ isPreview }) => isPreview)?.id ?? null,
    })
    if (result.status === 'persisted') this.#received(result.receipt, sent)
    else if (this.#isNews(result.reason, contextToken, sent)) this.host.failed(new Error(result.reason))
    return result
  }

  /** A text or save format that was not sent yet gets a revision. */
  #advance(tab: IFileState): Progress {
    const known = this.#progress.get(tab.id)
    if (!known) throw new Error('Unknown document identity')
    const format = formatOf(tab)
    if (known.markdown === tab.markdown && known.format === format) return known
    const next = { markdown: tab.markdown, format, revision: known.revision + 1, isPending: true }
    this.#progress.set(tab.id, next)
    return next
  }

  #received(receipt: CheckpointReceipt, sent: ReadonlyMap<string, Progress>): void {
    for (const { id } of receipt.documents) {
      const progress = this.#progress.get(id)
      if (progress && progress.revision === sent.get(id)?.revision)
        this.#progress.set(id, { ...progress, isPending: false })
    }
    // Somebody may have typed since: such a text is not the one that was sent.
    this.#editor.flushActiveEditor()
    this.host.received(receipt, (tab) => {
      const was = sent.get(tab.id)
      return was?.markdown === tab.markdown && was.format === formatOf(tab)
    })
  }

  /** A document that came or went meanwhile, or a new context, voids a checkpoint; the next one is on its way then. */
  #isNews(reason: string, contextToken: string, sent: ReadonlyMap<string, Progress>): boolean {
    const { tabs } = this.#editor
    if (tabs.length !== sent.size || tabs.some(({ id }) => !sent.has(id))) return false
    return reason !== 'stale-context' || contextToken === this.#contextToken
  }
}

function bodyOf(documentId: string, { isPending, markdown, revision }: Progress): readonly DocumentBody[] {
  return isPending ? [{ documentId, contentRevision: revision, markdown }] : []
}

import { SerialQueue } from '@quirelle/primitives'
import { nextTick, toRaw } from 'vue'
import {
  CHECKPOINT_DELAY_MS,
  type CheckpointReceipt,
  type CheckpointResult,
  type DocumentPart,
  type DocumentUpdate,
  LONGEST_CHECKPOINT_DELAY_MS,
  type WindowCheckpointRequest,
} from '#common/applicationState/protocol'
import type { ProjectViewState, SaveFormat } from '#common/applicationState/records'
import { textHash } from '../../documentText/textHash'
import { type DocumentText, editsBetween, isSameText, type Pieces } from '../../documentText/textPieces'
import { request, send } from '../../messages'
import { getOptionsFromState, type IFileState, useEditorStore } from '../../store/editor'
import { withoutPlaceholders } from '../../store/editor/imagePlaceholders'
import { useLayoutStore } from '../../store/layout'

/** How far the main process is with the text of a document. */
interface Progress {
  readonly text: DocumentText
  readonly format: string
  readonly revision: number
  /** The main process has not acknowledged this revision: every checkpoint sends it again. */
  readonly isPending: boolean
  /** The text that the main process holds for certain, of which a change can be sent. */
  readonly held: Pieces | null
  /** The last draft had this text: what changed need not be sent again. */
  readonly isDrafted?: boolean
  /** The text of the last draft since this revision. */
  readonly drafted?: DocumentText
  readonly isDraftSent?: boolean
}

interface CheckpointHost {
  /** Brings the view state of the shown document up to date. */
  captureView(): Promise<void>
  captureProjectView(): ProjectViewState
  /** A checkpoint was taken; this is what the main process makes of the documents. */
  received(receipt: CheckpointReceipt, isUnchanged: (tab: IFileState) => boolean): void
  /** With an obstacle that its user can be told, when nothing can be stored. */
  failed(error: unknown, obstacle?: string): void
}

/**
 * A checkpoint that is due within this time of a change follows it at once: what the change has touched is still in the
 * processor's caches. Later the same work would take twice as long.
 */
const SOON_MS = 125
/** The key's frame is drawn by then. */
const AFTER_KEY_MS = 25

/** A draft waits no longer for an idle page. */
const DRAFT_DELAY_MS = 150
/** From this many characters on, a draft after every key would be felt. */
const LONG_TEXT = 100_000

/** In characters: so many are seldom twice in a document, and a search for more could take long. */
const FIRST_WORDS = 200

const textOf = (tab: IFileState): DocumentText => withoutPlaceholders(tab.text)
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
  readonly #queue = new SerialQueue()
  /** A checkpoint that has not begun yet will carry whatever changes until then. */
  #isQueued = false
  #isUnderWay = false
  /** Something has changed that the one under way does not carry. */
  #hasUnsentChanges = false
  #timer: ReturnType<typeof setTimeout> | undefined
  /** When the first change that is still to be sent has waited long enough. */
  #latest: number | null = null
  #cancelDrafts = () => {}
  #lateDrafts: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly host: CheckpointHost) {}

  /** Null while the main process is about to send a new one: nothing is sent then. */
  get contextToken(): string | null {
    return this.#contextToken
  }
  set contextToken(token: string | null) {
    this.#contextToken = token
    this.#sequence = 0
  }

  /** The main process knows the tab as it is now. */
  track(tab: IFileState, revision: number): void {
    const { id, text } = tab
    const format = formatOf(tab)
    this.#progress.set(id, { text, format, revision, isPending: false, held: text.pieces })
  }

  findHeld(documentId: string, text: string): DocumentPart | null {
    const known = this.#progress.get(documentId)
    if (!known || known.isPending) return null
    const { markdown } = known.text
    const from = markdown.indexOf(text.slice(0, FIRST_WORDS))
    if (from < 0 || !markdown.startsWith(text, from)) return null
    return { documentId, contentRevision: known.revision, from, to: from + text.length }
  }

  forget(documentId: string): void {
    this.#progress.delete(documentId)
  }

  /**
   * Schedules a checkpoint. There is always a pause between two, however long they take, so that a long text does not
   * delay key presses.
   */
  schedule(): void {
    this.#scheduleDrafts()
    if (this.#isUnderWay) {
      this.#hasUnsentChanges = true
      return
    }
    const now = performance.now()
    this.#latest ??= now + LONGEST_CHECKPOINT_DELAY_MS
    clearTimeout(this.#timer)
    const run = () => {
      if (!this.#isQueued) this.run().catch((error) => this.host.failed(error))
    }
    const rest = this.#latest - now
    this.#timer = setTimeout(run, Math.min(rest < SOON_MS ? AFTER_KEY_MS : CHECKPOINT_DELAY_MS, rest))
  }

  cancel(): void {
    clearTimeout(this.#timer)
    this.#latest = null
    this.#hasUnsentChanges = false
    this.#cancelDrafts()
    clearTimeout(this.#lateDrafts)
    this.#lateDrafts = undefined
  }

  /** Sends a checkpoint after those that are under way. */
  run(closeTransactionId: string | null = null): Promise<CheckpointResult> {
    this.cancel()
    this.#isQueued = true
    return this.#queue.run(async () => {
      this.#isQueued = false
      this.#isUnderWay = true
      try {
        return await this.#send(closeTransactionId)
      } finally {
        this.#isUnderWay = false
        if (this.#hasUnsentChanges) this.schedule()
      }
    })
  }

  async #send(closeTransactionId: string | null): Promise<CheckpointResult> {
    if (this.#contextToken === null) return { status: 'failed', reason: 'stale-context' }
    this.#editor.flushActiveEditor()
    // By then, whoever watches the texts has asked for a checkpoint of what has come with this one.
    await nextTick()
    // What changes from here on, while the view is captured too, may not be in this checkpoint.
    this.#hasUnsentChanges = false
    await this.host.captureView()
    const contextToken = this.#contextToken
    if (contextToken === null) return { status: 'failed', reason: 'stale-context' }

    const sent = new Map(this.#editor.tabs.map((tab) => [tab.id, this.#advance(tab)]))
    const window: Omit<WindowCheckpointRequest, 'sequence' | 'dirtyContents'> = {
      contextToken,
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
      previewDocumentId: this.#editor.tabs.find(({ isPreview }) => isPreview)?.id ?? null,
    }
    const pending = [...sent].filter(([, { isPending }]) => isPending)
    const dirtyContents = await Promise.all(pending.map(([id, progress]) => updateOf(id, progress)))
    if (contextToken !== this.#contextToken) return { status: 'failed', reason: 'stale-context' }

    this.#sequence += 1
    const sequence = this.#sequence
    const result = await request('lv::state::checkpoint', { ...window, sequence, dirtyContents })
    if (result.status === 'persisted') this.#received(result.receipt, sent)
    // The main process held another text than expected, or a document came or went meanwhile: now it gets everything.
    else if (
      result.reason === 'invalid-data' &&
      (dirtyContents.some((update) => 'sha256' in update) || !this.#hasTabs(sent))
    )
      return this.#send(closeTransactionId)
    else if (
      this.#hasTabs(sent) &&
      (result.reason !== 'stale-context' || contextToken === this.#contextToken)
    )
      this.host.failed(new Error(result.reason), result.obstacle)
    return result
  }

  #scheduleDrafts(): void {
    if ((this.#editor.currentFile?.markdown.length ?? 0) < LONG_TEXT) {
      this.#cancelDrafts()
      const callback = requestIdleCallback(() => void this.#sendDrafts(), { timeout: DRAFT_DELAY_MS })
      this.#cancelDrafts = () => cancelIdleCallback(callback)
    } else if (this.#isUnderWay) {
      // Once that has ended, the next one comes soon.
      this.#lateDrafts ??= setTimeout(() => {
        this.#lateDrafts = undefined
        if (this.#isUnderWay) void this.#sendDrafts()
      }, LONGEST_CHECKPOINT_DELAY_MS)
    }
  }

  async #sendDrafts(): Promise<void> {
    this.#editor.flushActiveEditor()
    for (const tab of this.#editor.tabs) {
      const { id } = tab
      const text = textOf(tab)
      const known = this.#progress.get(id)
      if (!known || isSameText(text, known.drafted ?? known.text)) continue
      this.#progress.set(id, { ...known, drafted: text, isDraftSent: false })
      const edits = await editsBetween(known.text.pieces, text.pieces)
      const latest = this.#progress.get(id)
      if (latest?.drafted !== text) continue
      const draft = () => ({
        documentId: id,
        contentRevision: known.revision,
        view: toRaw(tab.viewState),
      })
      send('lv::state::draft', { ...draft(), edits, length: text.markdown.length })
      this.#progress.set(id, { ...latest, isDraftSent: true })
      // The text does not wait for its view, which needs the text's hash.
      const sendView = () => {
        if (this.#progress.get(id)?.drafted === text) send('lv::state::draft-view', draft())
      }
      void this.host.captureView().then(sendView, (error) => this.host.failed(error))
    }
  }

  /** A text or save format that was not sent yet gets a revision. */
  #advance(tab: IFileState): Progress {
    const known = this.#progress.get(tab.id)
    if (!known) throw new Error('Unknown document identity')
    const text = textOf(tab)
    const format = formatOf(tab)
    // A draft counts until the next revision, even if its change was taken back.
    const hasStaleDraft = known.drafted !== undefined && !isSameText(known.drafted, text)
    const isSame = isSameText(known.text, text) && known.format === format && !hasStaleDraft
    const sent = isSame
      ? known
      : {
          held: known.held,
          text,
          format,
          revision: known.revision + 1,
          isPending: true,
          isDrafted: known.isDraftSent && !hasStaleDraft,
        }
    // Until the reply, nobody knows which text the main process holds.
    if (sent.isPending) this.#progress.set(tab.id, { ...sent, held: null })
    return sent
  }

  #received(receipt: CheckpointReceipt, sent: ReadonlyMap<string, Progress>): void {
    for (const [id, { text, revision }] of sent) {
      const progress = this.#progress.get(id)
      if (progress?.revision === revision)
        this.#progress.set(id, { ...progress, isPending: false, held: text.pieces })
    }
    this.host.received(receipt, (tab) => {
      // Somebody may have typed since: such a text is not the one that was sent.
      if (tab.id === this.#editor.currentFile?.id) this.#editor.flushActiveEditor()
      const was = sent.get(tab.id)
      return was !== undefined && isSameText(was.text, textOf(tab)) && was.format === formatOf(tab)
    })
  }

  #hasTabs(sent: ReadonlyMap<string, Progress>): boolean {
    const { tabs } = this.#editor
    return tabs.length === sent.size && tabs.every(({ id }) => sent.has(id))
  }
}

async function updateOf(
  documentId: string,
  { held, text, revision: contentRevision, isDrafted }: Progress,
): Promise<DocumentUpdate> {
  if (held === null) return { documentId, contentRevision, markdown: text.markdown }
  if (isDrafted) return { documentId, contentRevision, sha256: await textHash(text) }
  const [edits, sha256] = await Promise.all([editsBetween(held, text.pieces), textHash(text)])
  return { documentId, contentRevision, edits, sha256 }
}

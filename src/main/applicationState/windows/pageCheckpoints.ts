import type {
  CheckpointResult,
  DocumentUpdate,
  Draft,
  WindowCheckpointRequest,
} from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import { log } from '../../utils/logger'
import { isCheckpointRequest } from '../checkpoints/checkpointRequest'
import type { HostContext } from '../hostContext'
import { createStateId } from '../records/identity'
import type { ManagedWindow } from './managedWindow'

/** The page did not reply in time. It may hang for good. */
export class SilentPageError extends Error {
  /** `silence` is aborted when the page responds again. */
  constructor(readonly silence: AbortSignal) {
    super('The editor did not finish its recovery checkpoint')
  }
}

interface Question {
  readonly transactionId: string
  resolve(result: CheckpointResult): void
  reject(error: Error): void
}

const ANSWER_TIMEOUT_MS = 10_000
/** A reply is refused when a document joined or left the window while it was on its way. */
const ATTEMPTS = 3

/** Whether a change is in the session, though storage may have failed. */
export function isTakenIn(result: CheckpointResult): boolean {
  return result.status === 'persisted' || result.reason === 'storage-unavailable'
}

/** Gets the latest state of a page into the session, before something is done with its documents. */
export class PageCheckpoints {
  readonly #questions = new Map<string, Question>()
  readonly #silences = new WeakMap<ManagedWindow, AbortController>()

  constructor(private readonly host: HostContext) {}

  request(window: ManagedWindow): Promise<WindowSnapshot> {
    return window.checkpoints.run(async () => {
      await window.storeGeometry()
      for (let attempt = 1; attempt <= ATTEMPTS; attempt += 1) {
        const result = window.hasPage ? await this.#ask(window) : await this.host.service.flush(window.id)
        if (isTakenIn(result)) return this.host.snapshot(window.id)
      }
      throw new Error('Final checkpoint was not persisted')
    })
  }

  requestAll(): void {
    for (const window of this.host.windows.values())
      this.request(window).catch((error) => log.warn('A page sent no checkpoint', error))
  }

  /** Each request has its own id: a late reply to an earlier one must not count as the latest state. */
  async #ask(window: ManagedWindow): Promise<CheckpointResult> {
    const { pageToken } = window
    if (pageToken === null) throw new Error('Missing renderer context')
    const transactionId = createStateId()
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise((resolve, reject) => {
        timer = setTimeout(() => reject(this.#silenceOf(window)), ANSWER_TIMEOUT_MS)
        this.#questions.set(window.id, { transactionId, resolve, reject })
        window.push('lv::state::prepare-close', { contextToken: pageToken, transactionId })
      })
    } finally {
      clearTimeout(timer)
      this.#questions.delete(window.id)
    }
  }

  #silenceOf(window: ManagedWindow): SilentPageError {
    const silence = this.#silences.get(window) ?? new AbortController()
    this.#silences.set(window, silence)
    return new SilentPageError(silence.signal)
  }

  /** The draft before is kept as well: the checkpoint between the two may still be on its way. */
  keepDraft(window: ManagedWindow, draft: Draft): void {
    if (!window.isInitialized) return
    const isKept = ({ documentId, contentRevision }: Draft) =>
      documentId !== draft.documentId || contentRevision === draft.contentRevision - 1
    window.drafts = [...window.drafts.filter(isKept), draft]
  }

  /** The text is the same as in the draft before; only now is its view known. */
  keepDraftView(
    window: ManagedWindow,
    { documentId, contentRevision, view }: Omit<Draft, 'edits' | 'length'>,
  ): void {
    window.drafts = window.drafts.map((draft) =>
      draft.documentId === documentId && draft.contentRevision === contentRevision
        ? { ...draft, view }
        : draft,
    )
  }

  /** Gives a checkpoint the edits that came with the drafts before it. */
  withDraftedEdits({ drafts }: ManagedWindow, request: WindowCheckpointRequest): WindowCheckpointRequest {
    if (!isCheckpointRequest(request)) return request
    const complete = (update: DocumentUpdate): DocumentUpdate => {
      if ('markdown' in update || update.edits) return update
      const draft = drafts.find(
        ({ documentId, contentRevision }) =>
          documentId === update.documentId && contentRevision === update.contentRevision - 1,
      )
      return draft ? { ...update, edits: draft.edits } : update
    }
    return { ...request, dirtyContents: request.dirtyContents.map(complete) }
  }

  /** A checkpoint has been handled; it may be the reply that a caller waits for. */
  received(window: ManagedWindow, request: WindowCheckpointRequest, result: CheckpointResult): void {
    this.#silences.get(window)?.abort()
    this.#silences.delete(window)
    const question = this.#questions.get(window.id)
    if (question?.transactionId === request.closeTransactionId) question.resolve(result)
  }

  /** Stops waiting for the page: its last checkpoint counts as its state. */
  giveUp(window: ManagedWindow): void {
    window.isPageGivenUp = true
    this.#questions.get(window.id)?.resolve({ status: 'failed', reason: 'stale-context' })
  }

  /** The page is gone, so no reply will come. Its drafts stand for its last checkpoint. */
  pageGone(window: ManagedWindow): void {
    const { drafts } = window
    window.drafts = []
    window.isInitialized = false
    if (drafts.length > 0) {
      this.host.service.takeInDrafts(window.id, drafts).catch((error) => log.warn('Drafts refused', error))
    }
    const error = new Error('The renderer stopped before completing its checkpoint')
    this.#questions.get(window.id)?.reject(error)
  }
}

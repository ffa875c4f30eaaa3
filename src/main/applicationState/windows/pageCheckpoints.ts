import type { CheckpointResult, WindowCheckpointRequest } from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import type { HostContext } from '../hostContext'
import { createStateId } from '../records/identity'
import type { ManagedWindow } from './managedWindow'

/** The page did not answer in time. It may be busy for good. */
export class SilentPageError extends Error {}

interface Question {
  readonly transactionId: string
  resolve(result: CheckpointResult): void
  reject(error: Error): void
}

const ANSWER_TIMEOUT_MS = 10_000
/** An answer is refused when a document joined or left the window while it was on its way. */
const ATTEMPTS = 3

/** Whether a change is in the session, though storage may have failed. */
export function isTakenIn(result: CheckpointResult): boolean {
  return result.status === 'persisted' || result.reason === 'storage-unavailable'
}

/** Gets the latest state of a page into the session, before something is done with its documents. */
export class PageCheckpoints {
  readonly #questions = new Map<string, Question>()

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

  /** Each question has its own id: a late answer to an earlier one must not stand for the latest state. */
  async #ask(window: ManagedWindow): Promise<CheckpointResult> {
    const { pageToken } = window
    if (pageToken === null) throw new Error('Missing renderer context')
    const transactionId = createStateId()
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise((resolve, reject) => {
        const silence = new SilentPageError('The editor did not finish its recovery checkpoint')
        timer = setTimeout(() => reject(silence), ANSWER_TIMEOUT_MS)
        this.#questions.set(window.id, { transactionId, resolve, reject })
        window.push('lv::state::prepare-close', { contextToken: pageToken, transactionId })
      })
    } finally {
      clearTimeout(timer)
      this.#questions.delete(window.id)
    }
  }

  /** A checkpoint has been dealt with; it may be the answer that somebody waits for. */
  received(window: ManagedWindow, request: WindowCheckpointRequest, result: CheckpointResult): void {
    const question = this.#questions.get(window.id)
    if (question?.transactionId === request.closeTransactionId) question.resolve(result)
  }

  /** Nobody waits for the page any more: what it sent last stands for it. */
  giveUp(window: ManagedWindow): void {
    window.isPageGivenUp = true
    this.#questions.get(window.id)?.resolve({ status: 'failed', reason: 'stale-context' })
  }

  /** The page is gone, and its answer with it. */
  pageGone(window: ManagedWindow): void {
    window.isInitialized = false
    const error = new Error('The renderer stopped before completing its checkpoint')
    this.#questions.get(window.id)?.reject(error)
  }
}

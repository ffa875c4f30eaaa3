import type { DocumentSnapshot, SessionState, WindowSnapshot } from '#common/applicationState/records'
import { COMMIT_ATTEMPTS } from '../checkpoints/closeGuard'
import { unsavedDocuments } from '../records/sessionTransitions'

export type CloseChoice = 'save' | 'discard' | 'cancel'

/** `outdated` when something has changed since the snapshots were taken; `canceled` when the user wants it so. */
export type CommitOutcome = 'committed' | 'outdated' | 'canceled'

/** What closing needs of windows, dialogs and files. */
export interface ClosePorts {
  getSession(): SessionState
  /** The window as its page has it now; null when it is to stay open. */
  checkpoint(windowId: string): Promise<WindowSnapshot | null>
  /** Asks what becomes of the window's unsaved documents. */
  choose(window: WindowSnapshot): Promise<CloseChoice>
  save(window: WindowSnapshot): Promise<'saved' | 'canceled' | 'failed'>
  /** Takes one window, or with a quit all of them, out of the session. */
  commit(windows: readonly WindowSnapshot[], windowId?: string): Promise<CommitOutcome>
  destroy(windowId: string): void
  /** False as soon as a question is open, which the user then sees; else true once `work` has ended. */
  endsUnasked(work: Promise<unknown>): Promise<boolean>
}

interface Decision {
  readonly window: WindowSnapshot
  /** The revision of each document that the user agreed to give up. */
  readonly discarded: ReadonlyMap<string, number | null>
}

/**
 * Closes a window or quits: a last checkpoint of each page, a decision about unsaved text, a check that the decision
 * still holds, one commit, and only then are windows destroyed. Whatever fails or is cancelled before leaves all as it
 * was.
 */
export class CloseCoordinator {
  #running: Promise<void> | null = null

  constructor(private readonly ports: ClosePorts) {}

  /** The close that is under way. */
  get running(): Promise<void> | null {
    return this.#running
  }

  async closeWindow(windowId: string): Promise<void> {
    if (!windowId) throw new Error('Window identity is required')
    await this.#requestClose(windowId)
  }

  async quit(): Promise<void> {
    await this.#requestClose()
  }

  /** One at a time. A request that meets a question ends there: nothing closes later that the user has forgotten. */
  async #requestClose(windowId?: string): Promise<void> {
    while (this.#running) if (!(await this.ports.endsUnasked(this.#running.catch(() => {})))) return
    this.#running = this.#close(windowId).finally(() => {
      this.#running = null
    })
    await this.#running
  }

  async #close(windowId?: string): Promise<void> {
    const windows = this.ports
      .getSession()
      .windows.filter(({ id }) => windowId === undefined || id === windowId)
    if (windowId !== undefined && windows.length === 0) return

    const decisions: Decision[] = []
    for (const { id } of windows) {
      const decision = await this.#decide(id)
      if (!decision) return
      decisions.push(decision)
    }
    for (let attempt = 1; attempt <= COMMIT_ATTEMPTS; attempt += 1) {
      const final = await this.#latestAgreed(decisions)
      if (!final) return
      const outcome = await this.ports.commit(final, windowId)
      if (outcome === 'committed') for (const { id } of final) this.ports.destroy(id)
      if (outcome !== 'outdated') return
    }
  }

  /** The windows as they are now; null when one has unsaved text that nobody decided about. */
  async #latestAgreed(decisions: readonly Decision[]): Promise<readonly WindowSnapshot[] | null> {
    const windows: WindowSnapshot[] = []
    for (const { window, discarded } of decisions) {
      const latest = await this.#capture(window.id)
      if (!latest || !unsavedDocuments(latest).every((document) => isAgreed(document, discarded))) return null
      windows.push(latest)
    }
    return windows
  }

  /** Null when the window has to stay open. */
  async #decide(windowId: string): Promise<Decision | null> {
    const window = await this.#capture(windowId)
    if (!window) return null
    const unsaved = unsavedDocuments(window)
    if (unsaved.length === 0) return { window, discarded: new Map() }
    switch (await this.ports.choose(window)) {
      case 'cancel':
        return null
      case 'discard':
        return { window, discarded: new Map(unsaved.map((document) => [document.id, revisionOf(document)])) }
      case 'save': {
        if ((await this.ports.save(window)) !== 'saved') return null
        const saved = await this.#capture(windowId)
        return saved && unsavedDocuments(saved).length === 0 ? { window: saved, discarded: new Map() } : null
      }
    }
  }

  async #capture(windowId: string): Promise<WindowSnapshot | null> {
    const window = await this.ports.checkpoint(windowId)
    if (window && window.id !== windowId) throw new Error('Close checkpoint belongs to another window')
    return window
  }
}

function revisionOf({ content }: DocumentSnapshot): number | null {
  return content.kind === 'recovery' ? content.contentRevision : null
}

function isAgreed(document: DocumentSnapshot, discarded: ReadonlyMap<string, number | null>): boolean {
  return discarded.get(document.id) === revisionOf(document)
}

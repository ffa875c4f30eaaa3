import { parse } from 'node:path'
import type { WindowSnapshot } from '#common/applicationState/records'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import type { DirtyRecoveryRecord } from '../records/recoveryRecord'
import type { RecoveryStore } from '../storage/stores'
import { wasSavedLater } from './documentRestoration'

interface RecoveredWindow {
  readonly snapshot: WindowSnapshot
  readonly records: readonly DirtyRecoveryRecord[]
}

/**
 * The outcome of offering an unsaved text to the tab of its file: there is no such tab; the tab took the text, which is
 * `stored` in its own record or only `shown`; or the tab has other unsaved text.
 */
export type Reopening = 'not-open' | 'stored' | 'shown' | 'occupied'

/** Unsaved text of windows that this start did not open. It waits, over any number of starts, until it is asked for. */
export class UnsavedElsewhere {
  #windowIds: readonly string[] = []

  constructor(private readonly recovery: RecoveryStore) {}

  /**
   * The titles of such documents. With `mayTidy`, end markers of windows that are not `open` are cleared away; as long as
   * the stored session may be an old one, it still needs them.
   */
  async search(open: ReadonlySet<string>, mayTidy: boolean): Promise<readonly string[]> {
    const found = new Map<string, readonly string[]>()
    const unavailable = (error: unknown) => log.warn('Recovery directory unavailable', error)
    const windowIds = await this.recovery.listWindows().catch(unavailable)
    for (const windowId of windowIds ?? []) {
      if (open.has(windowId)) continue
      try {
        const titles = (await this.#read(windowId, mayTidy)).map(({ document }) => document.title)
        if (titles.length > 0) found.set(windowId, titles)
        else if (mayTidy) await this.recovery.tidy(windowId)
      } catch (error) {
        unavailable(error)
      }
    }
    this.#windowIds = [...found.keys()]
    return [...found.values()].flat()
  }

  /**
   * The windows that were found, each made of `blank` and its unsaved documents. They no longer count as left over. No
   * file is opened twice: its newest text goes to the tab that has it already, and any other becomes an untitled
   * document.
   */
  async take(
    blank: WindowSnapshot,
    reopen: (record: DirtyRecoveryRecord) => Promise<Reopening>,
  ): Promise<readonly RecoveredWindow[]> {
    const windowIds = this.#windowIds
    this.#windowIds = []
    const found = (await Promise.all(windowIds.map((id) => this.#read(id)))).flat()
    const left: DirtyRecoveryRecord[] = []
    for (const record of found.sort((a, b) => b.updatedAtMs - a.updatedAtMs)) {
      const isSecond = left.some((other) => isSameFile(record, other))
      const outcome = isSecond ? 'occupied' : await reopen(record)
      if (outcome === 'stored') await this.#remove(record)
      if (outcome === 'not-open') left.push(record)
      if (outcome === 'occupied') left.push(asUntitled(record))
    }
    return windowIds.flatMap((id) => {
      const records = left.filter(({ ownerWindowId }) => ownerWindowId === id)
      const documents = records.map(({ document }) => document)
      const snapshot = { ...blank, id, documents, activeDocumentId: null }
      return records.length > 0 ? [{ records, snapshot }] : []
    })
  }

  async #remove({ ownerWindowId, documentId, contentRevision }: DirtyRecoveryRecord): Promise<void> {
    const origin = { ownerWindowId, documentId, contentRevision, updatedAtMs: Date.now() }
    await this.recovery.write({ ...origin, schemaVersion: 1, status: 'discarded' })
    await this.recovery.remove(ownerWindowId, documentId)
    await this.recovery.keepElsewhere(documentId, null)
  }

  /** A text that was saved over is not unsaved. */
  async #read(windowId: string, mayTidy = false): Promise<readonly DirtyRecoveryRecord[]> {
    const unsaved: DirtyRecoveryRecord[] = []
    for (const record of await this.recovery.readWindow(windowId)) {
      if (record.status !== 'dirty') continue
      if (!(await wasSavedLater(record))) unsaved.push(record)
      else if (mayTidy) await this.#remove(record)
    }
    return unsaved
  }
}

function isSameFile(...records: [DirtyRecoveryRecord, DirtyRecoveryRecord]): boolean {
  const [a, b] = records.map(({ document }) => document.resource)
  return a?.kind === 'file' && b?.kind === 'file' && a.location.key === b.location.key
}

function asUntitled(record: DirtyRecoveryRecord): DirtyRecoveryRecord {
  const { name } = parse(record.document.title)
  // It becomes the name of a file: nothing in it is written as for a notice.
  const title = t('session.recoveredTitle').replace('{name}', () => name)
  return {
    ...record,
    baseline: null,
    document: { ...record.document, title, resource: { kind: 'untitled' } },
  }
}

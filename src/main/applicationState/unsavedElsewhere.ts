import type { WindowSnapshot } from '../../common/applicationState/records'
import { log } from '../utils/logger'
import type { DirtyRecoveryRecord } from './recoveryRecord'
import type { RecoveryStore } from './storage'

export interface RecoveredWindow {
  readonly snapshot: WindowSnapshot
  readonly records: readonly DirtyRecoveryRecord[]
}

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
    try {
      for (const windowId of await this.recovery.listWindows()) {
        if (open.has(windowId)) continue
        const titles = (await this.#read(windowId)).map(({ document }) => document.title)
        if (titles.length > 0) found.set(windowId, titles)
        else if (mayTidy) await this.recovery.tidy(windowId)
      }
    } catch (error) {
      log.warn('Recovery directory unavailable', error)
    }
    this.#windowIds = [...found.keys()]
    return [...found.values()].flat()
  }

  /** The windows that were found, each made of `blank` and its unsaved documents. They are left over no more. */
  async take(blank: WindowSnapshot): Promise<readonly RecoveredWindow[]> {
    const windowIds = this.#windowIds
    this.#windowIds = []
    return Promise.all(
      windowIds.map(async (id) => {
        const records = await this.#read(id)
        const documents = records.map(({ document }) => document)
        return { records, snapshot: { ...blank, id, documents, activeDocumentId: null } }
      }),
    )
  }

  async #read(windowId: string): Promise<readonly DirtyRecoveryRecord[]> {
    const records = await this.recovery.readWindow(windowId)
    return records.filter((record) => record.status === 'dirty')
  }
}

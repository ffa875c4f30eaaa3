import { readdir, rename, rm, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { SerialQueue } from '@quirelle/primitives'
import { createEmptyApplicationState } from '#common/applicationState/defaults'
import type { ApplicationState } from '#common/applicationState/records'
import { disk, startingDisk } from '../../filesystem'
import { errorCode } from '../../filesystem/errors'
import { log } from '../../utils/logger'
import { parseApplicationState } from '../records/codec'
import { createStateId } from '../records/identity'
import { parseRecoveryRecord, type RecoveryRecord, type SavedRecord } from '../records/recoveryRecord'
import { validIdentity } from '../records/values'
import { AtomicJsonFile, type LoadResult, type ProtectedFileError, type StorageHooks } from './atomicJsonFile'
import { encodeState } from './stateEncoding'

/** The file that describes the session, its windows and the recent workspaces. It never holds a document's text. */
export class ApplicationStateStore {
  #file: AtomicJsonFile<ApplicationState>
  readonly #fallback = createEmptyApplicationState(createStateId(), Date.now())

  constructor(
    userDataPath: string,
    private readonly hooks?: StorageHooks,
  ) {
    this.#file = this.#open(join(userDataPath, 'state', 'application-state.json'))
  }

  load(): Promise<LoadResult<ApplicationState>> {
    return this.#file.load()
  }

  /** Renames a damaged file, so that it is kept and a new one can be written. Returns the new name. */
  async setDamagedAside(): Promise<string> {
    const { pathname } = this.#file
    const name = pathname.replace(/\.json$/, `-damaged-${Date.now()}.json`)
    await rename(pathname, name)
    this.#file = this.#open(pathname)
    return name
  }

  #open(pathname: string): AtomicJsonFile<ApplicationState> {
    return new AtomicJsonFile(pathname, parseApplicationState, () => this.#fallback, this.hooks, encodeState)
  }

  write(state: ApplicationState): Promise<void> {
    return this.#file.write(state)
  }
}

/** The recovery records: a folder for each window, in it a file for each document that has something to recover. */
export class RecoveryStore {
  readonly #folder: string
  readonly #files = new Map<string, AtomicJsonFile<RecoveryRecord, null>>()
  /** Orders the writes and removals of all records, since the last one to go takes its window's folder along. */
  readonly #queue = new SerialQueue()
  /** The end markers that lie elsewhere, by document id. */
  readonly #elsewhere = new Map<string, SavedRecord>()

  constructor(
    private readonly userDataPath: string,
    private readonly hooks?: StorageHooks,
  ) {
    this.#folder = join(userDataPath, 'recovery')
  }

  /** The windows that have a folder here, open or not. */
  async listWindows(): Promise<readonly string[]> {
    return (await namesIn(this.#folder)).filter(validIdentity)
  }

  /** The valid records of a window, by file name. Whatever else lies in its folder is left alone. */
  async readWindow(windowId: string): Promise<readonly RecoveryRecord[]> {
    const records: RecoveryRecord[] = []
    for (const name of await namesIn(this.#windowFolder(windowId))) {
      const documentId = name.replace(/\.json$/, '')
      if (documentId === name || !validIdentity(documentId)) continue
      const result = await this.#file(windowId, documentId).load()
      if (result.status === 'loaded') records.push(await this.#withLaterMarker(result.value))
    }
    return records
  }

  /** Why the record of a document cannot be read; null when there is none, or a valid one. */
  async findFailure(windowId: string, documentId: string): Promise<ProtectedFileError | null> {
    const file = this.#file(windowId, documentId)
    await file.load()
    return file.protection
  }

  /** After a save, the text of the present record `isObsolete`: it must not come back over what is in the file. */
  async write(record: RecoveryRecord, isObsolete = false): Promise<void> {
    const checked = parseRecoveryRecord(record)
    const file = this.#file(checked.ownerWindowId, checked.documentId)
    await this.#queue.run(() => file.write(checked, { isObsolete }))
  }

  /** Deletes an end marker. A record that holds unsaved text is refused. */
  async remove(windowId: string, documentId: string): Promise<void> {
    const file = this.#file(windowId, documentId)
    await this.#queue.run(async () => {
      await file.remove((record) => {
        if (record.status === 'dirty') throw new Error('Cannot delete a dirty recovery record')
      })
      await removeIfEmpty(this.#windowFolder(windowId))
    })
  }

  /**
   * Keeps the end marker of a record that cannot be replaced where the next start finds it: the record would bring back an
   * older text than the file has. Null when none is needed any more.
   */
  async keepElsewhere(documentId: string, marker: SavedRecord | null): Promise<void> {
    const kept = this.#elsewhere.get(documentId)
    if (marker ? isDeepStrictEqual(kept?.document, marker.document) : !kept) return
    try {
      if (marker) {
        this.#elsewhere.set(documentId, marker)
        await disk.writeMarker(this.userDataPath, documentId, JSON.stringify(marker))
      } else {
        this.#elsewhere.delete(documentId)
        await disk.removeMarker(this.userDataPath, documentId)
      }
    } catch (error) {
      log.warn('An end marker could not be kept elsewhere', error)
    }
  }

  async #withLaterMarker(record: RecoveryRecord): Promise<RecoveryRecord> {
    if (record.status !== 'dirty') return record
    const { documentId, contentRevision, updatedAtMs } = record
    try {
      const text = await startingDisk.readMarker(this.userDataPath, documentId)
      const marker = text === null ? null : parseRecoveryRecord(JSON.parse(text))
      if (marker?.status !== 'saved' || marker.documentId !== documentId) return record
      this.#elsewhere.set(documentId, marker)
      // Revisions begin anew with a clean document, and a record may be newer than a marker that was left behind.
      const isLater = marker.contentRevision >= contentRevision && marker.updatedAtMs > updatedAtMs
      return isLater ? { ...record, laterMarker: marker } : record
    } catch (error) {
      log.warn('An end marker elsewhere cannot be read', error)
      return record
    }
  }

  /** Removes what a permanently closed window left, except unsaved text and files that are not ours. */
  async tidy(windowId: string): Promise<void> {
    for (const record of await this.readWindow(windowId)) {
      if (record.status !== 'dirty') await this.remove(windowId, record.documentId)
    }
    const folder = this.#windowFolder(windowId)
    for (const name of await namesIn(folder)) {
      if (name.endsWith('.json.tmp')) await rm(join(folder, name), { force: true })
    }
    await removeIfEmpty(folder)
  }

  #windowFolder(windowId: string): string {
    if (!validIdentity(windowId)) throw new Error('Invalid recovery identity')
    return join(this.#folder, windowId)
  }

  #file(windowId: string, documentId: string): AtomicJsonFile<RecoveryRecord, null> {
    const folder = this.#windowFolder(windowId)
    if (!validIdentity(documentId)) throw new Error('Invalid recovery identity')
    const path = join(folder, `${documentId}.json`)
    const known = this.#files.get(path)
    // A disk that was away may be back; damaged content stays damaged.
    if (known && known.protection?.reason !== 'unreadable') return known
    const parse = (value: unknown) => {
      const record = parseRecoveryRecord(value)
      if (record.ownerWindowId === windowId && record.documentId === documentId) return record
      throw new Error('Invalid recovery file ownership')
    }
    const file = new AtomicJsonFile<RecoveryRecord, null>(path, parse, () => null, this.hooks)
    this.#files.set(path, file)
    return file
  }
}

async function namesIn(folder: string): Promise<readonly string[]> {
  try {
    return (await readdir(folder)).sort()
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return []
    throw error
  }
}

async function removeIfEmpty(folder: string): Promise<void> {
  try {
    await rmdir(folder)
  } catch (error) {
    if (!['ENOENT', 'ENOTEMPTY', 'EEXIST'].includes(errorCode(error) ?? '')) throw error
  }
}

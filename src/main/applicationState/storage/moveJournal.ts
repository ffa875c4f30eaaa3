import { join } from 'node:path'
import type { WindowSnapshot } from '#common/applicationState/records'
import { startingDisk as disk } from '../../filesystem'
import { movedPath, type ResourceMove } from '../documents/resourceMove'
import { location, version } from '../records/codec'
import { AtomicJsonFile } from './atomicJsonFile'

/**
 * Records the move that a window is about to make. The file system and the session cannot change atomically together:
 * when the application is killed between the two, the next start finds here where the documents went.
 */
export class MoveJournal {
  constructor(private readonly userDataPath: string) {}

  /** A note that cannot be written stops no move. */
  async begin(windowId: string, move: ResourceMove): Promise<void> {
    await this.#file(windowId)
      .write({ ...move, schemaVersion: 1 })
      .catch(() => {})
  }

  async end(windowId: string): Promise<void> {
    await this.#file(windowId)
      .remove(() => {})
      .catch(() => {})
  }

  /** A stored window with its documents where their files are now. */
  async follow(window: WindowSnapshot): Promise<WindowSnapshot> {
    const { value: move } = await this.#file(window.id).load()
    if (!move) return window
    const followed = window.documents.map(async (document) => {
      const { resource } = document
      if (resource.kind !== 'file' || (await disk.exists(resource.location.path))) return document
      const moved = movedPath(resource.location, move)
      if (moved === null || !(await disk.exists(moved))) return document
      return { ...document, resource: { ...resource, location: await disk.locate(moved) } }
    })
    // A disk that does not respond has its documents where they were.
    return { ...window, documents: await Promise.all(followed).catch(() => window.documents) }
  }

  #file(windowId: string): AtomicJsonFile<JournalEntry, null> {
    const path = join(this.userDataPath, 'state', `move-${windowId}.json`)
    return new AtomicJsonFile(path, parseEntry, () => null)
  }
}

type JournalEntry = ResourceMove & { readonly schemaVersion: 1 }

function parseEntry(value: unknown): JournalEntry {
  const entry = version(value)
  const source = location(entry.source)
  const destination = location(entry.destination)
  if (!source || !destination) throw new Error('Invalid move')
  return { schemaVersion: 1, source, destination }
}

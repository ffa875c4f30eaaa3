/*
 * Keeps the recently used paths in a JSON file and finds out which of them still exist. Every
 * public method passes a function from the old list to the new one to `#change`, which reads the
 * file, stores the result, examines each path and then stores the list again without the deleted
 * ones. The queue lets one such run finish before the next begins, so no run overwrites what
 * another has just stored.
 */
import { mkdir, readFile } from 'node:fs/promises'
import { dirname, sep } from 'node:path'
import { SerialQueue } from '@quirelle/primitives'
import type { RecentDocument } from '#common/channels/menus'
import { type ResourceMove, relocateResourcePath } from '../applicationState/documents/resourceMove'
import { writeAtomically } from '../diskProgram/atomicWrite'
import { patientDisk } from '../filesystem'
import { isMissing } from '../filesystem/errors'
import { log } from '../utils/logger'

/** An entry that is "unavailable" is not listed but kept: it returns with its disk. */
type EntryKind = 'file' | 'folder' | 'unavailable' | 'deleted'

/** Where removable and network volumes are mounted. */
const VOLUME_CONTAINERS = ['/Volumes', '/media', '/run/media', '/mnt']

/** How long a disk may take to respond for one entry. */
const PATIENCE_MS = 1000
/** Each request to a dead disk is held up until that responds. */
const MOST_UNANSWERED = 2

/** The files and folders that were opened or saved, newest first. Operations run in turn, and none rejects. */
export class RecentDocumentsStore {
  readonly #storagePath: string
  readonly #queue = new SerialQueue()
  /** Paths whose disk has not responded yet. */
  readonly #unanswered = new Set<string>()
  /**
   * The findings of the previous run, used in place of an answer while too many requests are open.
   */
  #lastKinds = new Map<string, EntryKind>()

  constructor(storagePath: string) {
    this.#storagePath = storagePath
  }

  /**
   * Even a read can rewrite the file, because deleted entries are dropped on the way.
   */
  read(): Promise<RecentDocument[]> {
    return this.#change((paths) => paths)
  }

  add(pathname: string): Promise<RecentDocument[]> {
    return this.#change((paths) => [pathname, ...paths], pathname)
  }

  remove(pathname: string): Promise<RecentDocument[]> {
    return this.#change((paths) => paths.filter((path) => path !== pathname))
  }

  relocate(move: ResourceMove): Promise<RecentDocument[]> {
    return this.#change((paths) => paths.map((path) => relocateResourcePath(path, move) ?? path))
  }

  clear(): Promise<RecentDocument[]> {
    return this.#change(() => [])
  }

  /** The change is written before the entries are examined, which can take long. */
  #change(
    change: (paths: readonly string[]) => readonly string[],
    added?: string,
  ): Promise<RecentDocument[]> {
    return this.#queue.run(async () => {
      const stored = await this.#readPaths()
      // A set keeps the first of equal paths, so adding `a` to `b, a` gives `a, b`: the entry
      // moves to the front.
      const paths = [...new Set(change(stored))].filter(Boolean)
      await this.#write(stored, paths)
      const kinds = new Map<string, EntryKind>()
      // One at a time, so that a request left open by one path is known before the next is
      // examined. All at once, they would pass the limit together.
      for (const path of paths) kinds.set(path, await this.#examine(path, path === added))
      this.#lastKinds = kinds
      // Unavailable entries stay in the file though they are not returned. The added path stays
      // whatever was found.
      await this.#write(
        paths,
        paths.filter((path) => path === added || kinds.get(path) !== 'deleted'),
      )
      return [...kinds].flatMap(([pathname, kind]) =>
        kind === 'file' || kind === 'folder' ? { pathname, isDirectory: kind === 'folder' } : [],
      )
    })
  }

  async #examine(path: string, isInUse: boolean): Promise<EntryKind> {
    // A path just added skips both shortcuts and is asked about in any case.
    if (!isInUse) {
      // While `/x/one/a.md` is unanswered, `/x/one/b.md` is not asked about. The separator keeps
      // `/x/one2/c.md` out of this.
      if ([...this.#unanswered].some((other) => path.startsWith(dirname(other) + sep))) return 'unavailable'
      if (this.#unanswered.size >= MOST_UNANSWERED) return this.#lastKinds.get(path) ?? 'unavailable'
    }
    this.#unanswered.add(path)
    return new Promise((resolve) => {
      const patience = setTimeout(resolve, PATIENCE_MS, 'unavailable')
      kindOf(path).then((kind) => {
        clearTimeout(patience)
        // Also reached when the answer comes after the timeout. Resolving again then has no
        // effect, but the folder can be asked about once more.
        this.#unanswered.delete(path)
        resolve(kind)
      })
    })
  }

  async #readPaths(): Promise<readonly string[]> {
    try {
      const stored: unknown = JSON.parse(await readFile(this.#storagePath, 'utf8'))
      return Array.isArray(stored) ? stored.filter((entry) => typeof entry === 'string') : []
    } catch (error) {
      // A missing file is normal and just means an empty list; other failures are logged and give
      // an empty list too.
      if (!isMissing(error)) log.error('Error while reading recently used documents:', error)
      return []
    }
  }

  async #write(before: readonly string[], paths: readonly string[]): Promise<void> {
    if (paths.length === before.length && paths.every((path, index) => path === before[index])) return
    try {
      await mkdir(dirname(this.#storagePath), { recursive: true })
      await writeAtomically(this.#storagePath, [Buffer.from(JSON.stringify(paths, null, 2))])
    } catch (error) {
      log.error('Error while saving recently used documents:', error)
    }
  }
}

async function kindOf(path: string): Promise<EntryKind> {
  try {
    const status = await patientDisk().readStatus(path)
    if (status.isDirectory) return 'folder'
    return status.isFile ? 'file' : 'deleted'
  } catch (error) {
    if (!isMissing(error) || isVolumeRootPath(path)) return 'unavailable'
    // A file missing from an existing folder was deleted. If the folder is missing too, its disk
    // may be away, so the entry is kept.
    const parent = await patientDisk()
      .readStatus(dirname(path))
      .catch(() => null)
    return parent?.isDirectory ? 'deleted' : 'unavailable'
  }
}

/**
 * Covers two levels below a container: `/mnt/disk` by its parent, `/mnt/disk/a.md` by its
 * grandparent, but not `/mnt/disk/x/a.md`.
 */
function isVolumeRootPath(path: string): boolean {
  const parent = dirname(path)
  return VOLUME_CONTAINERS.includes(parent) || VOLUME_CONTAINERS.includes(dirname(parent))
}

import { type FSWatcher, lstat, type Stats, stat, watch } from 'node:fs'
import { opendir, realpath } from 'node:fs/promises'
import * as paths from 'node:path'
import { basename, dirname, join, sep } from 'node:path'
import { promisify } from 'node:util'
import { containsPath, isNameLost } from '#common/filesystem/paths'
import { errorCode, isMissing } from '../filesystem/errors'
import { isTemporaryName } from './temporary'

/** Callbacks cost half of what the file system's own promises do, and there is one for every file of a project. */
const readOwnStatus = promisify(lstat)
const readStatus = promisify(stat)

const FOLDERS_AT_ONCE = 2
const ENTRIES_AT_ONCE = 64
/** A page takes a batch in one task, for which a key press has to wait. */
const EVENTS_AT_ONCE = 200
/** Changes come in bursts, and a file that is written all the time need not be reported as often. */
const BURST_MS = 30
const POLLING_INTERVAL_MS = 1000
/** Polling rests this many times as long as it works. */
const POLLING_REST = 10
const MOUNT_CHECK_MS = 2000

/** What a search reads in each folder, and in the folders above. */
const IGNORE_FILES = ['.gitignore', '.ignore', '.rgignore']
/** In bytes. */
const LARGEST_IGNORE_FILE = 1024 ** 2

/** Windows cannot rename a folder while one below it is watched, so there only the root is watched, recursively. */
const WATCHES_WHOLE_TREE = process.platform === 'win32'

export type FolderEvent =
  | { readonly type: 'add' | 'change'; readonly path: string; readonly stats: Stats }
  | { readonly type: 'unlink' | 'addDir' | 'unlinkDir'; readonly path: string }

interface FolderWatchOptions {
  /** Looks at everything again and again, for file systems that do not report changes. */
  readonly polling: boolean
  ignores(path: string, isFolder: boolean): boolean
  /** A folder comes before what it holds, and goes after it. */
  onEvents(events: readonly FolderEvent[]): void
  /** Something is there whose name cannot be read, and so neither can the thing itself. */
  onLostName(path: string): void
  /** All that was there at the start has been reported, or an ignore file has become another kind of file. */
  onReady(): void
  /** The watched folder itself is gone or was never there, and the watch has ended. */
  onRootRemoved(): void
  onError(error: unknown): void
}

/** These identify a changed file, and another file under the same name. */
type FileMark = Pick<Stats, 'ino' | 'mtimeMs' | 'size'>

class Folder {
  readonly entries = new Map<string, FileMark | Folder>()
  /** Names that have to be looked at. */
  readonly pending = new Set<string>()
  mustBeListed = true
  isBusy = false
  isGone = false
  watcher: FSWatcher | null = null

  constructor(
    readonly path: string,
    /** With every link resolved. */
    readonly realPath: string,
    readonly inode: number,
    readonly parent: Folder | null,
    /** A link to a folder that is read elsewhere: this one stays empty. */
    readonly isRepeated = false,
  ) {}
}

/** What a program that goes through a watched folder by itself has to know. */
export interface FolderTraps {
  /** Links that lead to what it finds in another way too, or back to where it came from. */
  readonly links: readonly string[]
  /** Others may be pipes, or lead to a file that has no end. */
  readonly hasOrdinaryIgnoreFiles: boolean
}

/**
 * Reports the files and folders below a folder: first all that are there, then every change. What the system reports is
 * only a hint where to look; what counts is the difference between what is there and what was reported last.
 *
 * A folder is read once, where it really is or at the first link from outside: links that lead to one another would make
 * a tree without end out of a few folders.
 */
export class FolderWatch {
  readonly #options: FolderWatchOptions
  readonly #queue = new Set<Folder>()
  /** Folders with changes, waiting for the burst to end. */
  readonly #noticed = new Set<Folder>()
  #root: Folder | null = null
  #rootDevice: number | undefined
  /** The folders that are read, by their real paths. */
  readonly #read = new Map<string, Folder>()
  readonly #repeated = new Set<Folder>()
  readonly #strangeIgnoreFiles = new Set<string>()
  #events: FolderEvent[] = []
  #busyFolders = 0
  #timer: NodeJS.Timeout | null = null
  #mountCheck: NodeJS.Timeout | undefined
  #roundStart = performance.now()
  #isReady = false
  #isClosed = false
  #canWatch = true

  constructor(path: string, options: FolderWatchOptions) {
    this.#options = options
    this.#start(path).catch((error) => {
      if (this.#isClosed) return
      this.close()
      options.onRootRemoved()
      options.onError(error)
    })
  }

  /** Null until all has been read. */
  get traps(): FolderTraps | null {
    if (!this.#isReady) return null
    return {
      links: Array.from(this.#repeated, ({ path }) => path),
      hasOrdinaryIgnoreFiles: this.#strangeIgnoreFiles.size === 0,
    }
  }

  /** What is mounted over the watched folder is not reported by it. */
  lookAnew(): void {
    if (this.#root && !this.#options.polling) this.#enqueue([this.#root])
  }

  close(): void {
    this.#isClosed = true
    this.#queue.clear()
    if (this.#timer) clearTimeout(this.#timer)
    clearTimeout(this.#mountCheck)
    if (this.#root) this.#stopWatching(this.#root)
  }

  async #start(path: string): Promise<void> {
    const [realPath, stats] = await Promise.all([realpath(path), readStatus(path)])
    this.#root = new Folder(path, realPath, stats.ino, null)
    this.#rootDevice = stats.dev
    this.#read.set(realPath, this.#root)
    for (let folder = realPath; folder !== dirname(folder); folder = dirname(folder))
      for (const name of IGNORE_FILES) {
        const file = join(dirname(folder), name)
        this.#judgeIgnoreFile(file, await examine(file))
      }
    this.#enqueue([this.#root])
  }

  #enqueue(folders: Iterable<Folder>): void {
    for (const folder of folders) this.#queue.add(folder)
    this.#work()
  }

  #work(): void {
    if (this.#isClosed) return
    for (const folder of this.#queue) {
      if (this.#busyFolders === FOLDERS_AT_ONCE) return
      if (folder.isBusy) continue
      this.#queue.delete(folder)
      folder.isBusy = true
      this.#busyFolders += 1
      this.#lookThrough(folder)
        .catch((error) => this.#fail(error))
        .finally(() => {
          folder.isBusy = false
          this.#busyFolders -= 1
          this.#work()
        })
    }
    if (this.#busyFolders === 0) this.#endRound()
  }

  #endRound(): void {
    this.#report()
    if (!this.#isReady) {
      this.#isReady = true
      this.#options.onReady()
    }
    if (this.#isClosed) return
    clearTimeout(this.#mountCheck)
    // It may be the place of a disk that is still to be mounted.
    if (this.#root?.entries.size === 0)
      this.#mountCheck = setTimeout(() => this.lookAnew(), MOUNT_CHECK_MS).unref()
    if (!this.#options.polling) return
    const rest = Math.max(POLLING_INTERVAL_MS, (performance.now() - this.#roundStart) * POLLING_REST)
    this.#timer = setTimeout(() => this.#poll(), rest)
  }

  #poll(): void {
    this.#roundStart = performance.now()
    const all: Folder[] = []
    const collect = (folder: Folder) => {
      folder.mustBeListed = true
      all.push(folder)
      for (const entry of folder.entries.values()) if (entry instanceof Folder) collect(entry)
    }
    if (this.#root) collect(this.#root)
    this.#enqueue(all)
  }

  async #lookThrough(folder: Folder): Promise<void> {
    if (folder.isRepeated) return
    if (!folder.parent && !(await isStillThere(folder, this.#rootDevice))) return this.#endWithRoot(folder)
    if (folder.mustBeListed) await this.#list(folder)
    const names = [...folder.pending]
    folder.pending.clear()
    for (let start = 0; start < names.length; start += ENTRIES_AT_ONCE) {
      const some = names.slice(start, start + ENTRIES_AT_ONCE)
      const found = await Promise.all(some.map((name) => examine(join(folder.path, name))))
      if (folder.isGone || this.#isClosed) return
      for (const [index, name] of some.entries()) this.#compare(folder, name, found[index])
      if (this.#events.length >= EVENTS_AT_ONCE) this.#report()
    }
  }

  async #list(folder: Folder): Promise<void> {
    folder.mustBeListed = false
    // Before the names are read, so that nothing can come between.
    this.#watch(folder)
    for (const name of folder.entries.keys()) folder.pending.add(name)
    try {
      for await (const entry of await opendir(folder.path, { bufferSize: ENTRIES_AT_ONCE })) {
        const isPlainFile = entry.isFile() && !IGNORE_FILES.includes(entry.name)
        if (!isPlainFile || !this.#ignores(join(folder.path, entry.name), false))
          folder.pending.add(entry.name)
      }
    } catch (error) {
      if (!folder.parent) throw error
      // One that cannot be read is shown empty.
      if (!isMissing(error)) return
    }
    if (!(await isStillThere(folder))) this.#distrust(folder)
  }

  /**
   * What was read and is watched may be another folder, which stood there for a moment. Not even the inode shows that:
   * a new folder may get that of one that was just deleted.
   */
  #distrust(folder: Folder): void {
    folder.watcher?.close()
    folder.watcher = null
    folder.mustBeListed = true
    if (folder.parent) this.#notice(folder.parent, basename(folder.path))
    else this.#notice(folder, null)
  }

  /** Brings one entry up to date with what was found under its name. */
  #compare(folder: Folder, name: string, found: Found | undefined): void {
    if (!found) return
    const path = join(folder.path, name)
    const known = folder.entries.get(name)
    if (!found.stats && !known && isNameLost(name)) this.#options.onLostName(path)
    if (IGNORE_FILES.includes(name)) this.#judgeIgnoreFile(path, found)
    const stats = found.stats && !this.#ignores(path, found.stats.isDirectory()) ? found.stats : null
    const realPath = found.linkedPath ?? join(folder.realPath, name)
    const isRepeated =
      stats?.isDirectory() === true && this.#isReadElsewhere(path, realPath, found.linkedPath !== undefined)
    if (known instanceof Folder) {
      if (stats?.isDirectory() && stats.ino === known.inode && isRepeated === known.isRepeated) {
        if (known.mustBeListed) this.#queue.add(known)
        return
      }
      this.#remove(folder, name)
    } else if (known && !stats?.isFile()) {
      this.#remove(folder, name)
    }
    if (stats?.isDirectory()) {
      const child = new Folder(path, realPath, stats.ino, folder, isRepeated)
      folder.entries.set(name, child)
      this.#events.push({ type: 'addDir', path })
      if (isRepeated) {
        this.#repeated.add(child)
      } else {
        this.#read.set(realPath, child)
        this.#queue.add(child)
      }
    } else if (stats?.isFile()) {
      const { ino, mtimeMs, size } = stats
      folder.entries.set(name, { ino, mtimeMs, size })
      if (!known || known instanceof Folder) this.#events.push({ type: 'add', path, stats })
      else if (known.ino !== ino || known.mtimeMs !== mtimeMs || known.size !== size) {
        this.#events.push({ type: 'change', path, stats })
      }
    }
  }

  #judgeIgnoreFile(path: string, found: Found | undefined): void {
    const { size } = this.#strangeIgnoreFiles
    const { stats = null, isLink = false } = found ?? {}
    if (stats && (isLink || !stats.isFile() || stats.size > LARGEST_IGNORE_FILE))
      this.#strangeIgnoreFiles.add(path)
    else this.#strangeIgnoreFiles.delete(path)
    if (this.#isReady && this.#strangeIgnoreFiles.size !== size) this.#options.onReady()
  }

  #isReadElsewhere(path: string, realPath: string, isLink: boolean): boolean {
    const root = this.#root?.realPath ?? ''
    if (isLink && (containsPath(paths, root, realPath) || containsPath(paths, realPath, root))) return true
    // From there every program finds ways of its own to all folders.
    if (isLink && containsPath(paths, '/proc', realPath)) return true
    const reading = this.#read.get(realPath)
    return reading !== undefined && reading.path !== path
  }

  #remove(folder: Folder, name: string): void {
    const known = folder.entries.get(name)
    const path = join(folder.path, name)
    folder.entries.delete(name)
    if (known instanceof Folder) {
      this.#removeContents(known)
      this.#events.push({ type: 'unlinkDir', path })
    } else {
      this.#events.push({ type: 'unlink', path })
    }
  }

  #removeContents(folder: Folder): void {
    for (const name of [...folder.entries.keys()]) this.#remove(folder, name)
    for (const name of IGNORE_FILES) this.#strangeIgnoreFiles.delete(join(folder.path, name))
    folder.isGone = true
    folder.watcher?.close()
    this.#queue.delete(folder)
    this.#repeated.delete(folder)
    if (this.#read.get(folder.realPath) !== folder) return
    this.#read.delete(folder.realPath)
    for (const { realPath, path, parent } of this.#repeated)
      if (realPath === folder.realPath && parent) this.#notice(parent, basename(path))
  }

  #endWithRoot(root: Folder): void {
    this.#removeContents(root)
    this.#report()
    if (this.#isClosed) return
    this.close()
    this.#options.onRootRemoved()
  }

  #watch(folder: Folder): void {
    const isCovered = folder.watcher || (WATCHES_WHOLE_TREE && folder.parent)
    if (this.#options.polling || isCovered || !this.#canWatch || folder.isGone || this.#isClosed) return
    try {
      folder.watcher = watch(folder.path, { recursive: WATCHES_WHOLE_TREE }, (_, name) => {
        // An event with the folder's own name: it has been moved or deleted, and the watch may have gone with it.
        if (name === basename(folder.path)) this.#distrust(folder)
        else this.#notice(folder, name)
      })
      folder.watcher.on('error', () => this.#notice(folder, null))
    } catch (error) {
      // The listing that follows deals with a folder that is gone or unreadable.
      if (['ENOENT', 'ENOTDIR', 'EACCES', 'EPERM'].includes(errorCode(error) ?? '')) return
      this.#canWatch = false
      this.#fail(error)
    }
  }

  /** Something happened to an entry of the folder, or, without a name, to any of them. */
  #notice(folder: Folder, relativePath: string | null): void {
    const names = relativePath?.split(sep) ?? []
    let nearest = folder
    while (names.length > 1) {
      const entry = nearest.entries.get(names[0] ?? '')
      if (!(entry instanceof Folder)) break
      nearest = entry
      names.shift()
    }
    const [name] = names
    if (name === undefined) nearest.mustBeListed = true
    else nearest.pending.add(name)
    this.#noticed.add(nearest)
    this.#timer ??= setTimeout(() => this.#endBurst(), BURST_MS)
  }

  #endBurst(): void {
    this.#timer = null
    const noticed = [...this.#noticed].filter((folder) => !folder.isGone)
    this.#noticed.clear()
    this.#enqueue(noticed)
  }

  #ignores(path: string, isFolder: boolean): boolean {
    return isTemporaryName(path.slice(path.lastIndexOf(sep) + 1)) || this.#options.ignores(path, isFolder)
  }

  #report(): void {
    const events = this.#events
    this.#events = []
    // A large folder that vanishes is as many events at once, and would hold up the page that takes them.
    for (let start = 0; start < events.length && !this.#isClosed; start += 2 * EVENTS_AT_ONCE) {
      this.#options.onEvents(events.slice(start, start + 2 * EVENTS_AT_ONCE))
    }
  }

  #fail(error: unknown): void {
    if (!this.#isClosed) this.#options.onError(error)
  }

  #stopWatching(folder: Folder): void {
    folder.watcher?.close()
    for (const entry of folder.entries.values()) if (entry instanceof Folder) this.#stopWatching(entry)
  }
}

interface Found {
  /** Of what a link leads to. Null when nothing is there. */
  readonly stats: Stats | null
  readonly isLink?: true
  /** The real path of a linked folder. */
  readonly linkedPath?: string
}

/** Undefined when nothing can be learned about the path at the moment: it counts as unchanged. */
async function examine(path: string): Promise<Found | undefined> {
  try {
    const own = await readOwnStatus(path)
    if (!own.isSymbolicLink()) return { stats: own }
    const stats = await readStatus(path)
    return stats.isDirectory()
      ? { stats, isLink: true, linkedPath: await realpath(path) }
      : { stats, isLink: true }
  } catch (error) {
    return isMissing(error) ? { stats: null } : undefined
  }
}

async function isStillThere({ path, inode }: Folder, device?: number): Promise<boolean> {
  try {
    const { ino, dev } = await readStatus(path)
    return ino === inode && (device === undefined || dev === device)
  } catch (error) {
    return !isMissing(error)
  }
}

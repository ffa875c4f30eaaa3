import { type FSWatcher, type Stats, watch } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { errorCode, isMissing } from '../filesystem/errors'

/** How long a file must stay the same before it counts as written. */
const WATCHER_STABILITY_THRESHOLD = 1000
const STABILITY_CHECK_MS = 150
/** Some programs save by deleting a file and writing it anew. */
const DELETION_GRACE_MS = 100
const POLLING_INTERVAL_MS = 1000
const RETURN_CHECK_MS = 2000

export type FileEvent =
  | { readonly type: 'add' | 'change' }
  /** The file is deleted, or out of reach with its disk. */
  | { readonly type: 'unlink'; readonly isDiskGone: boolean }

interface FileWatchOptions {
  /** Looks at the file again and again, for file systems that do not report changes. */
  readonly polling: boolean
  /** The file as far as it is known; null when it was missing. What has happened since is reported. */
  readonly before: FileVersion | null
  onEvent(event: FileEvent): void
  onError(error: unknown): void
}

/** Two versions can have the same time: the clocks of some disks count whole seconds. */
export type FileVersion = Pick<Stats, 'mtimeMs' | 'size'>
type FileMark = FileVersion & Pick<Stats, 'ino'> & Partial<Pick<Stats, 'dev'>>

/**
 * Reports when one file is changed, deleted or made, but not that it is there at the start. It is the folders around the
 * file that are watched: programs replace files rather than write into them, and a watch on the file would go with it.
 */
export class FileWatch {
  readonly #path: string
  readonly #options: FileWatchOptions
  readonly #watchers = new Map<string, FSWatcher>()
  readonly #polling: NodeJS.Timeout | null
  #returnCheck: NodeJS.Timeout | undefined
  /** The names that matter in the watched folders, in lower case: the file and the folders on the way to it. */
  #names: readonly string[] = []
  /** The file as it was reported last; null when it is missing. */
  #known: FileMark | null = null
  #isBusy = true
  #mustLookAgain = false
  #heldDeletions = 0
  #isClosed = false

  constructor(path: string, options: FileWatchOptions) {
    this.#path = path
    this.#options = options
    this.#polling = options.polling ? setInterval(() => this.#look(), POLLING_INTERVAL_MS) : null
    this.#start().catch(options.onError)
  }

  get isClosed(): boolean {
    return this.#isClosed
  }

  close(): void {
    this.#isClosed = true
    if (this.#polling) clearInterval(this.#polling)
    clearTimeout(this.#returnCheck)
    for (const watcher of this.#watchers.values()) watcher.close()
  }

  /** What is mounted over the watched folders is not reported by them. */
  lookAnew(): void {
    for (const watched of this.#watchers.keys()) this.#forget(watched)
    this.#look()
  }

  /**
   * While a move is under way, the file's absence means nothing. The returned function ends this: after a move
   * that succeeded the file is not missed; after one that failed its absence is reported at once.
   */
  holdDeletion(): (hasMoved: boolean) => Promise<void> {
    this.#heldDeletions += 1
    return async (hasMoved) => {
      const mark = await readMark(this.#path)
      this.#heldDeletions -= 1
      if (mark !== null || !this.#known) return
      this.#known = null
      if (!hasMoved) this.#options.onEvent({ type: 'unlink', isDiskGone: false })
    }
  }

  async #start(): Promise<void> {
    const mark = await readMark(this.#path)
    const { before } = this.#options
    const isAsKnown = mark === undefined || (mark?.mtimeMs === before?.mtimeMs && mark?.size === before?.size)
    if (before) this.#known = isAsKnown ? (mark ?? null) : { ino: 0, mtimeMs: 0, size: 0 }
    this.#isBusy = false
    // Sets up the watching, and finds what has happened until then.
    this.#look()
  }

  #look(): void {
    this.#mustLookAgain = true
    if (this.#isBusy || this.#isClosed) return
    this.#isBusy = true
    this.#compare()
      .catch(this.#options.onError)
      .finally(() => {
        this.#isBusy = false
        if (this.#mustLookAgain) this.#look()
        else if (!this.#known) this.#awaitReturn()
      })
  }

  /** A disk that is mounted lies over the folders that are watched, and none of them reports it. */
  #awaitReturn(): void {
    if (this.#options.polling || this.#isClosed) return
    clearTimeout(this.#returnCheck)
    this.#returnCheck = setTimeout(async () => {
      if (await readMark(this.#path)) this.lookAnew()
      else this.#awaitReturn()
    }, RETURN_CHECK_MS).unref()
  }

  /** A disk that is mounted again at once lies over what is watched by then. */
  #lookTwice(): void {
    this.lookAnew()
    clearTimeout(this.#returnCheck)
    this.#returnCheck = setTimeout(() => this.#isClosed || this.lookAnew(), RETURN_CHECK_MS).unref()
  }

  async #compare(): Promise<void> {
    this.#mustLookAgain = false
    await this.#watchAround()
    const mark = await this.#settledMark()
    // Undefined: nothing can be learned about the file at the moment.
    if (this.#isClosed || mark === undefined || isSame(mark, this.#known)) return
    if (!mark && this.#heldDeletions > 0) return
    const disk = this.#known?.dev
    const event: FileEvent = mark
      ? { type: this.#known ? 'change' : 'add' }
      : { type: 'unlink', isDiskGone: disk !== undefined && disk !== (await diskAbove(this.#path)) }
    this.#known = mark
    this.#options.onEvent(event)
  }

  /** The file once it has stayed the same for long enough. */
  async #settledMark(): Promise<FileMark | null | undefined> {
    let mark = await readMark(this.#path)
    if (mark === undefined || isSame(mark, this.#known)) return mark
    let unchangedSince = performance.now()
    while (!this.#isClosed) {
      await wait(mark === null ? DELETION_GRACE_MS : STABILITY_CHECK_MS)
      const next = await readMark(this.#path)
      if (next === undefined) return next
      const threshold = next === null ? DELETION_GRACE_MS : WATCHER_STABILITY_THRESHOLD
      if (!isSame(next, mark)) unchangedSince = performance.now()
      else if (performance.now() - unchangedSince >= threshold) return next
      mark = next
    }
    return undefined
  }

  /** Watches all folders on the way to the file and to the one it leads to, as far as they are there. */
  async #watchAround(): Promise<void> {
    if (this.#options.polling) return
    const real = await realpath(this.#path).catch(() => this.#path)
    const ways = [this.#path, real].flatMap(wayTo)
    this.#names = ways.map((path) => basename(path).toLowerCase())
    const folders = new Set(ways.map((path) => dirname(path)))
    for (const folder of this.#watchers.keys()) if (!folders.has(folder)) this.#forget(folder)
    // From the top, so that a folder that comes meanwhile is either there or noticed.
    for (const folder of folders) if (!this.#watchers.has(folder)) this.#tryToWatch(folder)
  }

  #tryToWatch(folder: string): void {
    try {
      if (!this.#isClosed) this.#watch(folder)
    } catch (error) {
      // What is missing is noticed by the folder above when it comes. A folder that we may not read reports nothing.
      if (!isMissing(error) && !['EACCES', 'EPERM'].includes(errorCode(error) ?? '')) throw error
    }
  }

  #watch(folder: string): void {
    const watcher = watch(folder, (_, changed) => {
      if (changed === null || changed === basename(this.#path)) this.#look()
      // A folder on the way has come or gone, and the watches below it may have gone with it.
      else if (changed === basename(folder) || this.#names.includes(changed.toLowerCase())) this.#lookTwice()
    })
    watcher.on('error', () => this.lookAnew())
    this.#watchers.set(folder, watcher)
  }

  #forget(folder: string): void {
    this.#watchers.get(folder)?.close()
    this.#watchers.delete(folder)
  }
}

/** All folders above the path but the topmost, then the path. */
function wayTo(path: string): string[] {
  const folder = dirname(path)
  return folder === path ? [] : [...wayTo(folder), path]
}

function isSame(a: FileMark | null, b: FileMark | null): boolean {
  return a === b || (a?.ino === b?.ino && a?.mtimeMs === b?.mtimeMs && a?.size === b?.size)
}

/** The disk of the nearest folder above a path that is still there. */
async function diskAbove(path: string): Promise<number> {
  const folder = dirname(path)
  const stats = await stat(folder).catch(() => null)
  return stats?.dev ?? diskAbove(folder)
}

/** Null when there is no such file, undefined when that cannot be learned at the moment. */
async function readMark(path: string): Promise<FileMark | null | undefined> {
  try {
    const stats = await stat(path)
    return stats.isFile() ? stats : null
  } catch (error) {
    return isMissing(error) ? null : undefined
  }
}

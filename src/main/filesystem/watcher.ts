import * as paths from 'node:path'
import { relative } from 'node:path'
import { SerialQueue, shownText } from '@quirelle/primitives'
import type { DesktopWindow } from 'shell'
import type { SessionNotification } from '#common/applicationState/protocol'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { containsPath, hasMarkdownExtension } from '#common/filesystem/paths'
import type { FileRecord } from '#common/filesystem/watchRecords'
import { markdownReading } from '../applicationState/documents/reading'
import type { FileEvent } from '../diskProgram/fileWatch'
import type { FolderTraps } from '../diskProgram/folderWatch'
import type { WatchEvent } from '../diskProgram/watches'
import { mainEvents, type RootWatch } from '../events'
import type { Preference } from '../preferences'
import { QUIRELLE_DEBUG_VERBOSE } from '../utils/flags'
import { log } from '../utils/logger'
import { disk, patientDisk } from '.'
import { errorOf, type Failure, isMissing } from './errors'
import { failureInWords } from './failureWords'
import { OwnSaves } from './ownSaves'
import { refusalOf } from './refusal'
import { watchedFile } from './treeRecords'
import { exclude, holdDeletion, lookAnew, unwatch, watch } from './watching'

const TOO_MANY_WATCHES =
  'Cannot watch all files and file changes because too many file descriptors are opened.'

/** The user's share of watches is used up, or that of open files. */
const isLimit = (code = '') => ['ENOSPC', 'EMFILE', 'ENFILE'].includes(code)

type WatchKind = 'file' | 'dir'

/** Who is told of what happens to a window's files. */
interface WatchListeners {
  onFileChange(window: DesktopWindow, record: FileRecord): void
  /** Something that the user has to know; the window's page may not be there yet. */
  onNotice(window: DesktopWindow, notice: SessionNotification): void
}

interface WatchEntry {
  readonly window: DesktopWindow
  readonly pathname: string
  readonly kind: WatchKind
  /** The number of its watch. */
  readonly id: number
  /** What searches have to know of a folder; null until all of it has been read. */
  traps: FolderTraps | null
  /** Why a file could not be read, as its user was told: a log that others write fails at each line alike. */
  failure: string | null
}

/** A folder on a server: "\\server\share" or "//server/share". */
export function isUncPath(path: string): boolean {
  return /^(\\\\|\/\/)[^\\/]+[\\/][^\\/]+/.test(path)
}

/**
 * Notifies windows of changes on disk to their open documents and side-bar folders, except those they made themselves.
 */
export class Watcher {
  readonly #preferences: Pick<Preference, 'getItem' | 'getPreferredEol'>
  readonly #listeners: WatchListeners
  readonly #entries = new Set<WatchEntry>()
  readonly #ownSaves = new OwnSaves()
  /** By window and path, the number of the latest reading: an earlier one that ends later is dropped. */
  readonly #readings = new WeakMap<DesktopWindow, Map<string, number>>()
  /** What pages are still to learn of their folders, each part when they have taken the one before. */
  readonly #folderNews = new WeakMap<DesktopWindow, SerialQueue>()
  /** Windows that know that not everything can be watched. */
  readonly #warned = new WeakSet<DesktopWindow>()

  constructor(preferences: Pick<Preference, 'getItem' | 'getPreferredEol'>, listeners: WatchListeners) {
    this.#preferences = preferences
    this.#listeners = listeners
    exclude(preferences.getItem('treePathExcludePatterns'))
    mainEvents.on('broadcast-preferences-changed', ({ treePathExcludePatterns: patterns }) => {
      if (patterns) exclude(patterns)
    })
  }

  watch(window: DesktopWindow, pathname: string, kind: WatchKind, root?: RootWatch): void {
    const polling =
      process.platform === 'darwin' || isUncPath(pathname) || this.#preferences.getItem('watcherUsePolling')
    const entry: WatchEntry = {
      window,
      pathname,
      kind,
      traps: null,
      failure: null,
      id: watch({
        path: pathname,
        kind: kind === 'file' ? 'file' : 'folder',
        polling,
        onEvent: (event) => onEvent(event),
      }),
    }
    const onEvent = kind === 'file' ? this.#fileListener(entry) : this.#folderListener(entry, root)
    this.#entries.add(entry)
  }

  /** Ends every such watch: a file that was opened twice is closed once. */
  unwatch(window: DesktopWindow, pathname: string, kind: WatchKind): void {
    for (const entry of this.#entries) {
      if (entry.window === window && entry.pathname === pathname && entry.kind === kind) this.#close(entry)
    }
  }

  /** The user is back from other programs, where a disk may have been mounted over what is watched. */
  lookAnew(window: DesktopWindow): void {
    for (const entry of this.#entries) if (entry.window === window) lookAnew(entry.id)
  }

  /** For a page that does not know the file as it is, even if the window wrote it so. */
  async reportFile(window: DesktopWindow, path: string): Promise<void> {
    this.#ownSaves.forget(window.id, path)
    const isThere = await patientDisk().exists(path)
    for (const entry of this.#entries) {
      if (entry.window === window && entry.pathname === path && entry.kind === 'file')
        this.#report(entry, isThere ? { type: 'change' } : { type: 'unlink', isDiskGone: false })
    }
  }

  /** Reads an open file anew, in this encoding. False when its bytes are no text in it. */
  async readAs(window: DesktopWindow, pathname: string, encoding: string): Promise<boolean> {
    const data = await this.#load(pathname, encoding)
    if (data.isLossy || window.isDestroyed) return false
    const { mtimeMs } = await disk.readStatus(pathname)
    const record = { type: 'change', change: { pathname, data, mtimeMs } } as const
    this.#listeners.onFileChange(window, record)
    window.page.push('lv::update-file', record)
    return true
  }

  unwatchByWindowId(windowId: number): void {
    for (const entry of this.#entries) if (entry.window.id === windowId) this.#close(entry)
  }

  /** What to look out for in a folder of a side bar; null while that is not known. */
  trapsIn(folder: string): FolderTraps | null {
    for (const { pathname, kind, traps } of this.#entries)
      if (kind === 'dir' && containsPath(paths, pathname, folder)) return traps
    return null
  }

  close(): void {
    for (const entry of this.#entries) this.#close(entry)
    this.#ownSaves.clear()
  }

  #close(entry: WatchEntry): void {
    unwatch(entry.id)
    this.#entries.delete(entry)
    this.#ownSaves.forget(entry.window.id, entry.pathname)
  }

  /** The window is about to write the file itself. */
  beginOwnSave(windowId: number, pathname: string, rawSha256: string): void {
    this.#ownSaves.begin(windowId, pathname, rawSha256)
  }

  endOwnSave(windowId: number, pathname: string, isWritten: boolean): void {
    this.#ownSaves.end(windowId, pathname, isWritten)
  }

  /** Runs a move of open files. They are missed only if the move fails and they are gone all the same. */
  async withIgnoredFileDeletions<Result>(
    window: DesktopWindow,
    pathnames: readonly string[],
    operation: () => Promise<Result>,
  ): Promise<Result> {
    const isMoving = ({ window: owner, pathname, kind }: WatchEntry) =>
      owner === window && kind === 'file' && pathnames.some((moving) => relative(moving, pathname) === '')
    const moving = [...this.#entries].filter(isMoving)
    const releases = await Promise.all(moving.map(({ id }) => holdDeletion(id)))
    let hasMoved = false
    try {
      const result = await operation()
      hasMoved = true
      return result
    } finally {
      await Promise.all(releases.map((release) => release(hasMoved)))
    }
  }

  #fileListener(entry: WatchEntry): (event: WatchEvent) => void {
    return (event) => {
      if (event.type === 'failed') this.#reportError(entry.window, event.failure)
      else if (event.type === 'add' || event.type === 'change' || event.type === 'unlink') {
        if (hasMarkdownExtension(entry.pathname)) this.#report(entry, event)
      }
    }
  }

  #report(entry: WatchEntry, event: FileEvent): void {
    const { window, pathname } = entry
    trace(event.type, pathname)
    const isLatest = this.#startReading(window, pathname)
    const deliver = (record: FileRecord) => {
      if (!this.#entries.has(entry) || window.isDestroyed || !isLatest()) return
      entry.failure = null
      this.#listeners.onFileChange(window, record)
      window.page.push('lv::update-file', record)
    }
    if (event.type === 'unlink') {
      const { type, isDiskGone } = event
      this.#ownSaves.forget(window.id, pathname)
      deliver({ type, change: { pathname, isDiskGone } })
      return
    }
    this.#readFile(window, pathname, event.type).then(
      (record) => record && deliver(record),
      (error) => {
        // That the file has vanished is reported by itself.
        if (isMissing(error) || !isLatest()) return
        const message = failureInWords(error)
        if (entry.failure !== message)
          this.#notify(window, { type: 'error', title: 'Watcher I/O error', message })
        entry.failure = message
      },
    )
  }

  /** The returned function returns false as soon as a later reading of the same file has begun. */
  #startReading(window: DesktopWindow, pathname: string): () => boolean {
    const readings = this.#readings.get(window) ?? new Map<string, number>()
    this.#readings.set(window, readings)
    const number = (readings.get(pathname) ?? 0) + 1
    readings.set(pathname, number)
    return () => readings.get(pathname) === number
  }

  /** The file as it is now, or null when the change was the window's own save. */
  async #readFile(
    window: DesktopWindow,
    pathname: string,
    type: 'add' | 'change',
  ): Promise<FileRecord | null> {
    const isOwnSave = this.#ownSaves.watchReading(window.id, pathname)
    const data = await this.#load(pathname)
    const { rawBaseline } = data
    if (rawBaseline.exists && isOwnSave(rawBaseline.rawSha256)) return null
    const stats = await patientDisk().readStatus(pathname)
    if (type === 'change') return { type, change: { pathname, data, mtimeMs: stats.mtimeMs } }
    return { type, change: { ...watchedFile(pathname, stats), data } }
  }

  /** A disk that does not respond reports what has changed when it does. */
  async #load(pathname: string, encoding?: string): Promise<LoadedMarkdownFile> {
    const reading = { ...markdownReading(this.#preferences), ...(encoding && { encoding }) }
    return (await patientDisk().readDocument(pathname, reading)).file
  }

  #folderListener(entry: WatchEntry, root?: RootWatch): (event: WatchEvent) => void {
    const { window } = entry
    let hasFailed = false
    let hasLostName = false
    const fail = (message?: string) => {
      hasFailed = true
      root?.onStatus('unavailable', message)
    }
    const tell = async (event: WatchEvent) => {
      switch (event.type) {
        case 'records': {
          for (const { type, change } of event.records) trace(type, change.pathname)
          if (window.isDestroyed) return
          const { rootKey, watchToken } = root ?? {}
          window.page.push('lv::update-object-tree', { rootKey, watchToken, records: event.records })
          return window.page.caughtUp()
        }
        case 'ready':
          if (!entry.traps && !hasFailed) root?.onStatus('ready')
          entry.traps = event.traps
          return
        case 'lostName':
          // An old archive has many of them.
          if (!hasLostName) void refusalOf(event.path).then((notice) => this.#notify(window, notice))
          hasLostName = true
          return
        case 'rootRemoved':
          return fail()
        case 'rootReturned':
          return root?.onReturn?.()
        case 'failed':
          // Once the disk responds, all that is there is reported after all.
          if (event.failure.code === 'ESILENT')
            return root?.onStatus('unavailable', failureInWords(errorOf(event.failure)))
          // What is there has been read all the same; only changes will not be noticed.
          if (!isLimit(event.failure.code)) fail(failureInWords(errorOf(event.failure)))
          this.#reportError(window, event.failure)
      }
    }
    const news = this.#folderNews.get(window) ?? new SerialQueue()
    this.#folderNews.set(window, news)
    return (event) =>
      void news
        .run(() => (this.#entries.has(entry) ? tell(event) : undefined))
        .catch((error) => log.error('Error while reporting what is in a folder:', error))
  }

  #reportError(window: DesktopWindow, { message, code }: Failure): void {
    if (!isLimit(code)) {
      log.error('Error while watching files:', message)
      return
    }
    if (this.#warned.has(window)) return
    this.#warned.add(window)
    log.warn('inotify limit reached: Too many file descriptors are opened.')
    this.#notify(window, { type: 'warning', title: 'inotify limit reached', message: TOO_MANY_WATCHES })
  }

  #notify(window: DesktopWindow, notice: SessionNotification): void {
    if (!window.isDestroyed) this.#listeners.onNotice(window, notice)
  }
}

function trace(...values: readonly string[]): void {
  if (QUIRELLE_DEBUG_VERBOSE >= 3) console.log('watcher:', ...values.map(shownText))
}

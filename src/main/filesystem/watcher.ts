import { existsSync, type Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import * as paths from 'node:path'
import { basename, relative } from 'node:path'
import type { DesktopWindow } from 'shell'
import type { SessionNotification } from '#common/applicationState/protocol'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { containsPath, hasMarkdownExtension } from '#common/filesystem/paths'
import type {
  FileRecord,
  TreeRecord,
  TreeUpdate,
  WatchedFile,
  WatchedFolder,
} from '#common/filesystem/watchRecords'
import { mainEvents, type RootWatch } from '../events'
import type { Preference } from '../preferences'
import { QUIRELLE_DEBUG_VERBOSE } from '../utils/flags'
import { log } from '../utils/logger'
import { errorCode, isMissing } from './errors'
import { failureInWords } from './failureWords'
import { FileWatch } from './fileWatch'
import { type FolderEvent, type FolderTraps, FolderWatch } from './folderWatch'
import { loadMarkdownFile } from './markdown'
import { refusalOf } from './markdownPath'
import { OwnSaves } from './ownSaves'
import { pathExcluder } from './paths'

const TOO_MANY_WATCHES =
  'Cannot watch all files and file changes because too many file descriptors are opened.'

/** The user's share of watches is used up, or that of open files. */
const isLimit = (error: unknown) => ['ENOSPC', 'EMFILE', 'ENFILE'].includes(errorCode(error) ?? '')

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
  readonly watch: { close(): void }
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
  /** Windows that know that not everything can be watched. */
  readonly #warned = new WeakSet<DesktopWindow>()
  #isExcluded: (pathname: string) => boolean

  constructor(preferences: Pick<Preference, 'getItem' | 'getPreferredEol'>, listeners: WatchListeners) {
    this.#preferences = preferences
    this.#listeners = listeners
    this.#isExcluded = pathExcluder(preferences.getItem('treePathExcludePatterns'))
    mainEvents.on('broadcast-preferences-changed', ({ treePathExcludePatterns: patterns }) => {
      if (patterns) this.#isExcluded = pathExcluder(patterns)
    })
  }

  watch(window: DesktopWindow, pathname: string, kind: WatchKind, root?: RootWatch): void {
    const polling =
      process.platform === 'darwin' || isUncPath(pathname) || this.#preferences.getItem('watcherUsePolling')
    const watch =
      kind === 'file'
        ? this.#watchFile(window, pathname, polling)
        : this.#watchFolder(window, pathname, polling, root)
    this.#entries.add({ window, pathname, kind, watch })
  }

  /** Ends every such watch: a file that was opened twice is closed once. */
  unwatch(window: DesktopWindow, pathname: string, kind: WatchKind): void {
    for (const entry of this.#entries) {
      if (entry.window === window && entry.pathname === pathname && entry.kind === kind) this.#close(entry)
    }
  }

  /** For a page that does not know the file as it is, even if the window wrote it so. */
  reportFile(window: DesktopWindow, path: string): void {
    this.#ownSaves.forget(window.id, path)
    for (const { window: owner, pathname, watch } of this.#entries) {
      if (owner === window && pathname === path && watch instanceof FileWatch)
        this.#report(window, pathname, watch, existsSync(path) ? 'change' : 'unlink')
    }
  }

  /** Reads an open file anew, in this encoding. False when its bytes are no text in it. */
  async readAs(window: DesktopWindow, pathname: string, encoding: string): Promise<boolean> {
    const data = await this.#load(pathname, encoding)
    if (data.isLossy || window.isDestroyed) return false
    const { mtimeMs } = await stat(pathname)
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
    for (const { pathname, watch } of this.#entries)
      if (watch instanceof FolderWatch && containsPath(paths, pathname, folder)) return watch.traps
    return null
  }

  close(): void {
    for (const entry of this.#entries) this.#close(entry)
    this.#ownSaves.clear()
  }

  #close(entry: WatchEntry): void {
    entry.watch.close()
    this.#entries.delete(entry)
    this.#ownSaves.forget(entry.window.id, entry.pathname)
  }

  /** The window is about to write the file itself. */
  beginOwnSave(windowId: number, pathname: string, rawSha256: string): void {
    this.#ownSaves.begin(windowId, pathname, rawSha256)
  }

  endOwnSave(windowId: number, pathname: string): void {
    this.#ownSaves.end(windowId, pathname)
  }

  /** Runs a move of open files. They are missed only if the move fails and they are gone all the same. */
  async withIgnoredFileDeletions<Result>(
    window: DesktopWindow,
    pathnames: readonly string[],
    operation: () => Promise<Result>,
  ): Promise<Result> {
    const releases = [...this.#entries].flatMap(({ window: owner, pathname, watch }) => {
      const isMoving = owner === window && pathnames.some((moving) => relative(moving, pathname) === '')
      return isMoving && watch instanceof FileWatch ? [watch.holdDeletion()] : []
    })
    let hasMoved = false
    try {
      const result = await operation()
      hasMoved = true
      return result
    } finally {
      await Promise.all(releases.map((release) => release(hasMoved)))
    }
  }

  #watchFile(window: DesktopWindow, pathname: string, polling: boolean): FileWatch {
    const watch = new FileWatch(pathname, {
      polling,
      onEvent: (type) => {
        if (hasMarkdownExtension(pathname)) this.#report(window, pathname, watch, type)
      },
      onError: (error) => this.#reportError(window, error),
    })
    return watch
  }

  #report(window: DesktopWindow, pathname: string, watch: FileWatch, type: FileRecord['type']): void {
    trace(type, pathname)
    const isLatest = this.#startReading(window, pathname)
    const deliver = (record: FileRecord) => {
      if (watch.isClosed || window.isDestroyed || !isLatest()) return
      this.#listeners.onFileChange(window, record)
      window.page.push('lv::update-file', record)
    }
    if (type === 'unlink') {
      this.#ownSaves.forget(window.id, pathname)
      deliver({ type, change: { pathname } })
      return
    }
    this.#readFile(window, pathname, type).then(
      (record) => record && deliver(record),
      (error) => {
        // That the file has vanished is reported by itself.
        if (!isMissing(error) && isLatest())
          this.#notify(window, { type: 'error', title: 'Watcher I/O error', message: failureInWords(error) })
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
    const stats = await stat(pathname)
    if (type === 'change') return { type, change: { pathname, data, mtimeMs: stats.mtimeMs } }
    return { type, change: { ...watchedFile(pathname, stats), data } }
  }

  #load(pathname: string, knownEncoding?: string): Promise<LoadedMarkdownFile> {
    return loadMarkdownFile(
      pathname,
      this.#preferences.getPreferredEol(),
      this.#preferences.getItem('autoGuessEncoding'),
      this.#preferences.getItem('trimTrailingNewline'),
      this.#preferences.getItem('autoNormalizeLineEndings'),
      knownEncoding,
    )
  }

  #watchFolder(window: DesktopWindow, pathname: string, polling: boolean, root?: RootWatch): FolderWatch {
    let hasFailed = false
    let hasLostName = false
    const fail = (message?: string) => {
      hasFailed = true
      root?.onStatus('unavailable', message)
    }
    return new FolderWatch(pathname, {
      polling,
      ignores: (path, isFolder) =>
        basename(path).startsWith('node_modules') ||
        this.#isExcluded(path) ||
        (!isFolder && !hasMarkdownExtension(path)),
      onEvents: (events) => {
        for (const { type, path } of events) trace(type, path)
        if (window.isDestroyed) return
        const update: TreeUpdate = {
          rootKey: root?.rootKey,
          watchToken: root?.watchToken,
          records: events.map(treeRecord),
        }
        window.page.push('lv::update-object-tree', update)
      },
      onLostName: (path) => {
        // An old archive has many of them.
        if (!hasLostName) this.#notify(window, refusalOf(path))
        hasLostName = true
      },
      onReady: () => {
        if (!hasFailed) root?.onStatus('ready')
      },
      onRootRemoved: () => fail(),
      onError: (error) => {
        // What is there has been read all the same; only changes will not be noticed.
        if (!isLimit(error)) fail(failureInWords(error))
        this.#reportError(window, error)
      },
    })
  }

  #reportError(window: DesktopWindow, error: unknown): void {
    if (!isLimit(error)) {
      log.error('Error while watching files:', error)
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
  if (QUIRELLE_DEBUG_VERBOSE >= 3) console.log('watcher:', ...values)
}

function treeRecord(event: FolderEvent): TreeRecord {
  const pathname = event.path
  switch (event.type) {
    case 'add':
      return { type: event.type, change: watchedFile(pathname, event.stats) }
    case 'change':
      return { type: event.type, change: { pathname, mtimeMs: event.stats.mtimeMs } }
    case 'addDir':
      return { type: event.type, change: watchedFolder(pathname) }
    default:
      return { type: event.type, change: { pathname } }
  }
}

function watchedFile(pathname: string, { birthtimeMs, mtimeMs }: Stats): WatchedFile {
  return {
    pathname,
    name: basename(pathname),
    isFile: true,
    isDirectory: false,
    isMarkdown: true,
    birthTime: birthtimeMs,
    mtimeMs,
  }
}

function watchedFolder(pathname: string): WatchedFolder {
  return {
    pathname,
    name: basename(pathname),
    isCollapsed: true,
    isDirectory: true,
    isFile: false,
    isMarkdown: false,
    folders: [],
    files: [],
  }
}

import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { hasMarkdownExtension } from '#common/filesystem/paths'
import type { TreeRecord } from '#common/filesystem/watchRecords'
import { type Failure, failureOf } from '../filesystem/errors'
import { treeRecord } from '../filesystem/treeRecords'
import { type FileEvent, type FileVersion, FileWatch } from './fileWatch'
import { type FolderTraps, FolderWatch } from './folderWatch'
import { pathExcluder } from './paths'
import { readStatus } from './status'

/** What happens to a watched file or folder. */
export type WatchEvent =
  | FileEvent
  | { readonly type: 'records'; readonly records: readonly TreeRecord[] }
  | { readonly type: 'lostName'; readonly path: string }
  /** All that is there has been reported, or what a search has to know of it has changed. */
  | { readonly type: 'ready'; readonly traps: FolderTraps | null }
  | { readonly type: 'rootRemoved' }
  /** The folder is there again, as after its disk was mounted anew. Its watch has ended all the same. */
  | { readonly type: 'rootReturned' }
  | { readonly type: 'failed'; readonly failure: Failure }

const RETURN_CHECK_MS = 2000

export type WatchRequests = ReturnType<typeof watchRequests>

/** The requests that begin and end watches. `send` reports their events, each with the number of its watch. */
export function watchRequests(send: (watch: number, event: WatchEvent) => void) {
  const files = new Map<number, FileWatch>()
  const folders = new Map<number, FolderWatch>()
  const releases = new Map<number, (hasMoved: boolean) => Promise<void>>()
  let isExcluded = pathExcluder([])
  const awaitReturn = async (watch: number, path: string) => {
    while (!(await readStatus(path).catch(() => null))?.isDirectory) {
      await wait(RETURN_CHECK_MS)
      if (!folders.has(watch)) return
    }
    send(watch, { type: 'rootReturned' })
  }
  const onError = (watch: number) => (error: unknown) =>
    send(watch, { type: 'failed', failure: failureOf(error) })

  return {
    watchFile(watch: number, path: string, polling: boolean, before: FileVersion | null): void {
      const onEvent = (event: FileEvent) => send(watch, event)
      files.set(watch, new FileWatch(path, { polling, before, onEvent, onError: onError(watch) }))
    },

    watchFolder(watch: number, path: string, polling: boolean): void {
      const sendReady = () => send(watch, { type: 'ready', traps: folder.traps })
      const folder = new FolderWatch(path, {
        polling,
        ignores: (entry, isFolder) =>
          basename(entry).startsWith('node_modules') ||
          isExcluded(entry) ||
          (!isFolder && !hasMarkdownExtension(entry)),
        onEvents: (events) => {
          send(watch, { type: 'records', records: events.map(treeRecord) })
          if (folder.traps) sendReady()
        },
        onLostName: (path) => send(watch, { type: 'lostName', path }),
        onReady: sendReady,
        onRootRemoved: () => {
          send(watch, { type: 'rootRemoved' })
          awaitReturn(watch, path)
        },
        onError: onError(watch),
      })
      folders.set(watch, folder)
    },

    unwatch(watch: number): void {
      files.get(watch)?.close()
      folders.get(watch)?.close()
      for (const watches of [files, folders, releases]) watches.delete(watch)
    },

    /** Finds out whether another disk has been mounted there. */
    lookAnew(watch: number): void {
      files.get(watch)?.lookAnew()
      folders.get(watch)?.lookAnew()
    },

    /** Globs of what no folder watch reports from now on. */
    exclude(patterns: readonly string[]): void {
      isExcluded = pathExcluder(patterns)
    },

    /** See `FileWatch.holdDeletion`. */
    holdDeletion(watch: number): void {
      const release = files.get(watch)?.holdDeletion()
      if (release) releases.set(watch, release)
    },

    async releaseDeletion(watch: number, hasMoved: boolean): Promise<void> {
      await releases.get(watch)?.(hasMoved)
      releases.delete(watch)
    },
  }
}

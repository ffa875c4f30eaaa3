import { type FSWatcher, watch } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, normalize, sep } from 'node:path'
import type Fuse from 'fuse.js'
import type { ImagePathEntry } from '#common/channels/images'
import { hasImageExtension } from '#common/filesystem/paths'
import { log } from '../utils/logger'
import { isMissing } from './errors'

interface Listing {
  readonly entries: readonly ImagePathEntry[]
  readonly index: Fuse<ImagePathEntry>
}

/** Windows keeps deleted files there. */
const BLACK_LIST = ['$RECYCLE.BIN']

/** Offers the folders and images that complete a path while it is typed. */
export class ImagePathCompletion {
  /** Each folder is read once, and anew after a name in it has come or gone. */
  readonly #listings = new Map<string, Promise<Listing>>()
  readonly #watchers = new Map<string, FSWatcher>()

  /** `source` counts from the folder of the document. */
  complete(documentPath: string, source: string): Promise<readonly ImagePathEntry[]> {
    const path = isAbsolute(source) ? normalize(source) : join(dirname(documentPath), source)
    return path.endsWith(sep)
      ? this.search(dirname(`${path}.`), '')
      : this.search(dirname(path), basename(path))
  }

  async search(folder: string, key: string): Promise<readonly ImagePathEntry[]> {
    const { entries, index } = await (this.#listings.get(folder) ?? this.#list(folder))
    return key ? index.search(key).map(({ item }) => item) : entries
  }

  #list(folder: string): Promise<Listing> {
    // Before the names are read, so that nothing can come between.
    this.#watch(folder)
    const listing = list(folder)
    if (this.#watchers.has(folder)) this.#listings.set(folder, listing)
    listing.catch(() => this.#forget(folder))
    return listing
  }

  close(): void {
    for (const folder of [...this.#listings.keys()]) this.#forget(folder)
  }

  #watch(folder: string): void {
    try {
      const watcher = watch(folder, (event) => {
        if (event === 'rename') this.#forget(folder)
      })
      watcher.on('error', () => this.#forget(folder))
      this.#watchers.set(folder, watcher)
    } catch (error) {
      // A missing folder cannot be listed either, and that failure is reported.
      if (!isMissing(error)) log.error('imagePathAutoComplement::watchDirectory:', error)
    }
  }

  #forget(folder: string): void {
    this.#listings.delete(folder)
    this.#watchers.get(folder)?.close()
    this.#watchers.delete(folder)
  }
}

async function list(folder: string): Promise<Listing> {
  const found = await Promise.all(
    (await readdir(folder, { withFileTypes: true })).map(async (entry): Promise<ImagePathEntry[]> => {
      const file = entry.name
      if (BLACK_LIST.includes(file)) return []
      const target = entry.isSymbolicLink() ? await stat(join(folder, file)).catch(() => entry) : entry
      if (target.isDirectory()) return [{ file, type: 'directory' }]
      return target.isFile() && hasImageExtension(file) ? [{ file, type: 'image' }] : []
    }),
  )
  const entries = found.flat()
  const { default: Fuse } = await import('fuse.js')
  return { entries, index: new Fuse(entries, { keys: ['file'] }) }
}

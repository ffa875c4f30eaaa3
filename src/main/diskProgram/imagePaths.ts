import { type FSWatcher, watch } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, normalize, sep } from 'node:path'
import type { ImagePathEntry } from '#common/channels/images'
import { hasImageExtension } from '#common/filesystem/paths'
import { isMissing } from '../filesystem/errors'
import { log } from '../utils/logger'

type Listing = readonly ImagePathEntry[]

/** What may go on from a path that is being typed. */
interface Completions {
  readonly entries: Listing
  /** What has been typed of the name. */
  readonly key: string
}

/** No system has longer names. */
const LONGEST_NAME = 255

/** Windows keeps deleted files there. */
const BLACK_LIST = ['$RECYCLE.BIN']

/** Offers the folders and images that complete a path while it is typed. */
export class ImagePathCompletion {
  /** Each folder is read once, and anew after a name in it has come or gone. */
  readonly #listings = new Map<string, Promise<Listing>>()
  readonly #watchers = new Map<string, FSWatcher>()

  /** `source` counts from the folder of the document. */
  async complete(documentPath: string, source: string): Promise<Completions> {
    const path = isAbsolute(source) ? normalize(source) : join(dirname(documentPath), source)
    const [folder, key] = path.endsWith(sep) ? [dirname(`${path}.`), ''] : [dirname(path), basename(path)]
    if (key.length > LONGEST_NAME) return { entries: [], key }
    return { entries: await (this.#listings.get(folder) ?? this.#list(folder)), key }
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
  return found.flat()
}

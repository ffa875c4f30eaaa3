/*
 * Does the disk work of a file chooser: lists a folder in parts, and resolves, completes and looks
 * up paths. FolderReader holds one open directory handle as its state: open replaces it and
 * returns the first part, next reads on from there, and close drops it. The functions beside it
 * keep no state. Typed text first goes through withFolder, and a failed lookup counts as absence,
 * while opening or creating a folder rejects when it fails.
 */
import type { Dir, Dirent } from 'node:fs'
import { lstat, mkdir, opendir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, parse, resolve, sep } from 'node:path'
import type { FileDetails, FolderEntry, FolderPart, OpenedFolder, Start, TypedPath } from '../overlay/drawn'

/** Few enough to draw the first ones at once, enough to finish soon. */
const PART = 2000
const COMPLETIONS = 8

/** Reads one folder at a time for a chooser. */
export class FolderReader {
  /**
   * Null before the first open, after close and once the last entry has been read; next reports
   * the end by this.
   */
  #folder: Dir | null = null

  async open(path: string): Promise<OpenedFolder> {
    await this.close()
    const absolute = resolve(path)
    const folder = await opendir(absolute, { bufferSize: 256 })
    this.#folder = folder
    const part = await this.next()
    return { path: absolute, prefix: prefixOf(absolute), steps: stepsTo(absolute), ...part }
  }

  /** The next part of the folder that was opened last. */
  async next(): Promise<FolderPart> {
    const folder = this.#folder
    const found: Dirent[] = []
    // A folder of 4500 entries comes as 2000, 2000 and 500. One of exactly 2000 gives a full part
    // that is not the last, then an empty one that is. The handle is compared again after each
    // read, so a close or another open ends this loop.
    while (folder && this.#folder === folder && found.length < PART) {
      const entry = await folder.read()
      if (!entry) await this.close()
      else found.push(entry)
    }
    const entries = await Promise.all(found.map((entry) => describe(entry)))
    return { entries, isLast: this.#folder === null }
  }

  async close(): Promise<void> {
    const folder = this.#folder
    // Cleared before the wait, so that a second call does not close the same handle again.
    this.#folder = null
    // A folder that has vanished is closed already.
    await folder?.close().catch(() => {})
  }
}

async function describe(entry: Dirent): Promise<FolderEntry> {
  const { name } = entry
  if (!entry.isSymbolicLink()) return { name, isFolder: entry.isDirectory() }
  // An entry describes the link itself, so its target has to be looked up. A broken link counts as
  // no folder.
  return { name, isFolder: await isFolder(join(entry.parentPath, name)) }
}

function stepsTo(path: string): OpenedFolder['steps'] {
  const { root } = parse(path)
  const names = path.slice(root.length).split(sep).filter(Boolean)
  // For /home/ada the steps are /, /home and /home/ada, each with its full path.
  const steps = names.map((name, index) => ({ name, path: join(root, ...names.slice(0, index + 1)) }))
  return [{ name: root, path: root }, ...steps]
}

export async function readDetails(folder: string, names: readonly string[]): Promise<FileDetails[]> {
  return Promise.all(
    names.map(async (name) => {
      // A file that cannot be read gives null, which keeps the answers in the order of the names.
      const found = await stat(join(folder, name)).catch(() => null)
      return found && { size: found.size, modified: found.mtimeMs }
    }),
  )
}

export async function createFolder(parent: string, name: string): Promise<string> {
  const path = join(parent, name)
  // Refuses names that lead elsewhere: under /x, a/b has the parent /x/a, and .. gives /. The
  // parent must come without a trailing separator, or no ordinary name passes the comparison.
  if (dirname(path) !== parent) throw Object.assign(new Error('Not a name'), { code: 'EINVAL', path: name })
  await mkdir(path)
  return path
}

/** Resolves a path that is typed while `folder` is shown. */
export async function interpretPath(typed: string, folder: string): Promise<TypedPath> {
  const path = withFolder(typed, folder)
  return {
    path,
    kind: await kindOf(path),
    folderExists: await isFolder(path.endsWith(sep) ? path : dirname(path)),
  }
}

async function kindOf(path: string): Promise<TypedPath['kind']> {
  // The first lookup follows links and fails on a broken one; the second sees the link itself, so
  // only a broken link is reported as a link below.
  const found = (await stat(path).catch(() => null)) ?? (await lstat(path).catch(() => null))
  if (!found) return 'missing'
  if (found.isSymbolicLink()) return 'broken link'
  return found.isDirectory() ? 'folder' : 'file'
}

/** The folders, and with `withFiles` the files, that the typed path could become. */
export async function completePath(typed: string, folder: string, withFiles: boolean): Promise<string[]> {
  const path = withFolder(typed, folder)
  const isInside = path.endsWith(sep)
  const parent = isInside ? path : dirname(path)
  const start = isInside ? '' : basename(path).toLowerCase()
  const entries = await readdir(parent, { withFileTypes: true }).catch(() => [])
  const matches = entries
    .filter(({ name }) => name.toLowerCase().startsWith(start) && (start !== '' || !name.startsWith('.')))
    .sort((a, b) => a.name.localeCompare(b.name))
  const completions: string[] = []
  for (const match of matches) {
    const entry = await describe(match)
    // Keeps what was typed up to the last name and takes that name as the disk spells it: ~/do
    // becomes ~/Documents/.
    const completed = typed.slice(0, typed.length - start.length) + entry.name
    if (entry.isFolder) completions.push(completed + sep)
    else if (withFiles) completions.push(completed)
    // Links are looked up one by one, so none are followed after the eighth completion.
    if (completions.length === COMPLETIONS) break
  }
  return completions
}

/** A path given as the default: a folder to start in, or a file to start with. */
export async function startAt(path: string | undefined, fallback: string): Promise<Start> {
  if (!path) return { folder: await nearestFolder(fallback), name: '' }
  const absolute = isAbsolute(path) ? path : join(fallback, path)
  if (await isFolder(absolute)) return { folder: absolute, name: '' }
  // With /home/ada/new/a.md and no folder new, the chooser starts in /home/ada with the name a.md.
  return { folder: await nearestFolder(dirname(absolute)), name: basename(absolute) }
}

/** The folder itself, or the first one above it that is there. */
async function nearestFolder(path: string): Promise<string> {
  const above = dirname(path)
  // The root is its own parent and is returned unchecked, which ends the recursion.
  return above === path || (await isFolder(path)) ? path : nearestFolder(above)
}

function withFolder(typed: string, folder: string): string {
  if (typed === '~' || typed.startsWith(`~${sep}`)) return homedir() + typed.slice(1)
  if (isAbsolute(typed)) return typed
  // `join` would tidy up what was typed.
  return prefixOf(folder) + typed
}

function prefixOf(folder: string): string {
  return folder.endsWith(sep) ? folder : folder + sep
}

export async function isFolder(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isDirectory() ?? false
}

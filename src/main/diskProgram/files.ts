import { constants, type Stats } from 'node:fs'
import { access, lstat, readlink, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { hasImageExtension, hasMarkdownExtension } from '#common/filesystem/paths'

/** Links can lead round in a circle. Systems give up at this number too. */
const MOST_LINKS = 40

/** Tests of what stands at a path. None of them throws: what cannot be examined is not there. */

export async function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}

/** Those of many paths at which something is. */
export async function existing(paths: readonly string[]): Promise<readonly string[]> {
  const found = await Promise.all(paths.map(exists))
  return paths.filter((_, index) => found[index])
}

/** Whether a new file could not have this path: also a link that leads nowhere has it. */
export async function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

export async function isDirectory(path: string): Promise<boolean> {
  return (await ownStatus(path))?.isDirectory() ?? false
}

export async function isFile(path: string): Promise<boolean> {
  return (await ownStatus(path))?.isFile() ?? false
}

/** A folder, or a link to one. */
export async function isDirectory2(path: string): Promise<boolean> {
  return isDirectory((await linkTarget(path)) ?? path)
}

/** A file, or a link to one. */
export async function isFile2(path: string): Promise<boolean> {
  return isFile((await linkTarget(path)) ?? path)
}

export async function isImageFile(path: string): Promise<boolean> {
  return hasImageExtension(path) && isFile(path)
}

/** A file with a Markdown extension, or a link to one. */
export async function isMarkdownFile(path: string): Promise<boolean> {
  const target = (await linkTarget(path)) ?? path
  return hasMarkdownExtension(target) && isFile(target)
}

/** A file that this process may run. Windows knows no such permission: there every file passes. */
export async function isExecutableFile(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK)
    return (await stat(path)).isFile()
  } catch {
    return false
  }
}

/** Where a link leads to in the end, through further links; null when `path` is no link. */
export async function linkTarget(path: string, steps = MOST_LINKS): Promise<string | null> {
  try {
    const target = resolve(dirname(path), await readlink(path))
    return (steps > 1 && (await linkTarget(target, steps - 1))) || target
  } catch {
    return null
  }
}

async function ownStatus(path: string): Promise<Stats | null> {
  return lstat(path).catch(() => null)
}

import { accessSync, constants, lstatSync, readlinkSync, type Stats, statSync } from 'node:fs'
import { access, lstat } from 'node:fs/promises'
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

/** Whether a new file could not have this path: also a link that leads nowhere has it. */
export async function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

export function isDirectory(path: string): boolean {
  return ownStatus(path)?.isDirectory() ?? false
}

export function isFile(path: string): boolean {
  return ownStatus(path)?.isFile() ?? false
}

/** A folder, or a link to one. */
export function isDirectory2(path: string): boolean {
  return isDirectory(linkTarget(path) ?? path)
}

/** A file, or a link to one. */
export function isFile2(path: string): boolean {
  return isFile(linkTarget(path) ?? path)
}

export function isImageFile(path: string): boolean {
  return hasImageExtension(path) && isFile(path)
}

/** A file with a Markdown extension, or a link to one. */
export function isMarkdownFile(path: string): boolean {
  const target = linkTarget(path) ?? path
  return hasMarkdownExtension(target) && isFile(target)
}

/** A file that this process may run. Windows knows no such permission: there every file passes. */
export function isExecutableFile(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** Where a link leads to in the end, through further links; null when `path` is no link. */
export function linkTarget(path: string, steps = MOST_LINKS): string | null {
  try {
    const target = resolve(dirname(path), readlinkSync(path))
    return (steps > 1 && linkTarget(target, steps - 1)) || target
  } catch {
    return null
  }
}

function ownStatus(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false })
  } catch {
    return undefined
  }
}

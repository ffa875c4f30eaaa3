import { copyFile, cp, lstat, mkdir, open, readdir, realpath, rename, rm, rmdir } from 'node:fs/promises'
import paths, { dirname, join, resolve } from 'node:path'
import { containsPath } from '#common/filesystem/paths'
import { codedError, errorCode } from '../filesystem/errors'
import { isSamePath } from './paths'
import { namingFinalPath, underTemporaryName } from './temporary'

/** Moving and copying that never replace anything: where the destination exists they fail with the code EEXIST. */

/** Gives a file or folder another name on the same volume. */
export async function renameWithoutReplacing(source: string, destination: string): Promise<void> {
  const isFolder = (await lstat(source)).isDirectory()
  // The same name in another letter case, on a file system that ignores case.
  if (source !== destination && (await isSamePath(source, destination))) return rename(source, destination)
  const release = await reserve(destination, isFolder)
  try {
    await rename(source, destination)
  } catch (error) {
    await release()
    throw error
  }
}

export async function moveWithoutReplacing(source: string, destination: string): Promise<void> {
  try {
    await renameWithoutReplacing(source, destination)
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error
    await copyWhole(source, destination, flushWhole)
    await flush(dirname(destination))
    await rm(source, { recursive: true })
  }
}

/** Copies a file, or a folder with its contents; of a link, what it leads to. */
export async function copyWithoutReplacing(source: string, destination: string): Promise<void> {
  await requireFree(destination)
  const realSource = await realpath(source)
  // Reached through a link, a folder's own inside is not noticed by the copying, which would never end.
  const realFolder = await realpath(dirname(destination)).catch(() => dirname(destination))
  if (containsPath(paths, realSource, realFolder))
    throw codedError('EINSIDE', `"${destination}" lies in what is copied`)
  await copyWhole(realSource, destination)
}

/** The copy appears when it is complete, and `finish` is done with it. */
function copyWhole(
  source: string,
  destination: string,
  finish?: (copy: string) => Promise<void>,
): Promise<void> {
  return underTemporaryName(dirname(resolve(destination)), async (temporary) => {
    try {
      await cp(source, temporary, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true })
      await finish?.(temporary)
      await renameWithoutReplacing(temporary, destination)
    } catch (error) {
      await rm(temporary, { recursive: true, force: true })
      throw namingFinalPath(error, temporary, destination)
    }
  })
}

/**
 * A plain rename replaces what stands at its destination. So the name is taken first, by something empty of our own
 * that the rename may then replace. Returns a function that releases the name.
 */
async function reserve(path: string, forFolder: boolean): Promise<() => Promise<void>> {
  await requireFree(path)
  if (!forFolder) {
    await (await open(path, 'wx')).close()
    return () => rm(path, { force: true })
  }
  // There, a folder is never replaced.
  if (process.platform === 'win32') return async () => {}
  await mkdir(path)
  return () => rmdir(path)
}

export async function requireFree(path: string): Promise<void> {
  const isThere = await lstat(path).then(
    () => true,
    (error) => {
      if (errorCode(error) === 'ENOENT') return false
      throw error
    },
  )
  if (isThere) throw codedError('EEXIST', `"${path}" exists already`)
}

/** Renames a file, replacing its target. */
export async function moveFile(source: string, target: string): Promise<void> {
  try {
    await rename(source, target)
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error
    await underTemporaryName(dirname(target), async (temporary) => {
      try {
        await copyFile(source, temporary)
        await flush(temporary)
        await rename(temporary, target)
        await flush(dirname(target))
      } catch (failure) {
        await rm(temporary, { force: true })
        throw failure
      }
    })
    await rm(source)
  }
}

// What is moved to another disk goes from here once it is safe there: a stick may be pulled at any moment.

async function flushWhole(path: string): Promise<void> {
  const entry = await lstat(path)
  if (entry.isDirectory()) for (const name of await readdir(path)) await flushWhole(join(path, name))
  if (entry.isDirectory() || entry.isFile()) await flush(path)
}

async function flush(path: string): Promise<void> {
  // Windows flushes what may be written to, and no folders. Other file systems refuse those, too.
  const entry = await open(path, process.platform === 'win32' ? 'r+' : 'r').catch(() => null)
  try {
    await entry?.sync()
  } catch (error) {
    if (errorCode(error) !== 'EINVAL') throw error
  } finally {
    await entry?.close()
  }
}

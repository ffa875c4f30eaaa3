import { execFile } from 'node:child_process'
import { type FSWatcher, type Stats, watch } from 'node:fs'
import { stat } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { log } from '../utils/logger'

/** By path, when a file without extended attributes was changed last. Copying takes a process, so it is asked once. */
const without = new Map<string, number>()

/**
 * Gives an empty new file the extended attributes of the old one, where file managers keep tags and comments. Node cannot
 * do that, and only Linux has a program that copies nothing else. False when there were none.
 */
export async function copyAttributes(path: string, old: Stats, copy: string): Promise<boolean> {
  if (process.platform !== 'linux' || without.get(path) === old.ctimeMs) return false
  let hasChanged = false
  const watcher = tryToWatch(copy, () => (hasChanged = true))
  try {
    await promisify(execFile)('cp', ['--attributes-only', '--preserve=xattr', '--', path, copy])
    // What has happened to the file is reported in the turn after the end of the process, if not before.
    await nextTurn()
    await nextTurn()
    return hasChanged || !watcher
  } catch (error) {
    log.warn('Extended attributes were not copied', error)
    return true
  } finally {
    watcher?.close()
  }
}

/** Null when the system has no watches left. */
function tryToWatch(path: string, onChange: () => void): FSWatcher | null {
  try {
    return watch(path, onChange)
  } catch {
    return null
  }
}

/** The file has just been written, and has no extended attributes. */
export async function rememberWithout(path: string): Promise<void> {
  const { ctimeMs } = await stat(path)
  // Where the disk's clock counts whole seconds, a tag that comes within this one would not be seen.
  if (ctimeMs % 1000 !== 0) without.set(path, ctimeMs)
}

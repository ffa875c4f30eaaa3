/*
 * Copies what `stat` tells into plain values, because methods such as `isFile()` would not survive
 * the way to another process.
 */
import { stat } from 'node:fs/promises'
import type { FileStatus } from '#common/bridge/pageGlobals'

export async function readStatus(path: string): Promise<FileStatus> {
  // Follows links, and rejects when nothing is there.
  const stats = await stat(path)
  const { size, birthtimeMs, mtimeMs, ctimeMs } = stats
  return {
    size,
    birthtimeMs,
    mtimeMs,
    ctimeMs,
    isFile: stats.isFile(),
    isDirectory: stats.isDirectory(),
    isSymbolicLink: stats.isSymbolicLink(),
  }
}

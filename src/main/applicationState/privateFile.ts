import { type FileHandle, open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { errorCode } from '../filesystem/errors'

/** How often, and after how many milliseconds, a replacement is tried again that another program's handle forbids. */
const RETRY_DELAYS_MS = [50, 75, 50]

/**
 * Replaces a file that belongs to the application and its user alone. Whoever reads it, also after a crash or a power
 * cut, finds the old content or the new one. Takes the content in pieces, since joining a large state costs more than
 * writing it. One write of a path at a time: all of them use the same temporary file, so that a crash leaves no litter.
 */
export async function replacePrivateFile(path: string, pieces: readonly Uint8Array[]): Promise<void> {
  const temporary = temporaryName(path)
  try {
    const file = await open(temporary, 'w', 0o600)
    try {
      await writeAll(file, pieces)
      await file.sync()
    } finally {
      await file.close()
    }
    await renameOver(temporary, path)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
  await syncFolder(dirname(path))
}

export function temporaryName(path: string): string {
  return `${path}.tmp`
}

async function writeAll(file: FileHandle, pieces: readonly Uint8Array[]): Promise<void> {
  const size = pieces.reduce((sum, piece) => sum + piece.length, 0)
  const { bytesWritten } = await file.writev(pieces)
  // A full disk takes a part and reports no error; the next write tells it.
  if (bytesWritten < size) await file.writeFile(Buffer.concat(pieces).subarray(bytesWritten))
}

/** Windows refuses for a moment when a virus scanner or an indexer has the file open. */
async function renameOver(temporary: string, path: string): Promise<void> {
  for (const delay of RETRY_DELAYS_MS) {
    try {
      return await rename(temporary, path)
    } catch (error) {
      if (!['EPERM', 'EACCES', 'EBUSY'].includes(errorCode(error) ?? '')) throw error
      await wait(delay)
    }
  }
  await rename(temporary, path)
}

/** Makes the new name last. Where folders cannot be flushed, the system does it in its own time. */
async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, 'r').catch(() => null)
  await folder?.sync().catch(() => {})
  await folder?.close()
}

import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { errorCode } from './errors'
import { isDirectory } from './files'
import { replaceFile } from './replaceFile'

/** What Windows answers while another program, or our own watcher, has the file open for a moment. */
const RENAME_RACE_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_RETRY_DELAYS_MS = [50, 75, 50]

/**
 * Writes a file of the user: as a whole or not at all. A folder that was moved away or deleted while the document was
 * open is made again.
 */
export async function writeFile(path: string, content: string | Uint8Array, id?: string): Promise<void> {
  if (!path) throw new Error('[ERROR] Cannot save file without path.')
  const folder = dirname(path)
  if (!isDirectory(folder)) await mkdir(folder, { recursive: true })
  await writeFileAtomicWithRetry(path, content, id)
}

async function writeFileAtomicWithRetry(
  path: string,
  content: string | Uint8Array,
  id?: string,
): Promise<void> {
  for (const delay of RENAME_RETRY_DELAYS_MS) {
    try {
      return await replaceFile(path, content, id)
    } catch (error) {
      if (!RENAME_RACE_CODES.includes(errorCode(error) ?? '')) throw error
      await wait(delay)
    }
  }
  await replaceFile(path, content, id)
}

import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { retryWhileInUse } from './atomicWrite'
import { isDirectory } from './files'
import { type ReplaceOptions, replaceFile } from './replaceFile'

/** Writes a file of the user. A folder that was moved away or deleted while the document was open is made again. */
export async function writeFile(
  path: string,
  content: string | Uint8Array,
  options?: ReplaceOptions,
): Promise<void> {
  if (!path) throw new Error('[ERROR] Cannot save file without path.')
  const folder = dirname(path)
  if (!(await isDirectory(folder))) await mkdir(folder, { recursive: true })
  await retryWhileInUse(() => replaceFile(path, content, options))
}

import { dirname } from 'node:path'
import { retryWhileInUse } from './atomicWrite'
import { makeFolder } from './folders'
import { type ReplaceOptions, replaceFile } from './replaceFile'

/** Writes a file of the user. A folder that was moved away or deleted while the document was open is made again. */
export async function writeFile(
  path: string,
  content: string | Uint8Array,
  options?: ReplaceOptions,
): Promise<void> {
  if (!path) throw new Error('[ERROR] Cannot save file without path.')
  await makeFolder(dirname(path))
  await retryWhileInUse(() => replaceFile(path, content, options))
}

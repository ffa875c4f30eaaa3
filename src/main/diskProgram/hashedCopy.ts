import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { lstat, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { NamedBytes } from '#common/bridge/pageGlobals'
import { errorCode } from '../filesystem/errors'
import { openOrdinaryFile } from './ordinaryFile'
import { namingFinalPath, underTemporaryName } from './temporary'
import { renameWithoutReplacing } from './transfer'

/**
 * Copies a file into an existing folder under a name made of its bytes, so that the same image, wherever it came from,
 * is there once. What else has that name, perhaps a link to another file of the user, is neither taken for the copy nor
 * replaced. Resolves to the copy's path.
 */
export async function copyFileWithContentHash(
  source: string | NamedBytes,
  outputFolder: string,
): Promise<string> {
  const isFile = typeof source === 'string'
  return underTemporaryName(outputFolder, async (temporary) => {
    try {
      const copy = createWriteStream(temporary, { flags: 'wx' })
      await pipeline(isFile ? (await openOrdinaryFile(source)).createReadStream() : [source.data], copy)
      const hash = await fileSha1(temporary)
      const extension = extname(isFile ? source : source.name)
      for (let count = 0; ; count++) {
        const destination = join(outputFolder, `${hash}${count ? `-${count}` : ''}${extension}`)
        if (await arrives(temporary, destination, hash)) return destination
      }
    } catch (error) {
      await rm(temporary, { force: true })
      throw namingFinalPath(error, temporary, outputFolder)
    }
  })
}

/** Gives a file its name, or drops it where the same content has that name already. False when something else has it. */
async function arrives(temporary: string, destination: string, hash: string): Promise<boolean> {
  try {
    await renameWithoutReplacing(temporary, destination)
    return true
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error
  }
  const isSame = (await lstat(destination)).isFile() && (await fileSha1(destination)) === hash
  if (isSame) await rm(temporary)
  return isSame
}

async function fileSha1(path: string): Promise<string> {
  const digest = createHash('sha1')
  for await (const chunk of createReadStream(path)) digest.update(chunk)
  return digest.digest('hex')
}

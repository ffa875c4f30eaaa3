import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { exists } from './files'
import { namingFinalPath, underTemporaryName } from './temporary'

/** 64 lower-case hex digits. A text is taken as its UTF-8 bytes. */
export function contentSha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

/**
 * Copies a file into an existing folder under a name made of its bytes, so that the same image, wherever it came from,
 * is there once, and a changed one never replaces the earlier copy. Resolves to the copy's path.
 */
export async function copyFileWithContentHash(source: string, outputFolder: string): Promise<string> {
  const digest = createHash('sha1')
  const hashing = new Transform({
    transform(chunk, _encoding, done) {
      digest.update(chunk)
      done(null, chunk)
    },
  })
  return underTemporaryName(outputFolder, async (temporary) => {
    try {
      await pipeline(createReadStream(source), hashing, createWriteStream(temporary, { flags: 'wx' }))
      const destination = join(outputFolder, digest.digest('hex') + extname(source))
      if (await exists(destination)) await rm(temporary)
      else await rename(temporary, destination)
      return destination
    } catch (error) {
      await rm(temporary, { force: true })
      throw namingFinalPath(error, temporary, outputFolder)
    }
  })
}

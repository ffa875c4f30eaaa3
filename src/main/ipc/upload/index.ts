import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, extname, join, resolve } from 'node:path'
import type { Messages } from 'shell'
import type { UploadRequest } from '#common/bridge/pageGlobals'
import { hasImageExtension } from '#common/filesystem/paths'
import { disk } from '../../filesystem'
import { type UploaderSettings, uploadFromPath } from './uploaders'

/** How long an address may be. */
const MOST_CHARACTERS = 8000
/** How much of anything else the user is shown. */
const SHOWN_OUTPUT = 400

/** Pages say what to upload. With which program is read from the user's own settings. */
export function registerUploaderHandlers(messages: Messages, settings: () => UploaderSettings): void {
  messages.handle('lv::uploader::upload', async (_, { pathname, image }: UploadRequest) => {
    const folder = pathname ? dirname(pathname) : ''
    if (typeof image !== 'string')
      return checked(await uploadBytes(image.data, extname(image.name), settings()), folder)
    const path = resolve(folder, image)
    return (await disk.isImageFile(path)) ? checked(await uploadFromPath(path, settings()), folder) : image
  })
}

/** Some uploaders print an error page and report success: the picture would be nowhere. */
async function checked(output: string, folder: string): Promise<string> {
  const isAddress =
    output.length <= MOST_CHARACTERS &&
    (/^https?:\/\/[^\s<>"]+$/i.test(output) ||
      // Paths within a website name no file on this disk.
      (hasImageExtension(output) &&
        (/^[^\s<>"]+$/.test(output) || (await disk.isFile2(resolve(folder, output))))))
  if (isAddress) return output
  throw new Error(`The uploader printed no address:\n${output.slice(0, SHOWN_OUTPUT)}`)
}

async function uploadBytes(data: Uint8Array, extension: string, settings: UploaderSettings): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'quirelle-upload-'))
  try {
    const path = join(folder, `${Date.now()}${extension}`)
    await writeFile(path, data)
    const address = await uploadFromPath(path, settings)
    if (address.includes(folder)) throw new Error('The uploader returned its own temporary file')
    return address
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

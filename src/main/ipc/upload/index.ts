import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, extname, join, resolve } from 'node:path'
import type { Messages } from 'shell'
import type { UploadRequest } from '#common/bridge/pageGlobals'
import { isImageFile } from '../../filesystem/files'
import { type UploaderSettings, uploadFromPath } from './uploaders'

/** Pages say what to upload. With which program is read from the user's own settings. */
export function registerUploaderHandlers(messages: Messages, settings: () => UploaderSettings): void {
  messages.handle('lv::uploader::upload', (_, { pathname, image }: UploadRequest) => {
    if (typeof image !== 'string') return uploadBytes(image.data, extname(image.name), settings())
    const path = pathname ? resolve(dirname(pathname), image) : resolve(image)
    return isImageFile(path) ? uploadFromPath(path, settings()) : image
  })
}

async function uploadBytes(data: Uint8Array, extension: string, settings: UploaderSettings): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'quirelle-upload-'))
  try {
    const path = join(folder, `${Date.now()}${extension}`)
    await writeFile(path, data)
    return await uploadFromPath(path, settings)
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

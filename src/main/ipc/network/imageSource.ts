import { fileURLToPath } from 'node:url'
import { errorMessage } from '@quirelle/primitives'
import type { Fetch } from 'shell'
import type { FetchResult } from '#common/bridge/pageGlobals'
import { disk } from '../../filesystem'
import { failure, fetchImage, MAX_IMAGE_BYTES } from './image'

const MAX_DATA_ADDRESS_LENGTH = 30 * 1024 * 1024

/** The bytes behind an image's address: a file, the web or the address itself. Never rejects. */
export async function readClipboardImageSource(source: string, fetch: Fetch): Promise<FetchResult> {
  try {
    const { protocol } = new URL(source)
    if (protocol === 'file:') return await readImageFile(source)
    const isData = source.startsWith('data:image/') && source.length <= MAX_DATA_ADDRESS_LENGTH
    if (!isData && !/^https?:$/.test(protocol)) return failure('Unsupported image source')
    return await fetchImage(source, { redirect: 'follow', allowGenericContentType: true }, fetch)
  } catch (error) {
    return failure(errorMessage(error))
  }
}

async function readImageFile(source: string): Promise<FetchResult> {
  const address = new URL(source)
  address.search = ''
  address.hash = ''
  const path = fileURLToPath(address)
  const stats = await disk.readStatus(path)
  if (!stats.isFile) return failure('Not an image file')
  if (stats.size > MAX_IMAGE_BYTES) return failure('Image too large')
  // Some files grow while they are read, and those of the system itself have no size.
  const data = await disk.readStart(path, MAX_IMAGE_BYTES + 1)
  if (data.length > MAX_IMAGE_BYTES) return failure('Image too large')
  return { ok: true, data, mime: /\.svg$/i.test(path) ? 'image/svg+xml' : 'application/octet-stream' }
}

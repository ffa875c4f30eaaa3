import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { sep } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { Clipboard, Fetch } from 'shell'
import { imageType } from '../filesystem/pictures'
import { readClipboardImageSource } from './network/imageSource'

const MIME_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
}

/**
 * A picture that a word processor names in the HTML on the clipboard, as a data address. A web page could name any file of the
 * user's there: only pictures in the folder for temporary files are read, and only while the clipboard is surely none of a
 * page's. Empty for everything else.
 */
export async function readPastedPicture(
  source: string,
  clipboard: Pick<Clipboard, 'isFromWordProcessor'>,
  fetch: Fetch,
): Promise<string> {
  if (!/^file:\/\/\//i.test(source) || !(await clipboard.isFromWordProcessor())) return ''
  const path = await realpath(fileURLToPath(source)).catch(() => '')
  if (!path.startsWith((await realpath(tmpdir())) + sep)) return ''
  const result = await readClipboardImageSource(pathToFileURL(path).href, fetch)
  const type = result.ok ? MIME_TYPES[imageType(result.data) ?? ''] : undefined
  return result.ok && type ? `data:${type};base64,${Buffer.from(result.data).toString('base64')}` : ''
}

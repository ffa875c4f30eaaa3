import { constants } from 'node:fs'
import { open, realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { sep } from 'node:path'

/** How the files of each type begin. */
const SIGNATURES = Object.entries({
  png: /^\x89PNG/,
  jpg: /^\xff\xd8\xff/,
  gif: /^GIF8[79]a/,
  webp: /^RIFF.{4}WEBP/s,
  bmp: /^BM.{4}\0{4}/s,
  tiff: /^(?:II\*\0|MM\0\*)/,
  avif: /^.{4}ftypavif/s,
  heic: /^.{4}ftypheic/s,
  ico: /^\0\0.\0.\0/s,
  emf: /^.{40} EMF/s,
  wmf: /^\xd7\xcd\xc6\x9a/,
  svg: /^(?:\xef\xbb\xbf)?(?:\s|<\?[^>]*>|<!--(?:(?!-->).)*-->|<!DOCTYPE svg[^[>]*(?:\[[^\]]*\]\s*)?>)*<svg[\s>]/s,
})
const HEAD_LENGTH = 4096
/** What pages show, as the second part of its MIME type. */
const SHOWN: Readonly<Record<string, string>> = {
  png: 'png',
  jpg: 'jpeg',
  gif: 'gif',
  webp: 'webp',
  svg: 'svg+xml',
}

/** The whole file, or only its head when that is no picture's; null when there is no such file. */
export async function readPicture(path: string): Promise<Buffer | null> {
  try {
    // A pipe would keep an ordinary reader waiting.
    const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
    try {
      if (!(await file.stat()).isFile()) return null
      const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_LENGTH))
      const head = buffer.subarray(0, bytesRead)
      return imageType(head) ? Buffer.concat([head, await file.readFile()]) : head
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}

/** The extension for what a file holds; undefined when it is no picture. */
export function imageType(content: Uint8Array): string | undefined {
  const head = Buffer.from(content.subarray(0, HEAD_LENGTH)).toString('latin1')
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0]
}

/** A picture in the folder for temporary files as a data address; empty for every other file. */
export async function readTemporaryPicture(path: string): Promise<string> {
  const real = await realpath(path).catch(() => '')
  if (!real.startsWith((await realpath(tmpdir())) + sep)) return ''
  const picture = await readPicture(real)
  const type = picture && SHOWN[imageType(picture) ?? '']
  return type ? `data:image/${type};base64,${picture.toString('base64')}` : ''
}

import { open, stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { contentSha256 } from '../filesystem/contentHash'
import { codedError, errorCode } from '../filesystem/errors'
import type { MarkdownReading } from '../filesystem/markdown'
import { decodeApart } from './foreignWork'

/** In bytes. A page would hang for minutes over more, and all windows for seconds until it has the text. */
const LARGEST_FILE = 64 * 1024 ** 2

export async function loadMarkdownFile(
  pathname: string,
  reading: MarkdownReading,
): Promise<LoadedMarkdownFile> {
  const { bytes, mtimeMs } = await readBytes(resolve(pathname))
  return {
    ...(await decodeApart(bytes, reading)),
    rawBaseline: { exists: true, sizeBytes: bytes.length, mtimeMs, rawSha256: contentSha256(bytes) },
    filename: basename(pathname),
    pathname,
  }
}

/** As `loadMarkdownFile`, but a file that is not there yet, in a folder that is, gives an empty document. */
export async function loadCliMarkdownFile(
  pathname: string,
  defaultEncoding: string,
  reading: MarkdownReading,
): Promise<LoadedMarkdownFile> {
  try {
    return await loadMarkdownFile(pathname, reading)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
  }
  const folder = dirname(resolve(pathname))
  if (!(await stat(folder)).isDirectory()) throw codedError('ENOTDIR', `"${folder}" is no folder`)
  const { lineEnding, trimTrailingNewline = 2 } = reading
  return {
    markdown: '',
    rawBaseline: { exists: false },
    filename: basename(pathname),
    pathname,
    encoding: { encoding: defaultEncoding, isBom: false },
    lineEnding,
    adjustLineEndingOnSave: lineEnding !== 'lf',
    trimTrailingNewline,
    isMixedLineEndings: false,
    isLossy: false,
    isPendingCreation: true,
  }
}

/** The bytes and the time of one and the same file, also when another takes its place meanwhile. */
async function readBytes(path: string): Promise<{ bytes: Buffer; mtimeMs: number }> {
  const handle = await open(path)
  try {
    if ((await handle.stat()).size > LARGEST_FILE) throw codedError('EFBIG', `"${path}" is too large`)
    const bytes = await handle.readFile()
    return { bytes, mtimeMs: (await handle.stat()).mtimeMs }
  } finally {
    await handle.close()
  }
}

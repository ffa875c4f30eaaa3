import { stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { contentSha256 } from '../filesystem/contentHash'
import { codedError, errorCode } from '../filesystem/errors'
import type { MarkdownReading } from '../filesystem/markdown'
import { decodeApart } from './foreignWork'
import { readWholeFile } from './ordinaryFile'

/** In bytes. A page would hang for minutes over more, and all windows for seconds until it has the text. */
const LARGEST_FILE = 64 * 1024 ** 2

export async function loadMarkdownFile(
  pathname: string,
  reading: MarkdownReading,
): Promise<LoadedMarkdownFile> {
  const { bytes, mtimeMs } = await readWholeFile(resolve(pathname), LARGEST_FILE)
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

import { open, stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import type { SaveFormat } from '#common/applicationState/records'
import { adjustTrailingNewlines, type LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { contentSha256 } from './contentHash'
import { decodeFile, encodeFile, guessEncoding } from './encoding'
import { codedError, errorCode } from './errors'

type LineEnding = SaveFormat['lineEnding']
type TrailingNewline = SaveFormat['trimTrailingNewline']

/** In bytes. A page would hang for minutes over more, and all windows for seconds until it has the text. */
const LARGEST_FILE = 64 * 1024 ** 2

/** How the user wants Markdown files to be read. */
export interface MarkdownReading {
  /** For a file that has no line ends, or both kinds. */
  readonly lineEnding: LineEnding
  readonly autoGuessEncoding?: boolean
  readonly trimTrailingNewline?: TrailingNewline
  readonly autoNormalizeLineEndings?: boolean
  /** Of texts that could be in several encodings, one in the user's language is the likeliest. */
  readonly language?: string
  /** Without it, the bytes tell in which encoding they are. */
  readonly encoding?: string
}

export async function loadMarkdownFile(
  pathname: string,
  {
    lineEnding: preferred,
    autoGuessEncoding = true,
    trimTrailingNewline = 2,
    autoNormalizeLineEndings = false,
    language,
    encoding: knownEncoding,
  }: MarkdownReading,
): Promise<LoadedMarkdownFile> {
  const { bytes, mtimeMs } = await readBytes(resolve(pathname))
  const encoding = knownEncoding
    ? { encoding: knownEncoding, isBom: false }
    : guessEncoding(bytes, autoGuessEncoding, language)
  const { text, isLossy } = decodeFile(bytes, encoding)
  const { markdown, lineEnding, isMixed, losesReturns } = readLineEndings(text, preferred)
  return {
    markdown,
    rawBaseline: { exists: true, sizeBytes: bytes.length, mtimeMs, rawSha256: contentSha256(bytes) },
    filename: basename(pathname),
    pathname,
    encoding,
    lineEnding,
    adjustLineEndingOnSave: lineEnding === 'crlf' && !autoNormalizeLineEndings,
    trimTrailingNewline: trimTrailingNewline === 2 ? ownTrailingNewline(markdown) : trimTrailingNewline,
    isMixedLineEndings: isMixed,
    isLossy: isLossy || losesReturns,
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

/** The bytes of a text in its file. Throws an `EncodingLossError` when the encoding cannot hold every character. */
export function encodeMarkdown(text: string, format: SaveFormat): Buffer {
  const finalText = format.adjustLineEndingOnSave ? convertLineEndings(text, format.lineEnding) : text
  return encodeFile(finalText, format.encoding)
}

/** Replaces every line ending. A lone carriage return is not one. */
export function convertLineEndings(text: string, lineEnding: LineEnding): string {
  return lineEnding === 'lf' ? text.replaceAll('\r\n', '\n') : text.replace(/\r?\n/g, '\r\n')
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

function readLineEndings(text: string, preferred: LineEnding) {
  const hasCrlf = text.includes('\r\n')
  const hasLf = hasCrlf ? /(?<!\r)\n/.test(text) : text.includes('\n')
  const isMixed = hasCrlf && hasLf
  const markdown = hasCrlf ? convertLineEndings(text, 'lf') : text
  return {
    markdown,
    lineEnding: hasCrlf === hasLf ? preferred : hasCrlf ? ('crlf' as const) : ('lf' as const),
    isMixed,
    // Two returns before a line feed: one of them would be taken for part of the line ending when it is written.
    losesReturns: !isMixed && markdown.includes('\r\n'),
  }
}

/** The mode that a text already follows, so that opening and saving it changes nothing. */
function ownTrailingNewline(text: string): TrailingNewline {
  if (!text) return 3
  if (text.endsWith('\n\n')) return 2
  const mode = text.endsWith('\n') ? 1 : 0
  return adjustTrailingNewlines(text, mode) === text ? mode : 2
}

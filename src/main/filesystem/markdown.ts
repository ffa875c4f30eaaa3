import type { SaveFormat } from '#common/applicationState/records'
import { adjustTrailingNewlines, type LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { decodeFile, encodeFile, guessEncoding } from './encoding'

const RETURN = 13
const LINE_FEED = 10

type LineEnding = SaveFormat['lineEnding']
type TrailingNewline = SaveFormat['trimTrailingNewline']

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

/** The text in a Markdown file, with what it takes to write the same bytes again. */
export function decodeMarkdown(
  bytes: Buffer,
  {
    lineEnding: preferred,
    autoGuessEncoding = true,
    trimTrailingNewline = 2,
    autoNormalizeLineEndings = false,
    language,
    encoding: knownEncoding,
  }: MarkdownReading,
): Omit<LoadedMarkdownFile, 'rawBaseline' | 'filename' | 'pathname'> {
  const encoding = knownEncoding
    ? { encoding: knownEncoding, isBom: false }
    : guessEncoding(bytes, autoGuessEncoding, language)
  const { text, isLossy } = decodeFile(bytes, encoding)
  const { markdown, lineEnding, isMixed, losesReturns } = readLineEndings(text, preferred)
  return {
    markdown,
    encoding,
    lineEnding,
    adjustLineEndingOnSave: lineEnding === 'crlf' && !autoNormalizeLineEndings,
    trimTrailingNewline: trimTrailingNewline === 2 ? ownTrailingNewline(markdown) : trimTrailingNewline,
    isMixedLineEndings: isMixed,
    isLossy: isLossy || losesReturns,
  }
}

/** The bytes of a text in its file. Throws an `EncodingLossError` when the encoding cannot hold every character. */
export function encodeMarkdown(text: string, format: SaveFormat): Buffer {
  const finalText = format.adjustLineEndingOnSave ? convertLineEndings(text, format.lineEnding) : text
  return encodeFile(finalText, format.encoding)
}

/**
 * Replaces every line ending. A lone carriage return is not one. Millions of them would take seconds, and many times the
 * memory of the text, if each was replaced for itself.
 */
export function convertLineEndings(text: string, lineEnding: LineEnding): string {
  const hasReturns = lineEnding === 'crlf'
  if (!text.includes(hasReturns ? '\n' : '\r\n')) return text
  const converted = new Uint16Array(text.length + (hasReturns ? countLineFeeds(text) : 0))
  let length = 0
  let highest = 0
  for (let at = 0; at < text.length; at += 1) {
    const unit = text.charCodeAt(at)
    if (unit === RETURN && text.charCodeAt(at + 1) === LINE_FEED) continue
    if (unit === LINE_FEED && hasReturns) converted[length++] = RETURN
    converted[length++] = unit
    if (unit > highest) highest = unit
  }
  const written = converted.subarray(0, length)
  return highest < 256
    ? Buffer.from(written).toString('latin1')
    : Buffer.from(written.buffer, 0, written.byteLength).toString('utf16le')
}

function countLineFeeds(text: string): number {
  let count = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count += 1
  return count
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

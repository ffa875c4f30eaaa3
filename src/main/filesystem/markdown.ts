import type { SaveFormat } from '#common/applicationState/records'
import { adjustTrailingNewlines, type LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { decodeFile, encodeFile, guessEncoding } from './encoding'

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

/** Replaces every line ending. A lone carriage return is not one. */
export function convertLineEndings(text: string, lineEnding: LineEnding): string {
  return lineEnding === 'lf' ? text.replaceAll('\r\n', '\n') : text.replace(/\r?\n/g, '\r\n')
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

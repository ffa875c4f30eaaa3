import { isUtf8 } from 'node:buffer'
import { createRequire } from 'node:module'
import type { EncodingId } from '#common/encoding'
import { decode, encode } from './codec'
import { encodingByLetters } from './languageEncodings'

/** The encodings that the detector may choose from, by its own names. Others have not been in use for long. */
const DETECTED: Readonly<Record<string, EncodingId>> = {
  'windows-1250': 'windows1250',
  'windows-1251': 'cp1251',
  'windows-1252': 'cp1252',
  'windows-1253': 'cp1253',
  'windows-1254': 'cp1254',
  'windows-1255': 'cp1255',
  'windows-1256': 'cp1256',
  'windows-1257': 'cp1257',
  'iso-8859-2': 'iso88592',
  'iso-8859-5': 'iso88595',
  'iso-8859-6': 'arabic',
  'koi8-r': 'koi8r',
  'koi8-u': 'koi8u',
  gb18030: 'gb18030',
  big5hkscs: 'big5',
  big5: 'big5',
  cp932: 'shiftjis',
  'euc-jp': 'eucjp',
  cp949: 'euckr',
}

const SAMPLE_BYTES = 64 * 1024

const require = createRequire(import.meta.url)

/** Loaded for the first file that is not UTF-8. */
const detector = (): typeof import('jschardet') => require('jschardet')

/**
 * The most likely encoding of a file without a byte-order mark that is not plain UTF-8. `languages` are the user's, like
 * "de" or "pt-BR".
 */
export function detectEncoding(bytes: Buffer, languages: readonly string[]): string {
  if (bytes.includes(0)) {
    // A power failure can leave a text with nothing but zeros behind it.
    const end = bytes.findLastIndex((byte) => byte !== 0) + 1
    const wide = detectWideEncoding(bytes.subarray(0, Math.ceil(end / 4) * 4))
    if (wide) return wide
    if (isUtf8(bytes)) return 'utf8'
  }
  const sample = nonAsciiSample(bytes)
  if (isDamagedUtf8(sample)) return 'utf8'
  const read = encodingByLetters(sample, languages)
  if (read) return read
  const guesses = detector()
    .detectAll(sample, { detectEncodings: Object.keys(DETECTED), minimumThreshold: 0 })
    .flatMap(({ encoding }) => DETECTED[encoding?.toLowerCase() ?? ''] ?? [])
  // An encoding that knows every byte of the text is likelier than a better guess that does not.
  return guesses.find((guess) => holdsEveryByte(guess, sample)) ?? guesses[0] ?? 'utf8'
}

/**
 * UTF-16 and UTF-32, whose two byte orders differ in where the zeros stand. In UTF-32 every other pair of bytes is
 * empty; in UTF-16 none is, and the byte order shows in blanks and line ends, which every text has.
 */
function detectWideEncoding(bytes: Buffer): EncodingId | null {
  if (bytes.length % 2 !== 0) return null
  const pairs = Math.min(bytes.length, SAMPLE_BYTES) / 2
  const seen = { controls: 0, emptyFirst: 0, emptySecond: 0, littleBlanks: 0, bigBlanks: 0 }
  for (let pair = 0; pair < pairs; pair += 1) {
    const first = bytes[pair * 2] ?? 0
    const second = bytes[pair * 2 + 1] ?? 0
    if (first === 0 && second === 0) seen[pair % 2 === 0 ? 'emptyFirst' : 'emptySecond'] += 1
    if (isControl(first) || isControl(second)) seen.controls += 1
    if (second === 0 && isBlank(first)) seen.littleBlanks += 1
    if (first === 0 && isBlank(second)) seen.bigBlanks += 1
  }
  if (seen.emptyFirst > pairs / 3) return 'utf32be'
  if (seen.emptySecond > pairs / 3) return 'utf32le'
  // A stray zero in a text of single bytes.
  if (seen.controls < pairs / 4 && isUtf8(bytes)) return null
  if (seen.littleBlanks === seen.bigBlanks) return null
  return seen.littleBlanks > seen.bigBlanks ? 'utf16le' : 'utf16be'
}

function isBlank(byte: number): boolean {
  return byte === 0x20 || byte === 0x0a || byte === 0x0d
}

function isControl(byte: number): boolean {
  return byte < 0x20 && byte !== 0x09 && !isBlank(byte)
}

/** A text of another encoding holds what looks like a character of UTF-8 only by rare chance. */
function isDamagedUtf8(sample: Buffer): boolean {
  const beyondAscii = sample.toString().match(/[^\0-\x7f]/g) ?? []
  const broken = beyondAscii.filter((character) => character === '\uFFFD')
  return beyondAscii.length > broken.length * 2
}

/** The part of the file, from one line's end to another's, that begins with the first byte beyond ASCII. */
function nonAsciiSample(bytes: Buffer): Buffer {
  const first = bytes.findIndex((byte) => byte > 127)
  const start = bytes.lastIndexOf('\n', Math.max(first, 0)) + 1
  if (bytes.length - start <= SAMPLE_BYTES) return bytes.subarray(start)
  const end = bytes.lastIndexOf('\n', start + SAMPLE_BYTES)
  return bytes.subarray(start, end > start ? end : start + SAMPLE_BYTES)
}

function holdsEveryByte(encoding: string, sample: Buffer): boolean {
  return encode(decode(sample, encoding), encoding).equals(sample)
}

/// <reference lib="es2024.string" />
import { isUtf8 } from 'node:buffer'
import { type Encoding, getEncodingName } from '#common/encoding'
import { decode, encode, isKnownEncoding } from './codec'
import { detectEncoding } from './detectEncoding'

/** In the order in which they are tested: the mark of UTF-32 LE begins with that of UTF-16 LE. */
const BOM_ENCODINGS: readonly (readonly [string, Buffer])[] = [
  ['utf8', Buffer.from([0xef, 0xbb, 0xbf])],
  ['utf32be', Buffer.from([0x00, 0x00, 0xfe, 0xff])],
  ['utf32le', Buffer.from([0xff, 0xfe, 0x00, 0x00])],
  ['utf16be', Buffer.from([0xfe, 0xff])],
  ['utf16le', Buffer.from([0xff, 0xfe])],
]

const SAMPLE_LENGTH = 8

/** A text holds characters that the encoding of its file has no bytes for. */
class EncodingLossError extends Error {
  override readonly name = 'EncodingLossError'

  constructor(encoding: Encoding, sample: readonly string[]) {
    const characters = sample.length > 0 ? ` (${sample.map((one) => JSON.stringify(one)).join(', ')})` : ''
    super(
      `Cannot save using "${getEncodingName(encoding)}" because some characters${characters} cannot be represented. ` +
        'Open the Command Palette, run "Change Encoding", select UTF-8, and save again.',
    )
  }
}

export function guessEncoding(bytes: Buffer, autoGuessEncoding: boolean, language = 'en'): Encoding {
  for (const [encoding, mark] of BOM_ENCODINGS) {
    if (bytes.subarray(0, mark.length).equals(mark)) return { encoding, isBom: true }
  }
  // Detectors sometimes take UTF-8 for an older encoding with two bytes a character.
  if (!autoGuessEncoding || (!bytes.includes(0) && isUtf8(bytes))) return { encoding: 'utf8', isBom: false }
  const languages = [language, Intl.DateTimeFormat().resolvedOptions().locale]
  return { encoding: detectEncoding(bytes, languages), isBom: false }
}

/** The text of a file's bytes. `isLossy`: encoding it would not give the same bytes again. */
export function decodeFile(bytes: Buffer, encoding: Encoding): { text: string; isLossy: boolean } {
  requireKnown(encoding.encoding)
  const body = bytes.subarray(markOf(encoding).length)
  const text = decode(body, encoding.encoding)
  const isLossy = encoding.encoding === 'utf8' ? !isUtf8(body) : !encode(text, encoding.encoding).equals(body)
  return { text, isLossy }
}

/** The bytes of a text in its file. Throws an `EncodingLossError` rather than lose a character. */
export function encodeFile(text: string, encoding: Encoding): Buffer {
  requireKnown(encoding.encoding)
  const body = encode(text, encoding.encoding)
  const isIntact =
    encoding.encoding === 'utf8' ? text.isWellFormed() : decode(body, encoding.encoding) === text
  if (!isIntact) {
    throw new EncodingLossError(encoding, getUnrepresentableCharacterSample(text, encoding.encoding))
  }
  return encoding.isBom ? Buffer.concat([markOf(encoding), body]) : body
}

/** The first characters of the text, each once, that the encoding has no bytes for. */
function getUnrepresentableCharacterSample(text: string, encoding: string): string[] {
  const seen = new Set<string>()
  const sample: string[] = []
  for (const character of text) {
    if (seen.has(character)) continue
    seen.add(character)
    if (decode(encode(character, encoding), encoding) !== character) sample.push(character)
    if (sample.length === SAMPLE_LENGTH) break
  }
  return sample
}

function requireKnown(encoding: string): void {
  if (!isKnownEncoding(encoding)) throw new Error(`"${encoding}" encoding is not supported.`)
}

function markOf({ encoding, isBom }: Encoding): Buffer {
  const mark = isBom ? BOM_ENCODINGS.find(([marked]) => marked === encoding)?.[1] : undefined
  return mark ?? Buffer.alloc(0)
}

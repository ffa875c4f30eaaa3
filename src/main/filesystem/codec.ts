import { isAscii } from 'node:buffer'
import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Its tables are large, and most people's files are all UTF-8: it is loaded for the first one that is not. */
const iconv = (): typeof import('iconv-lite') => require('iconv-lite')

export function isKnownEncoding(encoding: string): boolean {
  return encoding === 'utf8' || iconv().encodingExists(encoding)
}

/** Byte-order marks are characters like others here: none is removed or added. */
export function decode(bytes: Buffer, encoding: string): string {
  // Most files are plain ASCII, which decodes many times faster as such.
  if (encoding === 'utf8') return bytes.toString(isAscii(bytes) ? 'latin1' : 'utf8')
  return iconv().decode(bytes, codecOf(encoding), { stripBOM: false })
}

export function encode(text: string, encoding: string): Buffer {
  return encoding === 'utf8' ? Buffer.from(text) : iconv().encode(text, codecOf(encoding), { addBOM: false })
}

/** Users know `ascii` as ISO 8859-1, so it must hold more than ASCII. */
function codecOf(encoding: string): string {
  return encoding === 'ascii' ? 'iso88591' : encoding
}

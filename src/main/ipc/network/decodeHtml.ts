import { TextDecoder } from 'node:util'

/** Where a page has to declare its encoding. */
const DECLARATION_BYTES = 1024
const MARKS: Readonly<Record<string, string>> = { '\xff\xfe': 'utf-16le', '\xfe\xff': 'utf-16be' }

/** The mark at a page's start wins over the server's header, and that over the page's own declaration. */
export function decodeHtml(bytes: Buffer, contentType: string, undeclared = 'utf-8'): string {
  const start = bytes.toString('latin1', 0, DECLARATION_BYTES)
  const own = start.match(/<meta\b[^<>]*>/gi)?.find((tag) => /charset/i.test(tag))
  const declared = MARKS[start.slice(0, 2)] ?? charsetIn(contentType) ?? charsetIn(own ?? '')
  return decoderFor(declared ?? undeclared).decode(bytes)
}

function charsetIn(text: string): string | undefined {
  return text.match(/charset\s*=\s*["']?([\w.:-]+)/i)?.[1]
}

function decoderFor(charset: string): TextDecoder {
  try {
    return new TextDecoder(charset)
  } catch {
    return new TextDecoder()
  }
}

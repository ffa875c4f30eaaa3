import { isEndlessDrawing } from './endlessDrawing'

const VALUE = /=\s*(?:"([^"<]*)"|'([^'<]*)')/g
const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

/** Whether the file of a drawing holds one that would stop the window, also in one of the drawings in it. */
export function isEndlessFile(bytes: Uint8Array): boolean {
  const markup = new TextDecoder(encodingOf(bytes)).decode(bytes)
  if (isEndlessDrawing(markup)) return true
  for (const [, doubleQuoted, quoted = ''] of markup.matchAll(VALUE)) {
    const value = doubleQuoted ?? quoted
    if (value.length > 99 && isEndlessPicture(withoutEntities(value))) return true
  }
  return false
}

/** Whether an address that holds all of a picture holds one that would stop the window. */
export function isEndlessPicture(address: string): boolean {
  if (!/^[\0- ]*d\s*a\s*t\s*a\s*:/i.test(address)) return false
  try {
    const { pathname, search } = new URL(address)
    const type = pathname.split(',', 1)[0] ?? ''
    if (!/svg/i.test(type)) return false
    const data = (pathname + search)
      .slice(type.length + 1)
      .replace(/%([\da-f]{2})/gi, (_, code: string) => characterOf(code, 16))
    // The browser is content with too few of the signs that end such a text.
    const file = /;\s*base64\s*$/i.test(type) ? atob(data.replace(/=+\s*$/, '')) : data
    return isEndlessFile(Uint8Array.from(file, (character) => character.charCodeAt(0)))
  } catch {
    // The browser cannot read it either.
    return false
  }
}

function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  return first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
}

const withoutEntities = (text: string): string =>
  !text.includes('&')
    ? text
    : text.replace(
        /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi,
        (entity, hexadecimal?: string, decimal?: string, name = '') => {
          if (hexadecimal) return characterOf(hexadecimal, 16)
          return decimal ? characterOf(decimal, 10) : (ENTITIES[name] ?? entity)
        },
      )

const characterOf = (code: string, base: number): string => String.fromCharCode(Number.parseInt(code, base))

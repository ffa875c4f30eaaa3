import { closeSync, existsSync, openSync, readSync, statSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import { unescape as decode } from 'node:querystring'

/** How PNG, JPEG, GIF, WebP, BMP, TIFF, AVIF, HEIC, icon, EMF, WMF and SVG files begin. */
const SIGNATURES = [
  /^(?:\x89PNG|\xff\xd8\xff|GIF8[79]a|RIFF.{4}WEBP|BM.{4}\0{4}|II\*\0|MM\0\*|.{4}ftyp(?:avif|heic)|\0\0.\0.\0)/s,
  /^(?:.{40} EMF|\xd7\xcd\xc6\x9a)/s,
  /^(?:\xef\xbb\xbf)?\s*(?:<[?!].*)?<svg[\s>]/s,
]
const HEAD_LENGTH = 4096

const NOT_A_FILE = /^(?:https?:\/\/|data:)/i
/** Looks ahead for the value, so that one inside another's quotes hides nothing. */
const HTML_SOURCE = /\b(?:src|poster)(?=\s*=\s*(?:"([^"]*)|'([^']*)|([^\s>]*)))/gi
/** Front matter that names files for a book. */
const FILE_METADATA = ['css', 'stylesheet', 'cover-image']

/**
 * Pandoc packs any file that a document calls an image, a key or a password list too. This takes such files out of its
 * document tree, and lists them. The content decides: `photo.png` may be a link to anything.
 */
export function withImagesOnly(tree: string, folder = '.'): { tree: string; refused: string[] } {
  const refused = new Set<string>()
  const isRefused = (address: string): boolean => {
    const isOther = !NOT_A_FILE.test(address) && !filesAt(address, folder).every(isImage)
    if (isOther) refused.add(address)
    return isOther
  }
  const withoutSource = (name: string, ...values: unknown[]): string => {
    const address = values.slice(0, 3).join('').trim()
    // Character references could spell any path.
    const isDisguised = address.includes('&') && !NOT_A_FILE.test(address)
    return isDisguised || isRefused(address) ? `data-${name}` : name
  }

  const document = JSON.parse(tree)
  const cover = plainText(document.meta['cover-image'])
  for (const name of FILE_METADATA) delete document.meta[name]
  if (cover && !isRefused(cover)) document.meta['cover-image'] = { t: 'MetaString', c: cover }
  // An image is {t: "Image", c: [attributes, description, [address, title]]}, HTML {t: "Raw…", c: [format, text]}.
  const checked = JSON.stringify(document, (_, node) => {
    if (node?.t === 'Image' && isRefused(node.c[2][0])) return { t: 'Span', c: [['', [], []], node.c[1]] }
    if (node?.t !== 'RawInline' && node?.t !== 'RawBlock') return node
    return { t: node.t, c: [node.c[0], node.c[1].replace(HTML_SOURCE, withoutSource)] }
  })
  return { tree: checked, refused: [...refused] }
}

/** The files that pandoc may take an address for: its releases and formats differ in what they cut off and decode. */
function filesAt(address: string, folder: string): string[] {
  const paths = [address, address.replace(/^file:(?:\/\/[^/]*)?(?:\/(?=[a-z]:))?/i, '')]
    .flatMap((path) => [path, path.replace(/[?#].*/s, '')])
    .flatMap((path) => [path, decode(path)])
    .flatMap((path) => [path, path.replaceAll('\\', '/')])
  // Not normalised: ".." behind a symbolic link leads elsewhere than it reads.
  return [...new Set(paths)]
    .map((path) => (isAbsolute(path) ? path : `${resolve(folder)}/${path}`))
    .filter((path) => existsSync(path))
}

function isImage(path: string): boolean {
  try {
    if (!statSync(path).isFile()) return false
    const file = openSync(path, 'r')
    try {
      const head = Buffer.alloc(HEAD_LENGTH)
      const text = head.toString('latin1', 0, readSync(file, head))
      return SIGNATURES.some((signature) => signature.test(text))
    } finally {
      closeSync(file)
    }
  } catch {
    return false
  }
}

/** A value of the front matter, which pandoc has read as Markdown. */
function plainText(node: unknown): string {
  if (typeof node === 'string') return node
  if (Array.isArray(node)) return node.map(plainText).join('')
  if (typeof node !== 'object' || node === null) return ''
  return 'c' in node ? plainText(node.c) : ' '
}

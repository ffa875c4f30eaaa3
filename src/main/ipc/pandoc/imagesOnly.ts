import { closeSync, existsSync, openSync, readSync, statSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import { unescape as decode } from 'node:querystring'
import type { Fetch } from 'shell'
import { fetchImage } from '../network/image'

/** How the files of each type begin. */
const SIGNATURES = Object.entries({
  'image/png': /^\x89PNG/,
  'image/jpeg': /^\xff\xd8\xff/,
  'image/gif': /^GIF8[79]a/,
  'image/webp': /^RIFF.{4}WEBP/s,
  'image/bmp': /^BM.{4}\0{4}/s,
  'image/tiff': /^(?:II\*\0|MM\0\*)/,
  'image/avif': /^.{4}ftypavif/s,
  'image/heic': /^.{4}ftypheic/s,
  'image/x-icon': /^\0\0.\0.\0/s,
  'image/x-emf': /^.{40} EMF/s,
  'image/x-wmf': /^\xd7\xcd\xc6\x9a/,
  'image/svg+xml':
    /^(?:\xef\xbb\xbf)?(?:\s|<\?[^>]*>|<!--(?:(?!-->).)*-->|<!DOCTYPE svg[^[>]*(?:\[[^\]]*\]\s*)?>)*<svg[\s>]/s,
})
const HEAD_LENGTH = 4096

/** Begins with a host, or with a scheme that is neither "file" nor a drive. */
const NOT_A_FILE = /^(?:\/\/|(?!file:)[a-z][a-z\d+.-]+:)/i
/** Looks ahead for the value, so that one inside another's quotes hides nothing. */
const HTML_SOURCE = /(?<![\w-])(?:src|poster)(?=\s*=\s*(?:"([^"]*)|'([^']*)|([^\s>]*)))/gi
/** Front matter that names files for a book. */
const FILE_METADATA = ['css', 'stylesheet', 'cover-image']
const DOWNLOADS_AT_ONCE = 6

/** The address that pandoc gets for an image, or why it gets none. */
type Verdict = { readonly address: string } | { readonly refusal: Refusal }
export type Refusal = 'noImage' | 'notLoaded'

interface ImageOptions {
  /** Where relative paths count from. */
  readonly folder?: string | undefined
  /** The format also packs what the document's HTML refers to. */
  readonly packsHtml: boolean
  readonly fetch: Fetch
}

/**
 * Pandoc packs anything that a document calls an image: a key, a password list, a page of the intranet. This takes such
 * things out of its document tree, and lists them. The content decides, since `photo.png` may be a link to anything. What
 * is not a file is loaded here and handed over as data: asked a second time, a server could send something else.
 */
export async function withImagesOnly(
  tree: string,
  { folder = '.', packsHtml, fetch }: ImageOptions,
): Promise<{ tree: string; refused: ReadonlyMap<string, Refusal> }> {
  const document = JSON.parse(tree)
  const cover = plainText(document.meta['cover-image'])
  for (const name of FILE_METADATA) delete document.meta[name]

  const addresses = new Set<string>()
  replaceAddresses(document, packsHtml, (address) => (addresses.add(address) ? address : null))
  const verdicts = await judgeAll([...addresses], folder, fetch)
  // Pandoc reads a cover from a file only.
  if (cover && packsHtml) {
    const verdict = NOT_A_FILE.test(cover) ? ({ refusal: 'notLoaded' } as const) : judgeFile(cover, folder)
    if ('address' in verdict) document.meta['cover-image'] = { t: 'MetaString', c: cover }
    else if (!verdicts.has(cover)) verdicts.set(cover, verdict)
  }

  const refused = new Map<string, Refusal>()
  for (const [address, verdict] of verdicts) if ('refusal' in verdict) refused.set(address, verdict.refusal)
  const checked = replaceAddresses(document, packsHtml, (address) => {
    const verdict = verdicts.get(address)
    return verdict && 'address' in verdict ? verdict.address : null
  })
  return { tree: checked, refused }
}

/**
 * Writes the tree with other addresses; null leaves an image out. An image is
 * {t: "Image", c: [attributes, description, [address, title]]}, HTML is {t: "Raw…", c: [format, text]}.
 */
function replaceAddresses(
  document: unknown,
  packsHtml: boolean,
  replace: (address: string) => string | null,
): string {
  const replaceSource = (name: string, ...values: unknown[]): string => {
    const written = values.slice(0, 3).join('').trim()
    const isFile = !NOT_A_FILE.test(written)
    // Character references could spell any path.
    if (isFile && written.includes('&')) return `data-${name}`
    const address = replace(written.replaceAll('&amp;', '&'))
    if (address === null) return `data-${name}`
    // Without quotes, which could end those of another attribute.
    return isFile ? name : `${name}=${address} data-${name}`
  }
  return JSON.stringify(document, (_, node) => {
    if (node?.t === 'Image') {
      const [attributes, description, [written, title]] = node.c
      const address = replace(written)
      if (address === null) return { t: 'Span', c: [['', [], []], description] }
      return { t: 'Image', c: [attributes, description, [address, title]] }
    }
    if (!packsHtml || (node?.t !== 'RawInline' && node?.t !== 'RawBlock')) return node
    return { t: node.t, c: [node.c[0], node.c[1].replace(HTML_SOURCE, replaceSource)] }
  })
}

async function judgeAll(
  addresses: readonly string[],
  folder: string,
  fetch: Fetch,
): Promise<Map<string, Verdict>> {
  const verdicts = new Map<string, Verdict>()
  const waiting = addresses.values()
  const work = async () => {
    for (const address of waiting)
      verdicts.set(
        address,
        NOT_A_FILE.test(address) ? await download(address, fetch) : judgeFile(address, folder),
      )
  }
  await Promise.all(Array.from({ length: DOWNLOADS_AT_ONCE }, work))
  return verdicts
}

async function download(address: string, fetch: Fetch): Promise<Verdict> {
  const options = { redirect: 'follow', allowGenericContentType: true } as const
  // The desktop fetches from the web only; Node decodes data without any request.
  const load = /^data:/i.test(address) ? globalThis.fetch : fetch
  const result = await fetchImage(address.replace(/^(?=\/\/)/, 'https:'), options, load)
  if (!result.ok) return { refusal: 'notLoaded' }
  const bytes = Buffer.from(result.data)
  const type = imageType(bytes)
  return type ? { address: `data:${type};base64,${bytes.toString('base64')}` } : { refusal: 'noImage' }
}

/** Pandoc itself reports a missing file. */
const judgeFile = (address: string, folder: string): Verdict =>
  filesAt(address, folder).every(isImage) ? { address } : { refusal: 'noImage' }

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
      return imageType(head.subarray(0, readSync(file, head))) !== undefined
    } finally {
      closeSync(file)
    }
  } catch {
    return false
  }
}

function imageType(content: Buffer): string | undefined {
  const head = content.toString('latin1', 0, HEAD_LENGTH)
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0]
}

/** A value of the front matter, which pandoc has read as Markdown. */
function plainText(node: unknown): string {
  if (typeof node === 'string') return node
  if (Array.isArray(node)) return node.map(plainText).join('')
  if (typeof node !== 'object' || node === null) return ''
  return 'c' in node ? plainText(node.c) : ' '
}

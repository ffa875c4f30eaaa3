import { isEndlessPicture } from '@quirelle/drawings'
import { DATA_URL_REG, IMAGE_EXT_REG, URL_REG } from '../config/constants'
import { encodeLinkTitle, escapeLinkAttribute } from './markdownEscape'
import { isWin } from './platform'

declare global {
  /** Folder of the document in the editor, set by the host; empty for one that was never saved. */
  var DIRNAME: string | undefined
}

interface ImageSource {
  /** The address has no image extension: only a request can tell whether it is an image. */
  readonly isUnknownType: boolean
  /** What the browser loads; empty when there is nothing to load. */
  readonly src: string
}

export interface LoadedImage {
  readonly url: string
  readonly width: number
  readonly height: number
}

const DEFAULT_OBJECT_WIDTH = 300
const DEFAULT_OBJECT_HEIGHT = 150

const ABSOLUTE_LOCAL_REG = /^(?:\/|\\\\|[a-z]:[\\/])./i
const URL_SCHEME_REG = /^[a-z][a-z\d+.-]+:/i
const FILE_URL_REG = /^file:\/\//i
const IMAGE_CONTENT_TYPE = /^image\/(?:jpeg|png|gif|svg\+xml|webp)$/

const documentFolder = (): string => globalThis.DIRNAME ?? ''

/** A path as part of an address, where "%", "?" and "#" would mean something else. */
export const encodeDirnameForUrl = (folder: string): string =>
  folder.replaceAll('%', '%25').replaceAll('?', '%3F').replaceAll('#', '%23')

export function localPathToFileUrl(path: string): string {
  const slashed = path.replaceAll('\\', '/')
  if (/^\/\/[^/]+\/[^/]/.test(slashed)) return `file:${slashed}`
  return /^[a-z]:\//i.test(slashed) ? `file:///${slashed}` : `file://${slashed}`
}

/** Joins a relative path to a folder, following "." and ".." segments. */
function joinPath(folder: string, path: string): string {
  const slashedFolder = folder.replaceAll('\\', '/')
  const [root = ''] = slashedFolder.match(/^(?:\/\/[^/]+\/[^/]+|[a-z]:)?\/?/i) ?? []
  const segments: string[] = []
  for (const segment of `${slashedFolder.slice(root.length)}/${path.replaceAll('\\', '/')}`.split('/')) {
    if (segment === '..') segments.pop()
    else if (segment !== '' && segment !== '.') segments.push(segment)
  }
  return `${root.replace(/\/$/, '')}/${segments.join('/')}`
}

const fileUrlInFolder = (folder: string, path: string): string =>
  localPathToFileUrl(joinPath(encodeDirnameForUrl(folder), path))

/** What the browser has to load for an image source as it stands in the document. */
export function getImageSrc(src: string): ImageSource {
  const isRemote = URL_REG.test(src)
  if (!IMAGE_EXT_REG.test(src)) {
    const isShown = isRemote || (DATA_URL_REG.test(src) && !isEndlessPicture(src))
    return { isUnknownType: isRemote, src: isShown ? src : '' }
  }
  if (isRemote || FILE_URL_REG.test(src)) return { isUnknownType: false, src }
  const folder = documentFolder()
  const isRelative = !ABSOLUTE_LOCAL_REG.test(src)
  return {
    isUnknownType: false,
    src: isRelative && folder ? fileUrlInFolder(folder, src) : localPathToFileUrl(src),
  }
}

/** The source to write into exported HTML, which no longer lies next to the document's images. */
export function resolveExportImageSrc(src: string, folder = documentFolder()): string {
  if (URL_SCHEME_REG.test(src) || !IMAGE_EXT_REG.test(src)) return src
  const path = src.replace(/%5c/gi, '/')
  if (ABSOLUTE_LOCAL_REG.test(path)) return localPathToFileUrl(path)
  return folder ? fileUrlInFolder(folder, path) : src
}

/** A link to a local file as an address that holds wherever the text is put. `folder` is the document's. */
export function resolveLinkHref(href: string, folder = documentFolder()): string {
  if (!href || href.startsWith('#')) return href
  if (ABSOLUTE_LOCAL_REG.test(href)) return localPathToFileUrl(href)
  return URL_SCHEME_REG.test(href) || !folder ? href : fileUrlInFolder(folder, href)
}

/**
 * An image source as the destination of a Markdown image. In a path, "?" and "%" are made literal unless they already
 * form a query after the file name or an escape; a caller that holds a bare file name passes it through
 * `encodeDirnameForUrl` first.
 */
export function encodeImageSrc(src: string): string {
  const isAddress = URL_SCHEME_REG.test(src)
  const isQueryAt = (index: number) => IMAGE_EXT_REG.test(src.slice(0, index))
  const path = isAddress
    ? src
    : src
        .replace(/\?/g, (mark, index: number) => (isQueryAt(index) ? mark : '%3F'))
        .replace(/%(?![\da-f]{2})/gi, '%25')
  const destination = URL_REG.test(src) ? path : path.replaceAll('#', '%23')
  return escapeLinkAttribute(destination.replaceAll(' ', '%20').replaceAll('(', '%28').replaceAll(')', '%29'))
}

/** A bracket without its counterpart, or a last backslash, would end the description too early or never. */
export function encodeDescription(text: string): string {
  const opening: number[] = []
  const alone: number[] = []
  for (let index = 0; index < text.length; index += 1) {
    if (text[index] === '\\') {
      index += 1
      if (index === text.length) alone.push(index - 1)
    } else if (text[index] === '[') opening.push(index)
    else if (text[index] === ']' && opening.pop() === undefined) alone.push(index)
  }
  const escaped = new Set([...opening, ...alone])
  return text.replace(/[[\]\\]/g, (mark, index: number) => (escaped.has(index) ? `\\${mark}` : mark))
}

export function imageToMarkdown({
  src,
  alt = '',
  title = '',
}: {
  src: string
  alt?: string
  title?: string
}): string {
  const titlePart = title ? ` "${encodeLinkTitle(title)}"` : ''
  return `![${encodeDescription(alt)}](${encodeImageSrc(src)}${titlePart})`
}

/** The `src` of an HTML image tag: Windows paths are no addresses. */
export function correctImageSrc(src: string): string {
  if (!isWin) return src
  const path = src.startsWith('\\\\?\\') ? src.slice(4) : src
  return path !== src || /^[a-z]:[\\/]./i.test(src) ? `file:///${path.replaceAll('\\', '/')}` : src
}

/** Whether the browser gave an image the size that it gives to all without one of their own. */
export const usesDefaultObjectSize = (width: unknown, height: unknown): boolean =>
  typeof width === 'number' &&
  typeof height === 'number' &&
  (width === DEFAULT_OBJECT_WIDTH || height === DEFAULT_OBJECT_HEIGHT)

function isSameOrigin(url: string): boolean {
  try {
    return new URL(url, location.href).origin === location.origin
  } catch {
    return true
  }
}

/** Asks the server whether an address is an image; null when it cannot be asked or does not say. */
export async function checkImageContentType(url: string): Promise<boolean | null> {
  if (!isSameOrigin(url)) return null
  try {
    const response = await fetch(url, { method: 'HEAD' })
    const [contentType = ''] = (response.headers.get('content-type') ?? '').split(';')
    if (response.status !== 200 || !contentType) return null
    return IMAGE_CONTENT_TYPE.test(contentType.trim())
  } catch {
    return null
  }
}

export async function loadImage(url: string, detectContentType = false): Promise<LoadedImage> {
  if (detectContentType && (await checkImageContentType(url)) === false) throw new Error('not an image.')
  const image = new Image()
  return new Promise((resolve, reject) => {
    image.onload = () => resolve({ url, width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = reject
    image.src = url
  })
}

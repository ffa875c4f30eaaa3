import type { FetchResult } from '#common/bridge/pageGlobals'
import { isWindows } from '.'
import { canvasToPng, MAX_PIXELS } from './png'

const DECODE_LIMIT_MS = 15_000

/** What goes onto the clipboard beside an image that the engine has copied. */
interface ImageCompanions {
  readonly src?: string
  readonly marker?: string
  readonly text?: string
  readonly html?: string
}

/** Returns false when a newer copy, or whatever else came onto the clipboard while the image loaded, has won. */
export async function copyImageToClipboard(
  load: () => Promise<Uint8Array>,
  { marker, src, text, html }: ImageCompanions = {},
  isCurrent = () => true,
): Promise<boolean> {
  const { clipboard } = desktopBridge
  const ticket = await clipboard.beginImageCopy(marker, src)
  if (ticket === null) return false
  try {
    const png = await load()
    return isCurrent() && (await clipboard.writeImage(png, { ticket, text, html }))
  } finally {
    await clipboard.cancelImageCopy(ticket)
  }
}

/** The main process reads the image: a page may not read the pixels of one from the web. */
export async function readImagePng(source: string): Promise<Uint8Array> {
  return (await drawAsPng(fetched(await desktopBridge.clipboard.readImageSource(source)))).png
}

/** An image with `scale` pixels in the place of each of its own, and its own width. */
export async function drawAsPng(
  file: ReturnType<typeof fetched>,
  scale = 1,
): Promise<{ readonly png: Uint8Array; readonly width: number }> {
  const image = await decode(file)
  const width = image.naturalWidth * scale
  const height = image.naturalHeight * scale
  if (width * height === 0 || width * height > MAX_PIXELS) throw new Error('Image dimensions are too large')
  const png = await canvasToPng(width, height, (context) => context.drawImage(image, 0, 0, width, height))
  if (!png) throw new Error('Image could not be copied')
  return { png, width: image.naturalWidth }
}

/** Throws the failure that the main process reported. */
export function fetched(result: FetchResult): { readonly mime: string; readonly data: Uint8Array } {
  if (!result.ok) throw new Error(result.error)
  return result
}

function decode({ mime, data }: ReturnType<typeof fetched>): Promise<HTMLImageElement> {
  const image = new Image()
  const reader = new FileReader()
  let timer: ReturnType<typeof setTimeout>
  return new Promise<HTMLImageElement>((resolve, reject) => {
    timer = setTimeout(() => reject(new Error('Image decoding timed out')), DECODE_LIMIT_MS)
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('Image could not be decoded'))
    // From a blob's address, a drawing with HTML in it would make the canvas unreadable.
    reader.onload = () => {
      image.src = String(reader.result)
    }
    reader.readAsDataURL(new Blob([data.slice()], { type: mime }))
  }).finally(() => clearTimeout(timer))
}

/** The path behind a file's address; every other address as it is. */
export function clipboardImagePath(source: string, hasDrives = isWindows): string {
  const { protocol, host, pathname } = new URL(source)
  if (protocol !== 'file:') return source
  const file = decodeURIComponent(pathname)
  if (host) return `//${host}${file}`
  return hasDrives && /^\/[a-z]:/i.test(file) ? file.slice(1) : file
}

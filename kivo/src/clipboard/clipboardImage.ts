import { withAttributes } from '../block/formatting/inlineImage'
import type { ImageClipboardData } from '../config/options'
import type { Engine } from '../engine'
import { parseInline } from '../inline/parseInline'
import type { HtmlTagToken, ImageToken } from '../inline/token'
import { isImageToken } from '../inline/token'
import { getImageSrc, imageToMarkdown } from '../utils/image'
import { parseHtml } from './markedHtml'

/** A copied image: it is pasted as it was written, while other programs get one that they can show. */
export interface ImageClipboardRecord {
  readonly version: 1
  readonly markdown: string
  /** What shows the image outside the document, where a relative path means nothing. */
  readonly src: string
  /** The document that it was copied from. */
  readonly documentId: string
}

/** A record from the clipboard. Any web page can make one up: only the host knows the markers of its own copies. */
export interface PastedImage extends ImageClipboardRecord {
  readonly marker: string
}

const RECORD = 'data-quirelle-image'
const MARKER = 'data-quirelle-copy'
const ATTRIBUTES = ['src', 'alt', 'title', 'width', 'height', 'data-align']
const MAX_LENGTH = 2_000_000
const SOURCE = /^(?:https?:|file:|data:image\/)/i

/** The selected image for the clipboard; null when there is none or nothing could show it. */
export function imageClipboardData({ editor, options }: Engine): ImageClipboardData | null {
  const token = editor.selection.image?.imageInfo.token
  const src = token ? getImageSrc(token.attrs.src ?? '').src : ''
  if (!token || !src) return null
  const record: ImageClipboardRecord = {
    version: 1,
    markdown: token.raw,
    src,
    documentId: options.documentId?.() ?? '',
  }
  const marker = crypto.randomUUID()
  const image = parseHtml('').createElement('img')
  for (const [name, value] of Object.entries({ ...token.attrs, src }))
    if (ATTRIBUTES.includes(name) && value !== undefined) image.setAttribute(name, value)
  image.setAttribute(RECORD, JSON.stringify(record))
  image.setAttribute(MARKER, marker)
  return { src, text: token.raw, html: image.outerHTML, marker }
}

/** The image that an editor like this one seems to have put on the clipboard. */
export function readClipboardImage(html: string, text: string): PastedImage | null {
  if (!html.includes(RECORD) || html.length > MAX_LENGTH) return null
  const { body } = parseHtml(html)
  const [image, ...others] = body.children
  if (image?.localName !== 'img' || others.length > 0 || body.textContent.trim()) return null
  const record = parseRecord(image.getAttribute(RECORD) ?? '')
  const isWhole = record?.markdown === text && record.src === image.getAttribute('src') && imageToken(text)
  return isWhole ? { ...record, marker: image.getAttribute(MARKER) ?? '' } : null
}

function parseRecord(json: string): ImageClipboardRecord | null {
  let value: Partial<Record<keyof ImageClipboardRecord, unknown>> | null
  try {
    value = JSON.parse(json)
  } catch {
    return null
  }
  const { version, markdown, src, documentId } = value ?? {}
  if (version !== 1 || typeof markdown !== 'string' || typeof documentId !== 'string') return null
  return typeof src === 'string' && SOURCE.test(src) ? { version, markdown, src, documentId } : null
}

/** The image that a text is; null when it is anything else or more. */
function imageToken(text: string): ImageToken | HtmlTagToken | null {
  const [token, ...others] = parseInline(text)
  return token && others.length === 0 && token.raw === text && isImageToken(token) ? token : null
}

/** The same image from another source, with everything else as it is written. */
export function withImageSource(markdown: string, src: string): string {
  const token = imageToken(markdown)
  if (token?.type === 'html_tag') return withAttributes(markdown, { src })
  return token
    ? imageToMarkdown({ alt: token.alt + token.backlash.first, src, title: token.title })
    : markdown
}

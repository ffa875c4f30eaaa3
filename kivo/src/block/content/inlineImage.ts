import { CLASS_NAMES } from '../../config/classNames'
import { getImageInfo, type ImageInfo } from '../../inline/imageInfo'
import { getSelectionStart, referenceTo } from '../../selection/cursorCoords'
import { escapeHTML } from '../../utils/escape'
import { correctImageSrc, imageToMarkdown } from '../../utils/image'
import type { Format } from './format'

export interface ImageAttributes {
  readonly alt?: string
  readonly src?: string
  readonly title?: string
}

/** Writes an image anew, as Markdown or as the HTML tag that it is. */
export function replaceImage(
  content: Format,
  { token }: ImageInfo,
  { alt = '', src = '', title = '' }: ImageAttributes,
): void {
  const source =
    token.type === 'image'
      ? imageToMarkdown({ alt, src, title })
      : withAttributes(token.raw, { alt, src: src && correctImageSrc(src), title })
  replaceToken(content, token, source)
  content.update()
}

/** Sets an attribute, for most of which Markdown has no place: the image becomes an HTML tag, and is selected. */
export function updateImage(content: Format, { token }: ImageInfo, attribute: string, value: string): void {
  const { src, ...others } = token.attrs
  const raw =
    token.type === 'image'
      ? withAttributes('<img />', { src: src && correctImageSrc(src), ...others, [attribute]: value })
      : withAttributes(token.raw, { [attribute]: value })
  replaceToken(content, token, raw)
  content.update()
  const { start } = token.range
  content.kivo.editor.selection.selectImage({
    block: content,
    token: { ...token, raw, range: { start, end: start + raw.length } },
  })
}

export function deleteImage(content: Format, { token }: ImageInfo): void {
  replaceToken(content, token, '')
  content.setCursor(token.range.start, token.range.start, true)
}

function replaceToken(content: Format, { range }: ImageInfo['token'], source: string): void {
  content.text = content.text.slice(0, range.start) + source + content.text.slice(range.end)
}

const ATTRIBUTE = /([^\s"'=<>/`]+)(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?/g

/** Sets attributes of a tag; all others stay as they are written. */
export function withAttributes(
  tag: string,
  attributes: Readonly<Record<string, string | undefined>>,
): string {
  const written = new Map(
    Object.entries(attributes).map(([name, value = '']) => [name, `${name}="${escapeHTML(value)}"`]),
  )
  const [opening = ''] = /^<[^\s/>]+/.exec(tag) ?? []
  const present = tag.slice(opening.length).replace(ATTRIBUTE, (attribute, name: string) => {
    const key = name.toLowerCase()
    const replacement = written.get(key) ?? attribute
    written.delete(key)
    return replacement
  })
  const added = [...written.values()].map((attribute) => ` ${attribute}`).join('')
  return (
    opening + (added ? present.replace(/\s*(\/?)>$/, (_, slash) => `${added}${slash && ' /'}>`) : present)
  )
}

/** Opens the image tool on an image that has just been written and has no source yet. */
export function offerEmptyImage(content: Format): void {
  content.kivo.options.holdInput?.(new Promise(requestAnimationFrame))
  requestAnimationFrame(() => {
    // With the caret in it, an image shows its source.
    const source = getSelectionStart()?.closest<HTMLElement>(`.${CLASS_NAMES.PK_IMAGE_SOURCE}`)
    if (!source) return
    const reference = referenceTo(source.getBoundingClientRect())
    content.kivo.eventCenter.emit('kivo-image-selector', {
      block: content,
      reference: { ...reference, width: reference.clientWidth, height: reference.clientHeight },
      imageInfo: getImageInfo(source),
    })
  })
}

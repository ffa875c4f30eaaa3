import { CLASS_NAMES } from '../../config/classNames'
import { getImageInfo, type ImageInfo } from '../../inline/imageInfo'
import type { SourceRange } from '../../inline/token'
import { getSelectionStart, referenceTo } from '../../selection/cursorCoords'
import { escapeHTML } from '../../utils/escape'
import { correctImageSrc, imageToMarkdown } from '../../utils/image'
import type { Format } from '../content/formattedText'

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
      : withAttributes(token.raw, { alt, src: src && correctImageSrc(src), title: title || undefined })
  replaceToken(content, token, source)
  content.update()
}

/**
 * Sets an attribute, for most of which Markdown has no place: the image becomes an HTML tag, and is selected. A height
 * goes with the width.
 */
export function updateImage(content: Format, { token }: ImageInfo, attribute: string, value: string): void {
  const { attrs } = token
  const { src, title, alt } = attrs
  const tag =
    token.type === 'image'
      ? withAttributes('<img />', { src: src && correctImageSrc(src), title: title || undefined, alt })
      : token.raw
  const size = attribute === 'width' && {
    height: heightAtWidth(attrs, Number(value)),
    style: withoutSize(attrs),
  }
  const written = withAttributes(tag, { [attribute]: value, ...size })
  const raw = isAloneOnFirstLine(content.text, token.range) ? written.replace(/\s+/, '\n') : written
  replaceToken(content, token, raw)
  content.update()
  const { start } = token.range
  content.kivo.editor.selection.selectImage({
    block: content,
    token: { ...token, raw, range: { start, end: start + raw.length } },
  })
}

function replaceToken(content: Format, { range }: ImageInfo['token'], source: string): void {
  content.edit({ ...range, insert: source })
}

/**
 * The height that keeps the proportions which the tag gives. Without any, the picture keeps its own, and needs no height.
 */
function heightAtWidth(
  { width, height }: Readonly<Record<string, string | undefined>>,
  newWidth: number,
): string | undefined {
  const newHeight = (Number(height) / Number(width)) * newWidth
  return Number.isFinite(newHeight) && newHeight > 0 ? String(Math.round(newHeight)) : undefined
}

/** A style without the size that other programs write into it: it would win over the attributes. */
const withoutSize = ({ style = '' }: Readonly<Record<string, string | undefined>>): string | undefined =>
  style.replace(/(?<![^;\s])(?:width|height)\s*:[^;]*(?:;\s*|$)/gi, '').trim() || undefined

/**
 * Whether an image has the first line of a text for itself. A whole tag would begin a block of HTML there, and take in the
 * lines below.
 */
const isAloneOnFirstLine = (text: string, { start, end }: SourceRange): boolean =>
  !text.slice(0, start).trim() && /^[ \t]*\n/.test(text.slice(end))

const ATTRIBUTE = /((?<!\s)\s*)([^\s"'=<>/`]+)(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?/g

/** Sets attributes of a tag, and takes away those without a value; all others stay as they are written. */
export function withAttributes(
  tag: string,
  attributes: Readonly<Record<string, string | undefined>>,
): string {
  const written = new Map(
    Object.entries(attributes).map(([name, value]) => [
      name,
      value === undefined ? '' : `${name}="${escapeHTML(value)}"`,
    ]),
  )
  const [opening = ''] = /^<[^\s/>]+/.exec(tag) ?? []
  const present = tag.slice(opening.length).replace(ATTRIBUTE, (attribute, blank: string, name: string) => {
    const key = name.toLowerCase()
    const replacement = written.get(key)
    written.delete(key)
    return replacement === undefined ? attribute : replacement && blank + replacement
  })
  const added = [...written.values()].map((attribute) => attribute && ` ${attribute}`).join('')
  return (
    opening +
    (added ? present.replace(/(?<!\s)\s*(\/?)>$/, (_, slash) => `${added}${slash && ' /'}>`) : present)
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
      isNew: true,
    })
  })
}

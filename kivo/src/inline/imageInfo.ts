import { findContentDOM, getOffsetOfParagraph } from './pagePosition'
import { parseInline } from './parseInline'
import type { HtmlTagToken, ImageToken } from './token'
import { isImageToken } from './token'

/** A picture in the text: the token behind it, whose range is its place in the block, and the id of its element. */
export interface ImageInfo {
  readonly token: ImageToken | HtmlTagToken
  readonly imageId: string
}

/** What the element of a drawn picture stands for. */
export function getImageInfo(wrapper: HTMLElement): ImageInfo {
  const content = findContentDOM(wrapper)
  const raw = wrapper.dataset.raw ?? ''
  const [token] = parseInline(raw)
  if (!content || !token || !isImageToken(token))
    throw new Error('Image wrapper does not contain an image token')
  const start = getOffsetOfParagraph(wrapper, content)
  return { token: { ...token, range: { start, end: start + raw.length } }, imageId: wrapper.id }
}

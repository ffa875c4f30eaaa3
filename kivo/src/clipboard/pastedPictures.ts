import type { Engine } from '../engine'
import { encodeImageSrc } from '../utils/image'
import { parseHtml } from './markedHtml'
import type { PasteData } from './pastedMarkdown'

const IN_FILES = 'img[src^="file:" i]'

/** Whether a word processor has put pictures of the text into files, which only the host can read. */
export const hasPicturesInFiles = ({ html }: PasteData): boolean =>
  /<img\s[^>]*\bsrc\s*=\s*["']?file:/i.test(html)

/** The HTML with these pictures where the host has stored them. The user hears of those that it refuses. */
export async function withStoredPictures({ options, eventCenter }: Engine, html: string): Promise<string> {
  const page = parseHtml(html)
  let isWhole = true
  for (const picture of page.querySelectorAll(IN_FILES)) {
    const source = picture.getAttribute('src') ?? ''
    const stored = await options.pastedPictureAction?.(source).catch(() => '')
    if (stored) picture.setAttribute('src', encodeImageSrc(stored))
    else {
      picture.remove()
      isWhole = false
    }
  }
  if (!isWhole) eventCenter.emit('pictures-left-out')
  return page.documentElement.outerHTML
}

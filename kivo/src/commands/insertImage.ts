import type { Engine } from '../engine'
import { encodeAddress } from '../inline/renderer/attributes'
import { imageToMarkdown } from '../utils/image'
import { textAtCaret } from './caretBlocks'
import { isFormattable } from './format'

const WEB_ADDRESS = /^https?:\/\/[^/]+\/./i

/** What stands before the extension. */
const FILE_NAME = /(?<![^./\\])([^./\\]+)\.[a-z]+$/i

/** Puts an image in the place of the selected text, which describes it, and selects the description. */
export function insertImage(kivo: Engine, { src = '', alt = '' }: { src?: string; alt?: string }): void {
  const content = textAtCaret(kivo)
  const cursor = content?.getCursor()
  if (!kivo.canMutate || !content || !cursor || !isFormattable(content)) return
  const { text } = content
  const { start, end } = cursor
  const description = text.slice(start.offset, end.offset) || alt || (FILE_NAME.exec(src)?.[1] ?? '')
  const image = imageToMarkdown({ src: WEB_ADDRESS.test(src) ? encodeAddress(src) : src, alt: description })
  content.edit({ start: start.offset, end: end.offset, insert: image })
  // Brackets and backslashes in it have been escaped.
  const descriptionEnd = imageToMarkdown({ src: '', alt: description }).lastIndexOf(']')
  content.setCursor(start.offset + 2, start.offset + descriptionEnd, true)
}

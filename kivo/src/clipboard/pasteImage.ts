import { Format } from '../block/content/formattedText'
import { IMAGE_EXT_REG } from '../config/constants'
import type { Engine } from '../engine'
import { type PastedImage, withImageSource } from './clipboardImage'
import { putText } from './cut'
import { replaceLater } from './lateChange'
import { makeRoom, textForPaste } from './paste'
import type { PasteData } from './pastedMarkdown'
import type { StoredImages } from './storedImages'

/** Whether a paste is about images: file managers put the names of the files beside them, all others a text. */
export function areImages({ text, imageFiles }: PasteData): boolean {
  const names = imageFiles.flatMap(({ name }) => [name, encodeURI(name)])
  const lines = text.split('\n').filter((line) => line.trim())
  return lines.every((line) => names.includes(line.trim().split(/[\\/]/).at(-1) ?? ''))
}

/** The sources of the images on the clipboard: the paths of copied files, or the pictures themselves. */
export async function readImageSources(kivo: Engine, files: readonly File[]): Promise<string[]> {
  const paths = (await kivo.options.clipboardFilePaths?.(files).catch(() => [])) ?? []
  if (files.length === 0) return paths.filter((path) => IMAGE_EXT_REG.test(path))
  const sourceOf = (file: File, index: number): string | Promise<string> => {
    const path = paths[index] ?? ''
    return IMAGE_EXT_REG.test(path) ? path : readDataUrl(file)
  }
  return (await Promise.all(files.map(sourceOf))).filter(Boolean)
}

/** A file as an address that holds all of it; nothing when it cannot be read. */
export function readDataUrl(file: File): Promise<string> {
  const reader = new FileReader()
  return new Promise((resolve) => {
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => resolve('')
    reader.readAsDataURL(file)
  })
}

/** Only formatted text shows images. */
export const canInsertImage = (kivo: Engine): boolean => textForPaste(kivo) instanceof Format

/** Puts images in the place of whatever is selected. One that replaces another image is selected like that was. */
export function insertImages(kivo: Engine, images: StoredImages, sources: readonly string[]): Promise<void> {
  const added = sources.map((src) => ({ src }))
  return images.add(added, (markdown) => insertSource(kivo, markdown.join(' ')))
}

function insertSource(kivo: Engine, markdown: string): void {
  const replacesImage = kivo.editor.selection.image !== null
  const range = makeRoom(kivo)
  if (!(range?.block instanceof Format)) return
  const { block, start } = range
  putText(range, markdown)
  const token = block.parse().find((image) => image.range.start === start)
  if (replacesImage && token) kivo.editor.selection.selectImage({ block, token })
}

/** Pastes an image as it was written where it was copied. From another document, its file has to come along. */
export async function pasteOwnImage(
  kivo: Engine,
  { markdown, src, documentId, marker }: PastedImage,
): Promise<void> {
  const { clipboardImageAction } = kivo.options
  const isForeign = documentId !== (kivo.options.documentId?.() ?? '') && /^file:/i.test(src)
  const source = isForeign ? withImageSource(markdown, src) : markdown
  kivo.transact(() => insertSource(kivo, source))
  const block = kivo.editor.selection.image?.block ?? kivo.editor.activeContentBlock
  const { image, anchor } = kivo.editor.selection
  const pastedAt = image?.imageInfo.token.range.start ?? (anchor?.offset ?? 0) - source.length
  const step = kivo.editor.history.lastStep
  const stored = isForeign ? await clipboardImageAction?.({ src, marker }).catch(() => '') : ''
  if (!block || !stored || !kivo.isBlockInDocument(block)) return
  const start = nearestPlace(block.text, source, pastedAt)
  if (start < 0) return
  const range = { start, end: start + source.length }
  kivo.runDocumentUpdate(() => replaceLater(block, range, withImageSource(markdown, stored), step))
}

/** Where a part of the text begins, as near to `offset` as can be; -1 when it stands nowhere. */
function nearestPlace(text: string, part: string, offset: number): number {
  const [before, after] = [text.lastIndexOf(part, offset), text.indexOf(part, offset)]
  return before < 0 || (after >= 0 && after - offset < offset - before) ? after : before
}

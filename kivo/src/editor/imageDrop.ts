import { createBlock } from '../block/base/blockTypes'
import type { Parent } from '../block/base/parent'
import { shownBelow } from '../block/folding'
import { readDataUrl } from '../clipboard/pasteImage'
import type { NewImage, StoredImages } from '../clipboard/storedImages'
import { IMAGE_EXT_REG, URL_REG } from '../config/constants'
import type { Engine } from '../engine'
import { findContentDOM } from '../inline/pagePosition'
import { element } from '../inline/renderer/element'
import { nearestBlock } from '../page/blockInView'
import { getBlock } from '../page/getBlock'
import { verticalPositionInRect } from '../utils/events'
import { checkImageContentType, imageToMarkdown } from '../utils/image'
import { namespace } from '../utils/logger'

const log = namespace('editor:dragDropImage:')

const GHOST_ID = 'pk-dragover-ghost'
const GHOST_HEIGHT = 3

/** The top-level block beside which a dropped image gets a paragraph of its own. */
interface ImageDropTarget {
  readonly anchor: Parent
  readonly position: 'up' | 'down'
}

/** Takes in images from file managers and web pages; a bar shows where they would go. */
export function attachImageDrop(kivo: Engine, images: StoredImages): void {
  const { eventCenter, domNode } = kivo
  eventCenter.attachDOMEvent(domNode, 'dragstart', (event: DragEvent) => {
    if (event.target instanceof HTMLImageElement) event.preventDefault()
  })
  const invite = (event: DragEvent) => {
    const { dataTransfer } = event
    const target = dataTransfer && isImageDrag(dataTransfer) ? findTarget(kivo, event) : null
    if (!dataTransfer || !target) return
    event.preventDefault()
    dataTransfer.dropEffect = 'copy'
    drawGhost(target)
  }
  // A drop can follow as soon as the pointer has entered an element.
  eventCenter.attachDOMEvent(domNode, 'dragenter', invite)
  eventCenter.attachDOMEvent(domNode, 'dragover', invite)
  eventCenter.attachDOMEvent(document, 'dragleave', ({ relatedTarget }: DragEvent) => {
    if (!(relatedTarget instanceof Node && domNode.contains(relatedTarget))) removeGhost()
  })
  eventCenter.attachDOMEvent(domNode, 'drop', (event: DragEvent) => {
    removeGhost()
    const { dataTransfer } = event
    // Pictures among other files are opened or refused with these.
    const target = dataTransfer && isImageDrag(dataTransfer) ? findTarget(kivo, event) : null
    if (!dataTransfer || !target) return
    const isTaken = dropFiles(kivo, images, dataTransfer, target) || dropWebImage(kivo, dataTransfer, target)
    if (isTaken) event.preventDefault()
  })
}

/**
 * Whether nothing but images is dragged, from a file manager or a web page. What they are can be read only once they are
 * dropped; until then there are only their types.
 */
export function isImageDrag({ items }: DataTransfer): boolean {
  const types = Array.from(items, ({ type }) => type)
  return (types.length > 0 && types.every((type) => type.includes('image'))) || isWebImageDrag(items)
}

/** With its address, a web page gives a text, if any, only for an image that it gives as a file too. A link has no file. */
function isWebImageDrag(items: DataTransferItemList): boolean {
  const has = (wanted: string): boolean => Array.from(items).some(({ type }) => type === wanted)
  const hasFile = Array.from(items).some(({ kind }) => kind === 'file')
  return has('text/uri-list') && has('text/html') && (hasFile || !has('text/plain'))
}

function findTarget(kivo: Engine, event: DragEvent): ImageDropTarget | null {
  const content = event.target instanceof Node ? getBlock(findContentDOM(event.target)) : null
  const anchor = (content?.isContent() && content.outMostBlock) || nearestBlock(kivo, event.clientY)
  if (!anchor) return null
  // Front matter has to stay the first block.
  if (anchor.blockName === 'frontmatter') return { anchor, position: 'down' }
  return { anchor, position: verticalPositionInRect(event, anchor.domNode.getBoundingClientRect()) }
}

interface DroppedFile {
  readonly file: File
  /** Empty for a picture that is nowhere on the disk. */
  readonly path: string
}

/** Takes what it needs of the files at once: after the event, their paths cannot be asked for. */
function dropFiles(kivo: Engine, images: StoredImages, data: DataTransfer, target: ImageDropTarget): boolean {
  const { getPathForFile, beforeImageDrop } = kivo.options
  const dropped = [...data.files]
    .filter(({ type }) => type.includes('image'))
    .map((file) => ({ file, path: getPathForFile?.(file) ?? '' }))
  // A browser drags an image as its address and as a file that is nowhere on the disk.
  const isFromWeb = dropped.every(({ path }) => !path) && URL_REG.test(addressOf(data))
  if (dropped.length === 0 || isFromWeb) return false
  void insertFiles(kivo, images, dropped, beforeImageDrop?.(), target)
  return true
}

async function insertFiles(
  kivo: Engine,
  images: StoredImages,
  dropped: readonly DroppedFile[],
  isReady: Promise<boolean> | undefined,
  target: ImageDropTarget,
): Promise<void> {
  try {
    if (isReady && !(await isReady)) return
    const added: NewImage[] = []
    for (const { file, path } of dropped) {
      const src = path || (await readDataUrl(file))
      if (src) added.push({ src, alt: file.name })
    }
    if (added.length > 0 && canInsert(kivo, target))
      await images.add(added, (markdown) => insertParagraphs(kivo, markdown, target))
  } catch (error) {
    log.warn('Unexpected error on image drop: ', String(error))
    kivo.eventCenter.emit('image-drop-error', error)
  }
}

function dropWebImage(kivo: Engine, data: DataTransfer, target: ImageDropTarget): boolean {
  if (!isWebImageDrag(data.items)) return false
  void insertWebImage(kivo, addressOf(data), /<img\b/i.test(data.getData('text/html')), target)
  return true
}

/** The image's own address: that beside it may be the one of the link in which it stands. */
function addressOf(data: DataTransfer): string {
  const html = new DOMParser().parseFromString(data.getData('text/html'), 'text/html')
  const source = html.querySelector('img')?.getAttribute('src') ?? ''
  if (URL_REG.test(source)) return source
  const lines = data.getData('text/uri-list').split('\n')
  return lines.map((line) => line.trim()).find((line) => line && !line.startsWith('#')) ?? ''
}

async function insertWebImage(
  kivo: Engine,
  address: string,
  isShownAsImage: boolean,
  target: ImageDropTarget,
): Promise<void> {
  if (!URL_REG.test(address)) return
  const isImage = isShownAsImage || IMAGE_EXT_REG.test(address) || (await checkImageContentType(address))
  if (isImage && canInsert(kivo, target))
    kivo.transact(() => insertParagraphs(kivo, [imageToMarkdown({ src: address })], target))
}

const canInsert = (kivo: Engine, { anchor }: ImageDropTarget): boolean =>
  kivo.canMutate && kivo.isBlockInDocument(anchor)

/** Whoever goes on typing does so behind the last image. */
function insertParagraphs(
  kivo: Engine,
  texts: readonly string[],
  { anchor, position }: ImageDropTarget,
): void {
  const next = position === 'up' ? anchor : shownBelow(anchor)
  const paragraphs = texts.map((text) => createBlock(kivo, { name: 'paragraph', text }))
  for (const paragraph of paragraphs) anchor.parent?.insertBefore(paragraph, next)
  const last = paragraphs.at(-1)?.content
  last?.setCursor(last.text.length, last.text.length, true)
}

function drawGhost({ anchor, position }: ImageDropTarget): void {
  const ghost = document.getElementById(GHOST_ID) ?? document.body.appendChild(element('div', ''))
  const { left, top, bottom, width } = anchor.domNode.getBoundingClientRect()
  ghost.id = GHOST_ID
  Object.assign(ghost.style, {
    left: `${left}px`,
    top: `${position === 'up' ? top - GHOST_HEIGHT : bottom}px`,
    width: `${width}px`,
  })
}

const removeGhost = (): void => document.getElementById(GHOST_ID)?.remove()

import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import { EVENT_KEYS } from '../config/constants'
import type { Engine } from '../engine'
import { getImageInfo, type ImageInfo } from '../inline/imageInfo'
import { findLinkWrapper } from '../inline/linkInfo'
import { findContentDOM } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { isCut, isModifierClick } from '../utils/events'
import { getImageSrc } from '../utils/image'
import { referenceTo } from './cursorCoords'
import type { ImageSelectionContext } from './resolved'
import type { Selection } from './selection'

const PICTURE = `.${CLASS_NAMES.PK_INLINE_IMAGE}`
const SELECTED = CLASS_NAMES.PK_INLINE_IMAGE_SELECTED
const WITHOUT_PICTURE = `.${CLASS_NAMES.PK_EMPTY_IMAGE}, .${CLASS_NAMES.PK_IMAGE_FAIL}`

/** Floating tools, and the frame by which an image is resized, work on the selected image. */
const IMAGE_TOOLS = '.pk-float-wrapper, .pk-transformer'

/** Takes a picture out of its text, with the link or the format that held nothing else; the caret stays where it was. */
export function deleteImage(content: Content, { token: { range } }: ImageInfo): void {
  const left = content.textWithout(range)
  content.take(left)
  content.setCursor(left.start, left.start, true)
}

/** A picture in the text is selected as a whole, by a click, and has a few keys of its own. */
export class ImageSelection {
  constructor(
    private readonly kivo: Engine,
    private readonly selection: Selection,
  ) {
    const { eventCenter, domNode } = kivo
    eventCenter.attachDOMEvent(domNode, 'mousedown', ({ target, shiftKey }: MouseEvent) => {
      if (target instanceof Element && (shiftKey || !target.closest(PICTURE))) selection.clearImage()
    })
    eventCenter.attachDOMEvent(domNode, 'click', (event: MouseEvent) => {
      const wrapper = event.target instanceof Element ? event.target.closest<HTMLElement>(PICTURE) : null
      if (wrapper) this.click(event, wrapper)
    })
    eventCenter.attachDOMEvent(document, 'click', ({ target }: MouseEvent) => {
      const isOutside = target instanceof Element && !domNode.contains(target) && !target.closest(IMAGE_TOOLS)
      if (isOutside) selection.clearImage()
    })
    eventCenter.attachDOMEvent(document, 'keydown', (event: KeyboardEvent) => this.press(event))
  }

  mark(context: ImageSelectionContext): void {
    context.domNode?.closest(PICTURE)?.classList.add(SELECTED)
  }

  /** Also where the text was drawn anew since, with the mark. */
  unmark(): void {
    for (const marked of this.kivo.domNode.querySelectorAll(`.${SELECTED}`)) marked.classList.remove(SELECTED)
  }

  private click(event: MouseEvent, wrapper: HTMLElement): void {
    event.preventDefault()
    event.stopPropagation()
    // The tools that the first of several clicks has opened stay as they are, and one with Shift has selected up to here.
    if (event.detail > 1 || event.shiftKey) return
    // Selecting the image may draw its text anew, and the link around it: the element is gone then.
    const isInLink = findLinkWrapper(wrapper) !== null
    const block = getBlock(findContentDOM(wrapper))
    if (!block?.isContent()) return
    const imageInfo = getImageInfo(wrapper)
    const reference = referenceTo(wrapper.getBoundingClientRect())
    this.selection.selectImage({ block, token: imageInfo.token })
    if (this.kivo.isReadOnly || !(event.target instanceof Element)) return

    if (event.target.closest('.pk-image-icon-close')) {
      this.remove()
    } else if (event.target instanceof HTMLImageElement) {
      const data = isModifierClick(event) && !isInLink && this.sourceOf(imageInfo)
      if (data) this.kivo.eventCenter.emit('format-click', { event, formatType: 'image', data })
    } else if (wrapper.matches(WITHOUT_PICTURE)) {
      this.kivo.eventCenter.emit('kivo-image-selector', { block, reference, imageInfo })
    }
  }

  private press(event: KeyboardEvent): void {
    const isForOthers = this.kivo.isReadOnly || this.isMeantForOthers(event) || isCut(event)
    const image = isForOthers ? null : this.selection.image
    if (!image) return
    const { block, imageInfo } = image
    switch (event.key) {
      case EVENT_KEYS.ArrowLeft:
      case EVENT_KEYS.ArrowRight: {
        const { start, end } = imageInfo.token.range
        const offset = event.key === EVENT_KEYS.ArrowLeft ? start : end
        block.setCursor(offset, offset, true)
        break
      }
      case EVENT_KEYS.Escape:
        this.selection.leaveObject()
        break
      case ' ': {
        const data = this.sourceOf(imageInfo)
        if (data) this.kivo.eventCenter.emit('preview-image', { data })
        break
      }
      case EVENT_KEYS.Backspace:
      case EVENT_KEYS.Delete:
      case EVENT_KEYS.Enter:
        this.remove()
        break
      default:
        return
    }
    event.preventDefault()
  }

  /** Typing into a field, pressing a button, or typing into another editor of the page. */
  private isMeantForOthers({ target }: KeyboardEvent): boolean {
    if (!(target instanceof HTMLElement)) return false
    return (
      target.closest('input, textarea, select, button') !== null ||
      (target.isContentEditable && !this.kivo.domNode.contains(target))
    )
  }

  private remove(): void {
    const { block, imageInfo } = this.selection.image ?? {}
    if (block && imageInfo) this.kivo.transact(() => deleteImage(block, imageInfo))
  }

  /** What the host needs to show the image. */
  private sourceOf({ token, imageId }: ImageInfo): string {
    const source = getImageSrc(token.attrs.src ?? '').src
    return source || this.kivo.domNode.querySelector(`#${imageId} img`)?.getAttribute('src') || ''
  }
}

/*
 * Lets a selected image be resized by dragging a handle at its left or right edge. A selection
 * change shows the handles over the picture, and autoUpdate keeps them there while the layout
 * changes. During a drag only the picture in the DOM is altered; the release first gives it its
 * old attributes back and then writes the new width to the block in a transaction. The fields
 * `shown` and `resizing` hold the state, and hiding the bar gives up a drag without writing.
 */
import { autoUpdate } from '@floating-ui/dom'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import type { ImageSelectionContext } from '../../selection/resolved'
import { ScrollWatch } from '../base/baseFloat'
import { ClicksThrough } from '../base/clicksThrough'
import { group } from '../base/controls'
import { holdsSource } from '../base/placedSource'
import type { FloatingTool } from '../ui'

const VERTICAL_BAR = ['left', 'right'] as const

/** In pixels. */
const LEAST_WIDTH = 50

interface Shown {
  readonly image: ImageSelectionContext
  readonly picture: HTMLImageElement
  /**
   * Ends what autoUpdate started. Without this call the container would go on being placed over a
   * picture that is no longer selected.
   */
  readonly stopFollowing: () => void
}

interface Resizing {
  /** By how much the picture grows when the pointer moves a pixel to the right. */
  readonly direction: 1 | -1
  readonly startX: number
  /**
   * The width as drawn, since the picture need not have a width attribute.
   */
  readonly startWidth: number
  /** The picture's own attributes, which it gets back when nothing is written. */
  readonly attributes: readonly (readonly [name: string, value: string | null])[]
  /**
   * Null until the pointer first moves sideways, so a mere press on a handle writes nothing.
   */
  width: number | null
}

/** Two handles at the edges of a selected image. Dragging one resizes the picture; letting go writes its width. */
export class ImageResizeBar implements FloatingTool {
  static readonly pluginName = 'transformer'

  /**
   * Declared before the container, which takes it as its class. The image toolbar looks for that
   * class to notice a press on a handle.
   */
  readonly name = 'pk-transformer'
  private readonly container = element('div', this.name)
  private readonly scrollWatch: ScrollWatch
  private shown: Shown | null = null
  private resizing: Resizing | null = null

  constructor(private readonly kivo: Kivo) {
    const { container } = this
    document.body.append(container)
    new ClicksThrough(container).keepClicksTogether(kivo)
    // A drag in progress keeps the bar, because hiding it would throw the new width away.
    this.scrollWatch = new ScrollWatch(kivo, () => {
      if (!this.resizing) this.hide()
    })
    kivo.on('selection-change', ({ selection }) => {
      const image = selection?.kind === 'image' && !kivo.isReadOnly ? selection.context : null
      const picture = image?.domNode?.querySelector('img')
      if (image && picture) this.show(image, picture)
      else this.hide()
    })
    kivo.eventCenter.attachDOMEvent(document, 'click', ({ target }: MouseEvent) => {
      const isInside = (part?: Element | null): unknown => target instanceof Node && part?.contains(target)
      if (!isInside(container) && !isInside(this.shown?.image.domNode)) this.hide()
    })
    // Keeps a press on a handle from moving the focus or starting a text selection or a native
    // drag.
    for (const type of ['mousedown', 'dragstart'])
      container.addEventListener(type, (event) => event.preventDefault())
    // These listeners sit on the container and not on a handle, because the container captures the
    // pointer when a drag begins.
    container.addEventListener('pointermove', (event) => this.resize(event))
    container.addEventListener('pointerup', () => this.release())
    container.addEventListener('pointercancel', () => this.hide())
  }

  /**
   * The drag has to end while `shown` is still set, as endResizing finds there the picture whose
   * attributes it restores.
   */
  hide(): void {
    if (!this.shown) return
    this.endResizing()
    this.shown.stopFollowing()
    this.shown = null
    this.scrollWatch.stop()
    this.container.replaceChildren()
    this.kivo.eventCenter.emit('kivo-float', this, false)
  }

  destroy(): void {
    this.hide()
    this.container.remove()
  }

  private show(image: ImageSelectionContext, picture: HTMLImageElement): void {
    // The same picture may come with a new context. Its handles stay, and a later release writes
    // by the newer token.
    if (this.shown?.picture === picture) {
      this.shown = { ...this.shown, image }
      return
    }
    this.hide()
    this.container.append(...VERTICAL_BAR.map((side) => this.renderHandle(side)))
    this.shown = {
      image,
      picture,
      stopFollowing: autoUpdate(picture, this.container, () => this.place(picture)),
    }
    this.scrollWatch.start(picture)
    this.kivo.eventCenter.emit('kivo-float', this, true)
  }

  private renderHandle(side: 'left' | 'right'): HTMLElement {
    const handle = group('separator', this.kivo.i18n.t('Resize image'), element('div', `bar ${side}`))
    handle.dataset.position = side
    handle.addEventListener('pointerdown', (event) => {
      const picture = this.shown?.picture
      if (!picture || event.button !== 0) return
      // The release, and the click after it, then belong to the bar wherever the pointer is.
      this.container.setPointerCapture(event.pointerId)
      this.resizing = {
        direction: side === 'right' ? 1 : -1,
        startX: event.clientX,
        startWidth: picture.getBoundingClientRect().width,
        attributes: ['width', 'height'].map((name) => [name, picture.getAttribute(name)]),
        width: null,
      }
    })
    return handle
  }

  /** The container lies over the picture, and the handles stand on its edges. */
  private place(picture: HTMLElement): void {
    if (!picture.isConnected) {
      this.hide()
      return
    }
    const { left, top, width, height } = picture.getBoundingClientRect()
    Object.assign(this.container.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
  }

  /**
   * A picture 200 wide becomes 160 when the right handle goes 40 to the left (200 - 40), and 230
   * when the left one goes 30 to the left (200 + 30). Pulling the right one 220 to the left would
   * give -20, which is raised to 50.
   */
  private resize({ clientX }: PointerEvent): void {
    const { resizing, shown } = this
    if (!resizing || !shown || (resizing.width === null && clientX === resizing.startX)) return
    const wanted = resizing.startWidth + resizing.direction * (clientX - resizing.startX)
    resizing.width = Math.trunc(Math.max(LEAST_WIDTH, wanted))
    // An inline width would override the attribute, and a fixed height would distort the picture.
    shown.picture.style.removeProperty('width')
    shown.picture.width = resizing.width
    shown.picture.removeAttribute('height')
    this.place(shown.picture)
  }

  private release(): void {
    const { shown } = this
    // Read before endResizing, which clears it.
    const width = this.resizing?.width
    this.endResizing()
    if (!shown || !width) return
    const { block, imageInfo } = shown.image
    this.hide()
    // The document may have changed during the drag, so the width is written only if the picture
    // is still in place and the block still holds its token.
    if (shown.picture.isConnected && holdsSource(block, imageInfo.token))
      this.kivo.transact(() => block.updateImage(imageInfo, 'width', String(width)))
  }

  /**
   * Without a width the picture was never touched, and there is nothing to restore. A second call,
   * as when release goes on to hide the bar, does nothing.
   */
  private endResizing(): void {
    const { resizing, shown } = this
    this.resizing = null
    if (!resizing?.width) return
    for (const [name, value] of resizing.attributes)
      if (value === null) shown?.picture.removeAttribute(name)
      else shown?.picture.setAttribute(name, value)
  }
}

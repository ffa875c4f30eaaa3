/*
 * Follows the pointer at a limited pace, finds the top-level block near it, and shows the handle
 * there or hides it. Showing a block starts observers that keep the handle in place; hiding stops
 * them and parks the handle outside the window. The current block is the shared state: null means
 * parked, and the asynchronous placing checks it before it touches the styles. A click hands the
 * block to the menu through an event, and a hold starts a BlockDrag.
 */
import { autoUpdate, computePosition, flip, offset, shift } from '@floating-ui/dom'
import type { Block } from '../../block/base/block'
import { isListBlock } from '../../block/base/listBlock'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { referenceTo } from '../../selection/cursorCoords'
import { isRightToLeft } from '../../utils/dom'
import { heightInView } from '../base/baseFloat'
import { group } from '../base/controls'
import { renderIcon } from '../base/icons'
import { type Drag, HOVER_INTERVAL, HoldGesture, onHover, type PointerPlace, paced } from '../base/pointer'
import { closeWithBlock } from '../base/servedBlock'
import type { FloatingTool } from '../ui'
import { BlockDrag, topBlockAt } from './blockDrag'
import { labelOfBlock, renderMenuIcon } from './menuConfig'

/** Pixels between the handle and its block. */
const FRONT_BUTTON_GAP = 22

/**
 * The handle in the margin of the top-level block near the pointer. A click opens the block's menu; held, it drags the
 * block. A reader sees it too, as the sign of the block's kind.
 */
export class ParagraphFrontButton implements FloatingTool {
  static readonly pluginName = 'paragraphFrontButton'

  readonly name = 'pk-front-button'
  private readonly container = element('div', this.name)
  private readonly floatBox = element('div', 'pk-front-button-wrapper', [this.container])
  private readonly follow = paced((place) => this.followPointer(place), HOVER_INTERVAL)
  private readonly gesture: HoldGesture
  private block: Block | null = null
  /**
   * Ends the observers of the current block. It starts as an empty function, so show can call it
   * before any block has been shown.
   */
  private stopFollowing = (): void => {}

  constructor(private readonly kivo: Kivo) {
    // Parked before it enters the page, so it is not seen or focusable until it has a block.
    this.park()
    document.body.append(this.floatBox)
    this.gesture = new HoldGesture(kivo, this.container, {
      click: () => this.openMenu(),
      hold: () => this.startDrag(),
    })
    onHover(kivo, this.follow)
    closeWithBlock(
      kivo,
      () => this.block,
      () => this.hide(),
    )
    const onScroll = ({ target }: Event): void => {
      // Only scrolling of something that contains the editor matters; a scrolling element inside
      // the text does not pass. Scroll events of elements do not bubble, which is why the listener
      // captures.
      if (!(target instanceof Node) || !target.contains(kivo.domNode)) return
      // A waiting pointer position was measured before the scroll and could bring the handle back
      // at once.
      this.follow.cancel()
      this.hide()
    }
    kivo.eventCenter.attachDOMEvent(document, 'scroll', onScroll, { capture: true, passive: true })
  }

  show(block: Block): void {
    // The pointer reports the same block over and over; without this, each report would rebuild
    // the icons and the observers.
    if (block === this.block) return
    this.stopFollowing()
    this.block = block
    this.floatBox.inert = false
    this.render(block)
    const place = () => this.place(block)
    // The library would measure the handle too, which takes two more frames whenever the block grows.
    const sizes = new ResizeObserver(place)
    sizes.observe(block.domNode)
    // Scrolling is left out because onScroll hides the handle then, and resizing because the
    // observer above covers it.
    const stop = autoUpdate(block.domNode, this.floatBox, place, {
      ancestorScroll: false,
      elementResize: false,
    })
    this.stopFollowing = () => {
      sizes.disconnect()
      stop()
    }
    this.kivo.eventCenter.emit('kivo-float-button', this, true)
  }

  hide(): void {
    if (!this.block) return
    // Cleared before parking, so a placement still under way finds that its block is no longer
    // current and does not bring the handle back.
    this.block = null
    this.stopFollowing()
    this.park()
    this.kivo.eventCenter.emit('kivo-float-button', this, false)
  }

  destroy(): void {
    this.follow.cancel()
    this.gesture.cancel()
    this.hide()
    this.floatBox.remove()
  }

  private followPointer(place: PointerPlace): void {
    // Over the handle or its menu the current block stays, or the handle would leave just as the
    // pointer reaches it.
    if (place.target?.closest('.pk-front-button, .pk-front-menu')) return
    const block = topBlockAt(place)
    if (block) this.show(block)
    else this.hide()
  }

  private render(block: Block): void {
    const { container, kivo } = this
    // Footnotes are not among the menu's kinds, so their icon is named here.
    const kind = block.blockName === 'footnote' ? renderIcon('footnote') : renderMenuIcon(labelOfBlock(block))
    kind.classList.add('paragraph')
    const icons = kivo.isReadOnly ? [kind] : [kind, renderIcon('drag', 'drag')]
    container.replaceChildren(element('div', 'pk-icon-wrapper', icons))
    container.classList.toggle('pk-front-read-only', kivo.isReadOnly)
    // One line of the block's text, so the handle lines up with the first line however tall the
    // block is.
    container.style.height = getComputedStyle(block.domNode).lineHeight
    group('button', kivo.i18n.t('Block menu'), container).ariaHidden = String(kivo.isReadOnly)
  }

  private async place(block: Block): Promise<void> {
    // Padding that is not a number counts as 0. With a padding of 10 the handle stands 32 pixels
    // away, and beside a loose list that is no task list 42, as the padding counts twice there.
    const padding = Number.parseFloat(getComputedStyle(block.domNode).paddingTop) || 0
    const isLoose = isListBlock(block) && block.meta.loose && block.blockName !== 'task-list'
    const { x, y } = await computePosition(block.domNode, this.floatBox, {
      placement: isRightToLeft(block.domNode) ? 'right-start' : 'left-start',
      middleware: [
        offset(FRONT_BUTTON_GAP + (isLoose ? 2 : 1) * padding),
        flip({ crossAxis: false }),
        // The block may begin above the view.
        shift({ boundary: heightInView(this.kivo) }),
      ],
    })
    // The pointer may have moved on during the await; this position would then be applied to
    // another block or to a parked handle.
    if (block !== this.block) return
    if (block.outMostBlock)
      Object.assign(this.floatBox.style, { left: `${x}px`, top: `${y}px`, opacity: '1' })
    else this.hide()
  }

  private park(): void {
    // Moved away rather than removed, so it keeps a size from which the next position can be
    // computed. As an inert element it takes neither clicks nor focus.
    Object.assign(this.floatBox.style, { left: '-9999px', top: '-9999px', opacity: '0' })
    this.floatBox.inert = true
  }

  private openMenu(): void {
    const { block } = this
    const reference = referenceTo(this.container.getBoundingClientRect())
    if (block) this.kivo.eventCenter.emit('kivo-front-menu', { reference, block })
  }

  private startDrag(): Drag | null {
    // Read before the tools are hidden, because hide clears the field.
    const { block } = this
    // Returning null refuses the drag, for a block that has left the document and for front
    // matter.
    if (!block?.outMostBlock || block.blockName === 'frontmatter') return null
    // Otherwise a waiting pointer position could show the handle again during the drag.
    this.follow.cancel()
    this.kivo.hideAllFloatTools()
    return new BlockDrag(block)
  }
}

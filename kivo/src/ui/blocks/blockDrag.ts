import { Block } from '../../block/base/block'
import type { Parent } from '../../block/base/parent'
import { keepingSelection } from '../../commands/keepingSelection'
import { moveBlock } from '../../commands/wholeBlocks'
import type { BlockNode } from '../../engine'
import { element } from '../../inline/renderer/element'
import { nearestBlock } from '../../page/blockInView'
import { findScrollContainer, isRightToLeft } from '../../utils/dom'
import { verticalPositionInRect } from '../../utils/events'
import { type Drag, PointerPlace, paced } from '../base/pointer'

/** How many pixels before a block, where its handle is, the pointer still counts as over it. */
const MARGIN = 100
/** Milliseconds between two looks at where the block would go. */
const MOVE_INTERVAL = 100
/** So near to the upper or lower edge of the view, in pixels, the pointer scrolls it: the faster, the further it goes. */
const SCROLL_EDGE = 60
/** The part of the way into the edge by which the view scrolls in each frame, and the most that it does, in pixels. */
const SCROLL_PART = 0.25
const MAX_STEP = 30

const isTopBlock = (block: BlockNode): block is Block => block instanceof Block && block.isOutMostBlock

/** The top-level block under the pointer, or the one in whose margin it is. */
export const topBlockAt = (place: PointerPlace): Block | null =>
  place.find(isTopBlock) ?? place.find(isTopBlock, isRightToLeft(place.kivo.domNode) ? -MARGIN : MARGIN)

interface DropPlace {
  readonly target: Parent
  readonly position: 'up' | 'down'
}

/** A top-level block on its way: a shadow of it follows the pointer, and a line shows where it would go. */
export class BlockDrag implements Drag {
  private readonly shadow: HTMLElement
  private readonly ghostLine = element('div', 'pk-line-ghost')
  private readonly aim = paced((place) => this.showDropPlace(this.dropPlaceAt(place)), MOVE_INTERVAL)
  private pointer: Pick<MouseEvent, 'clientX' | 'clientY'> = { clientX: 0, clientY: 0 }
  private frame = 0

  constructor(private readonly block: Block) {
    this.shadow = shadowOf(block)
    document.body.append(this.shadow)
    document.body.classList.add('pk-dragging-block')
  }

  move(event: MouseEvent): void {
    event.preventDefault()
    this.shadow.style.top = `${event.clientY}px`
    this.aim(new PointerPlace(this.block.kivo, event))
    this.pointer = event
    this.frame ||= requestAnimationFrame(() => this.scrollAtEdge())
  }

  drop(event: MouseEvent): void {
    event.preventDefault()
    event.stopPropagation()
    const { block } = this
    const { kivo } = block
    const place = this.dropPlaceAt(new PointerPlace(kivo, event))
    this.cancel()
    if (!place) return
    const move = (): void => moveBlock(block, place.position, place.target)
    // Where the selected cells are, others may come.
    kivo.editor.selection.table.clear()
    const holdsCaret = kivo.editor.selection.getTextSelection()?.anchor.block.outMostBlock === block
    kivo.transact(() => (holdsCaret ? keepingSelection(kivo, move) : move()))
    // The next keys are meant for the text, wherever the focus was.
    if (!kivo.hasFocus()) kivo.editor.focus()
  }

  cancel(): void {
    cancelAnimationFrame(this.frame)
    this.aim.cancel()
    this.shadow.remove()
    this.ghostLine.remove()
    document.body.classList.remove('pk-dragging-block')
  }

  /** Goes on while the pointer rests there, until the end of the document. */
  private scrollAtEdge(): void {
    this.frame = 0
    const { kivo } = this.block
    const { clientX, clientY } = this.pointer
    const view = findScrollContainer(kivo.domNode)
    const { top, bottom } = view.getBoundingClientRect()
    const wayIn = Math.min(0, clientY - top - SCROLL_EDGE) + Math.max(0, clientY - bottom + SCROLL_EDGE)
    const { scrollTop } = view
    view.scrollTop += Math.max(-MAX_STEP, Math.min(MAX_STEP, wayIn * SCROLL_PART))
    if (view.scrollTop === scrollTop) return
    // Another block is under the pointer now.
    this.aim(new PointerPlace(kivo, { clientX, clientY, target: kivo.editor.scrollPage?.domNode ?? null }))
    this.frame = requestAnimationFrame(() => this.scrollAtEdge())
  }

  private dropPlaceAt(place: PointerPlace): DropPlace | null {
    const { kivo, y } = place
    const target = place.isOver(kivo.domNode) ? nearestBlock(kivo, y) : null
    if (!target || target === this.block || target.blockName === 'frontmatter') return null
    return {
      target,
      position: verticalPositionInRect({ clientY: y }, target.domNode.getBoundingClientRect()),
    }
  }

  private showDropPlace(place: DropPlace | null): void {
    if (!place) {
      this.ghostLine.remove()
      return
    }
    const { left, top, bottom, width } = place.target.domNode.getBoundingClientRect()
    const y = place.position === 'up' ? top : bottom
    Object.assign(this.ghostLine.style, { left: `${left}px`, top: `${y}px`, width: `${width}px` })
    document.body.append(this.ghostLine)
  }
}

/** The copy stands outside the editor, so it brings the editor's class and fonts along. */
function shadowOf({ domNode, kivo }: Block): HTMLElement {
  const shadow = element('div', 'pk-shadow pk-editor', [visiblePartOf(domNode)])
  const { left, top, width } = domNode.getBoundingClientRect()
  shadow.style.cssText = kivo.domNode.style.cssText
  Object.assign(shadow.style, { left: `${left}px`, top: `${top}px`, width: `${width}px` })
  shadow.dir = isRightToLeft(domNode) ? 'rtl' : 'ltr'
  shadow.inert = true
  return shadow
}

/** A copy that ends at the lower edge of the window: a list or a table may go on for thousands of rows. */
function visiblePartOf(node: Node): Node {
  if (!(node instanceof HTMLElement) || node.getBoundingClientRect().bottom <= window.innerHeight)
    return node.cloneNode(true)
  const copy = node.cloneNode()
  for (const child of node.childNodes) {
    if (child instanceof Element && child.getBoundingClientRect().top > window.innerHeight) break
    copy.appendChild(visiblePartOf(child))
  }
  return copy
}

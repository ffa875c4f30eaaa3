import { Block } from '../../block/base/block'
import { keepingSelection } from '../../commands/keepSelection'
import { moveBlock } from '../../commands/wholeBlocks'
import type { BlockNode } from '../../engine'
import { element } from '../../inline/renderer/element'
import { isRightToLeft } from '../../utils/dom'
import { verticalPositionInRect } from '../../utils/events'
import { type Drag, PointerPlace, paced } from '../base/pointer'

/** How many pixels before a block, where its handle is, the pointer still counts as over it. */
const MARGIN = 100
/**
 * How many pixels above or below a block a drop still counts for it: the space between two blocks is where people aim.
 */
const GAP_REACH = 20
/** Milliseconds between two looks at where the block would go. */
const MOVE_INTERVAL = 100

const isTopBlock = (block: BlockNode): block is Block => block instanceof Block && block.isOutMostBlock

/** The top-level block under the pointer, or the one in whose margin it is. */
export const topBlockAt = (place: PointerPlace, dy = 0): Block | null =>
  place.find(isTopBlock, 0, dy) ??
  place.find(isTopBlock, isRightToLeft(place.kivo.domNode) ? -MARGIN : MARGIN, dy)

interface DropPlace {
  readonly target: Block
  readonly position: 'up' | 'down'
}

/** A top-level block on its way: a shadow of it follows the pointer, and a line shows where it would go. */
export class BlockDrag implements Drag {
  private readonly shadow: HTMLElement
  private readonly ghostLine = element('div', 'pk-line-ghost')
  private readonly aim = paced((place) => this.showDropPlace(this.dropPlaceAt(place)), MOVE_INTERVAL)

  constructor(private readonly block: Block) {
    this.shadow = shadowOf(block)
    document.body.append(this.shadow)
    document.body.classList.add('pk-dragging-block')
  }

  move(event: MouseEvent): void {
    event.preventDefault()
    this.shadow.style.top = `${event.clientY}px`
    this.aim(new PointerPlace(this.block.kivo, event))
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
    const holdsCaret = kivo.editor.selection.getTextSelection()?.anchor.block.outMostBlock === block
    kivo.transact(() => (holdsCaret ? keepingSelection(kivo, move) : move()))
  }

  cancel(): void {
    this.aim.cancel()
    this.shadow.remove()
    this.ghostLine.remove()
    document.body.classList.remove('pk-dragging-block')
  }

  private dropPlaceAt(place: PointerPlace): DropPlace | null {
    const target = topBlockAt(place) ?? topBlockAt(place, -GAP_REACH) ?? topBlockAt(place, GAP_REACH)
    if (!target || target === this.block || target.blockName === 'frontmatter') return null
    return {
      target,
      position: verticalPositionInRect({ clientY: place.y }, target.domNode.getBoundingClientRect()),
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

import type { Engine } from '../../engine'
import { getBlock } from '../../page/getBlock'
import { keepLaidOut } from '../../page/keepLaidOut'
import type { AnyListState } from '../../state/blockState'
import { Block } from './block'
import type { TreeNode } from './treeNode'

/** From this many items on, the browser lays out only those near the window. */
const LONG_LIST = 200
/** These are drawn at once and fill the window. */
const FIRST_ITEMS = 50

/** Bullet, ordered and task lists. A loose list has blank lines between its items. */
export abstract class ListBlock<
  State extends AnyListState = AnyListState,
  Item extends Block = Block,
> extends Block<Item> {
  meta: State['meta']
  private isLong = false

  constructor(kivo: Engine, tagName: 'ol' | 'ul', className: string, meta: State['meta']) {
    super(kivo, tagName, className)
    this.meta = meta
    this.setLoose(meta.loose)
  }

  setLoose(loose: boolean): void {
    this.meta = { ...this.meta, loose }
    this.domNode.classList.toggle('pk-tight-list', !loose)
  }

  /** The items of a long list are drawn as they come near. */
  override ensureRendered(): void {
    if (!this.isLong) super.ensureRendered()
    else for (const item of this.nodes.slice(0, FIRST_ITEMS)) item.ensureRendered()
  }

  protected override placeElement(element: HTMLElement, before: HTMLElement | null): void {
    if (this.isLong) this.setApart(element)
    else if (this.length() >= LONG_LIST) this.becomeLong()
    super.placeElement(element, before)
  }

  protected override removeElement(element: HTMLElement): void {
    if (this.isLong) element.removeAttribute('style')
    super.removeElement(element)
  }

  private becomeLong(): void {
    this.isLong = true
    for (const { domNode } of this.nodes) this.setApart(domNode)
    this.domNode.addEventListener('contentvisibilityautostatechange', (event) => {
      const item = event.target instanceof Element ? getBlock(event.target) : null
      if (item?.parent !== this || !(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      if (!event.skipped && item.isParent()) item.ensureRendered()
    })
  }

  private setApart(item: HTMLElement): void {
    item.style.contentVisibility = 'auto'
    item.style.containIntrinsicHeight = 'auto 2em'
    if (this.domNode.isConnected) keepLaidOut(item)
  }
}

export function isListBlock(node: TreeNode | null): node is ListBlock {
  return node instanceof ListBlock
}

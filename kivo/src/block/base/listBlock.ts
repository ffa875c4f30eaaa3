import type { Engine } from '../../engine'
import { drawMany } from '../../inline/keepSelection'
import { getBlock } from '../../page/getBlock'
import { ItemGroups } from '../../page/itemGroups'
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
  private groups: ItemGroups | null = null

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
    if (!this.groups) super.ensureRendered()
    else for (const item of this.nodes.slice(0, FIRST_ITEMS)) item.ensureRendered()
  }

  /** To be called when the list begins with another number. */
  protected numberItems(): void {
    this.groups?.numberSoon()
  }

  override isChildNear(item: TreeNode): boolean {
    return !this.groups || this.groups.isNear(item.domNode)
  }

  protected override placeElement(element: HTMLElement, before: HTMLElement | null): void {
    if (!this.groups && this.length() >= LONG_LIST)
      this.groups = new ItemGroups(this.domNode, (items) => this.renderItems(items))
    if (this.groups) this.groups.insert(element, before)
    else super.placeElement(element, before)
  }

  protected override removeElement(element: HTMLElement): void {
    if (this.groups) this.groups.remove(element)
    else super.removeElement(element)
  }

  private renderItems(elements: Iterable<Element>): void {
    drawMany(() => {
      for (const element of elements) {
        const item = getBlock(element)
        if (item?.isParent()) item.ensureRendered()
      }
    })
  }
}

export function isListBlock(node: TreeNode | null): node is ListBlock {
  return node instanceof ListBlock
}

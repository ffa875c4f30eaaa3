import { CLASS_NAMES } from '../../config/classNames'
import { ChangeSource } from '../../config/constants'
import type { Path } from '../../engine'
import { drawMany } from '../../inline/keepSelection'
import { getBlock } from '../../page/getBlock'
import { ItemGroups } from '../../page/itemGroups'
import type { BlockState } from '../../state/blockState'
import { refreshFoldVisibility, showDetached } from '../folding'
import type { Block } from './block'
import { createBlock } from './blockTypes'
import type { Content } from './content'
import { TreeNode } from './treeNode'

/** A call with many more than these fails. */
const MOST_ARGUMENTS = 10_000
/** Of a long list or table these are drawn at once, and fill the window. */
const FIRST_CHILDREN = 50

/**
 * A node with children. Changes of the children by the user are recorded as operations on the document; with the source
 * `Api` only the tree follows what the document already holds. Nothing changes while the document is read-only, unless
 * the host itself updates it.
 */
export abstract class Parent<Child extends TreeNode = TreeNode> extends TreeNode {
  protected readonly nodes: Child[] = []
  /** Leaves that belong to the block but hold nothing of the document: check boxes, buttons, previews. */
  readonly attachments: TreeNode[] = []
  private itemGroups: ItemGroups | null = null

  get children(): readonly Child[] {
    return this.nodes
  }

  /** The list that holds the records of the children. */
  get childrenPath(): Path {
    return [...this.path, 'children']
  }

  get firstChild(): Child | null {
    return this.find(0)
  }

  get lastChild(): Child | null {
    return this.find(this.length() - 1)
  }

  /** True while the caret is somewhere inside. */
  get active(): boolean {
    return this.domNode.classList.contains(CLASS_NAMES.PK_ACTIVE)
  }

  set active(active: boolean) {
    this.domNode.classList.toggle(CLASS_NAMES.PK_ACTIVE, active && !this.kivo.isReadOnly)
  }

  override isParent(): this is Parent {
    return true
  }

  length(): number {
    return this.nodes.length
  }

  find(offset: number): Child | null {
    return this.nodes[offset] ?? null
  }

  /** The child's position, -1 for a node that is not a child. The search starts where the child was last seen. */
  offset(child: TreeNode): number {
    const { nodes } = this
    if (child.parent !== this) return -1
    for (
      let below = child.position, above = below + 1;
      below >= 0 || above < nodes.length;
      below--, above++
    ) {
      if (nodes[below] === child) child.position = below
      else if (nodes[above] === child) child.position = above
      else continue
      return child.position
    }
    return -1
  }

  siblingOf(child: TreeNode, distance: number): Child | null {
    const offset = this.offset(child)
    return offset < 0 ? null : this.find(offset + distance)
  }

  /** Visits the children that are there now, whatever the visits change. */
  forEach(visit: (child: Child, offset: number) => void): void {
    for (const [offset, child] of [...this.children].entries()) visit(child, offset)
  }

  map<T>(transform: (child: Child, offset: number) => T): T[] {
    return this.children.map(transform)
  }

  firstContentInDescendant(): Content | null {
    const child = this.firstChild
    if (!child) return null
    return child.isContent() ? child : child.isParent() ? child.firstContentInDescendant() : null
  }

  lastContentInDescendant(): Content | null {
    const child = this.lastChild
    if (!child) return null
    return child.isContent() ? child : child.isParent() ? child.lastContentInDescendant() : null
  }

  /** The node and all below it, in the order of the document, without attachments. */
  *descendants(): Generator<TreeNode> {
    const waiting: TreeNode[] = [this]
    for (let node = waiting.pop(); node; node = waiting.pop()) {
      yield node
      if (node.isParent()) for (const child of node.children.toReversed()) waiting.push(child)
    }
  }

  /** Makes sure that the element of a child has its place in that of this node. */
  showChild(child: TreeNode): void {
    void this.domNode
    this.itemGroups?.place(child)
  }

  /** The many children of a long list or table are drawn as they come near. */
  override ensureRendered(): void {
    for (const node of this.attachments) node.ensureRendered()
    for (const node of this.isLong ? this.nodes.slice(0, FIRST_CHILDREN) : this.nodes) node.ensureRendered()
  }

  override showWindow(): void {
    for (const node of this.attachments) node.showWindow()
    if (this.itemGroups) this.itemGroups.showWindow()
    else for (const node of this.nodes) node.showWindow()
  }

  /**
   * The node at a path that starts here. Names that stand for the block itself ("children", "meta") stay with it; null
   * when the path leaves the tree.
   */
  queryBlock(path: Path): TreeNode | null {
    const [key, ...rest] = path
    if (key === undefined) return this
    const node = this.step(key)
    return node?.isParent() ? node.queryBlock(rest) : node
  }

  /** Where one key of a path leads from here. */
  protected step(key: number | string): TreeNode | null {
    return typeof key === 'number' ? this.find(key) : this
  }

  /** Adds nodes at the end while a block is being built; never recorded. */
  append(...nodes: Child[]): void {
    this.link(nodes, null)
  }

  /** Adds a block for each record while a block is being built. */
  loadChildren(this: Parent, states: readonly BlockState[]): void {
    this.link(
      states.map((state) => createBlock(this.kivo, state)),
      null,
    )
  }

  appendAttachment(...nodes: TreeNode[]): void {
    for (const node of nodes) {
      node.parent = this
      this.attachments.push(node)
      this.domNode.append(node.domNode)
    }
  }

  /** Puts a block that is in no tree before `reference`, or at the end. */
  insertBefore<B extends Child & Block>(
    block: B,
    reference: TreeNode | null = null,
    source: ChangeSource = ChangeSource.User,
  ): B {
    if (!this.kivo.canMutate) return block
    if (source === ChangeSource.User) this.transactions.captureSelection()
    this.link([block], reference)
    if (block.isNear) block.ensureRendered()
    if (source === ChangeSource.User) this.transactions.insertOperation(block.path, block.getState())
    return block
  }

  /** Puts a block that is in no tree after `reference`, or at the end. */
  insertAfter<B extends Child & Block>(
    block: B,
    reference: TreeNode | null = null,
    source: ChangeSource = ChangeSource.User,
  ): B {
    return this.insertBefore(block, reference && this.siblingOf(reference, 1), source)
  }

  /** Adds blocks that are in no tree for records that the document holds already, before `reference` or at the end. */
  insertAll(
    this: Parent,
    blocks: readonly Block[],
    _states: readonly BlockState[],
    reference: TreeNode | null,
  ): void {
    this.link(blocks, reference)
    for (const block of blocks) if (block.isNear) block.ensureRendered()
  }

  /** Takes a node out of the tree without recording it; `Block.remove` is the way to delete a block. */
  detach(child: TreeNode): void {
    const offset = this.offset(child)
    if (offset >= 0) this.detachAll(offset, 1)
  }

  /** Takes out `count` neighbours at once. */
  detachAll(start: number, count: number): void {
    const children = this.nodes.splice(start, count)
    for (const child of children) child.parent = null
    if (this.hasElement) this.removeElements(children)
    showDetached(this, children)
    refreshFoldVisibility(this)
  }

  /** Whether the browser lays a child out when it lays out this node. */
  isChildNear(child: TreeNode): boolean {
    return !this.itemGroups || this.itemGroups.isNear(child)
  }

  /** To be called when an ordered list begins with another number. */
  protected numberChildren(): void {
    this.itemGroups?.numberSoon()
  }

  /** Whether the children are so many that the browser lays out only those near the window. */
  protected get isLong(): boolean {
    return false
  }

  protected override fillElement(_element: HTMLElement): void {
    this.placeElements(this.nodes, null)
  }

  /** Shows children that are new, before another one or at the end. */
  protected placeElements(children: readonly TreeNode[], before: TreeNode | null): void {
    if (this.isLong) this.itemGroups ??= new ItemGroups(this.domNode, (elements) => this.renderNear(elements))
    if (this.itemGroups) this.itemGroups.insert(children, before)
    else for (const { domNode } of children) this.placeElement(domNode, before?.domNode ?? null)
  }

  /** Draws children that have come near the window. */
  protected renderNear(elements: Iterable<Element>): void {
    drawMany(() => {
      for (const element of elements) {
        const block = getBlock(element)
        if (block?.isParent()) block.ensureRendered()
      }
    })
  }

  protected placeElement(element: HTMLElement, before: HTMLElement | null): void {
    this.domNode.insertBefore(element, before)
  }

  /** Takes neighbours from the page that have left the tree. */
  protected removeElements(children: readonly TreeNode[]): void {
    if (this.itemGroups) this.itemGroups.remove(children)
    else for (const child of children) if (child.hasElement) child.domNode.remove()
  }

  private link(children: readonly Child[], reference: TreeNode | null): void {
    const offset = reference ? this.offset(reference) : this.length()
    if (offset < 0) throw new Error(`The ${reference?.blockName} is not a child of the ${this.blockName}`)
    let position = offset
    for (const child of children) {
      if (child.parent) throw new Error(`A ${child.blockName} that is still in a tree cannot be inserted`)
      child.parent = this
      child.position = position++
    }
    for (let start = 0; start < children.length; start += MOST_ARGUMENTS)
      this.nodes.splice(offset + start, 0, ...children.slice(start, start + MOST_ARGUMENTS))
    if (this.hasElement) this.placeElements(children, reference)
    refreshFoldVisibility(this)
  }
}

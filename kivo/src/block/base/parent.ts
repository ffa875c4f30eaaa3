import { CLASS_NAMES } from '../../config/classNames'
import { ChangeSource } from '../../config/constants'
import type { Path } from '../../engine'
import type { BlockState } from '../../state/blockState'
import { refreshFoldVisibility } from '../folding'
import type { Block } from './block'
import { createBlock } from './blockTypes'
import type { Content } from './content'
import { TreeNode } from './treeNode'

/**
 * A node with children. Changes of the children by the user are recorded as operations on the document; with the source
 * `Api` only the tree follows what the document already holds. Nothing changes while the document is read-only, unless
 * the host itself updates it.
 */
export abstract class Parent<Child extends TreeNode = TreeNode> extends TreeNode {
  protected readonly nodes: Child[] = []
  /** Leaves that belong to the block but hold nothing of the document: check boxes, buttons, previews. */
  readonly attachments: TreeNode[] = []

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

  override ensureRendered(): void {
    for (const node of this.attachments) node.ensureRendered()
    for (const node of this.nodes) node.ensureRendered()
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
    for (const node of nodes) this.link(node, null)
  }

  /** Adds a block for each record while a block is being built. */
  loadChildren(this: Parent, states: readonly BlockState[]): void {
    for (const state of states) this.append(createBlock(this.kivo, state))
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
    this.link(block, reference)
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

  /** Adds blocks for records that the document holds already, before `reference` or at the end. */
  insertRecords(this: Parent, states: readonly BlockState[], reference: TreeNode | null): void {
    for (const state of states) this.insertBefore(createBlock(this.kivo, state), reference, ChangeSource.Api)
  }

  /** Takes a node out of the tree without recording it; `Block.remove` is the way to delete a block. */
  detach(child: TreeNode): void {
    const offset = this.offset(child)
    if (offset < 0) return
    this.nodes.splice(offset, 1)
    child.parent = null
    this.removeElement(child.domNode)
    child.domNode.classList.remove(CLASS_NAMES.PK_FOLDED_CONTENT)
    refreshFoldVisibility(this)
  }

  /** Whether the browser lays a child out when it lays out this node. */
  isChildNear(_child: TreeNode): boolean {
    return true
  }

  protected placeElement(element: HTMLElement, before: HTMLElement | null): void {
    this.domNode.insertBefore(element, before)
  }

  protected removeElement(element: HTMLElement): void {
    element.remove()
  }

  private link(node: Child, reference: TreeNode | null): void {
    if (node.parent) throw new Error(`A ${node.blockName} that is still in a tree cannot be inserted`)
    const offset = reference ? this.offset(reference) : this.length()
    if (offset < 0) throw new Error(`The ${reference?.blockName} is not a child of the ${this.blockName}`)
    this.nodes.splice(offset, 0, node)
    node.parent = this
    node.position = offset
    this.placeElement(node.domNode, reference?.domNode ?? null)
    refreshFoldVisibility(this)
  }
}

import { BLOCK_DOM_PROPERTY } from '../../config/classNames'
import type { BlockNode, Engine, Path, Transactions } from '../../engine'
import { isHiddenByFold, revealBlock } from '../folding'
import type { ScrollPage } from '../scrollPage'
import type { BlockName } from './blockName'
import type { Content } from './content'
import type { Parent } from './parent'

/** What stands on the class of a node, once for all of its instances. */
interface NodeClass {
  readonly blockName: BlockName
}

/**
 * A node of the block tree: one element of the page and its place among the others. It is a `Parent` with children, a
 * `Content` with editable text, or an attachment, which has neither and hangs on its parent beside the children.
 */
export abstract class TreeNode implements BlockNode {
  // biome-ignore lint/complexity/useLiteralKeys: TypeScript takes a field of this name in no other form.
  declare readonly ['constructor']: NodeClass

  parent: Parent | null = null
  /** Where the node was last seen among its siblings; `Parent.offset` keeps it true. */
  position = 0
  private element: HTMLElement | null = null

  constructor(
    readonly kivo: Engine,
    readonly tagName: string,
    private readonly className: string,
  ) {}

  /**
   * The node's element. It is made when somebody first asks for it, or for one that holds it. Far in a long list or table
   * nobody does before the window comes near.
   */
  get domNode(): HTMLElement {
    this.parent?.showChild(this)
    if (this.element) return this.element
    const element = document.createElement(this.tagName)
    element.className = this.className
    element[BLOCK_DOM_PROPERTY] = this
    this.element = element
    this.fillElement(element)
    return element
  }

  get hasElement(): boolean {
    return this.element !== null
  }

  /**
   * Where the node stands in the document. A block's path leads to its record, a content block's to its text; pieces
   * that have no record of their own have their owner's path.
   */
  abstract get path(): Path

  get blockName(): BlockName {
    return this.constructor.blockName
  }

  get transactions(): Transactions {
    return this.kivo.editor.transactions
  }

  get scrollPage(): ScrollPage | null {
    return this.kivo.editor.scrollPage
  }

  get isScrollPage(): boolean {
    return this.blockName === 'scrollpage'
  }

  get isOutMostBlock(): boolean {
    return this.parent?.isScrollPage === true
  }

  /** The top-level block that holds this node, or is it; null once the node is no longer in the document. */
  get outMostBlock(): Parent | null {
    let node: Parent | null = this.isParent() ? this : this.parent
    while (node && !node.isOutMostBlock) node = node.parent
    return node
  }

  get prev(): TreeNode | null {
    return this.parent?.siblingOf(this, -1) ?? null
  }

  get next(): TreeNode | null {
    return this.parent?.siblingOf(this, 1) ?? null
  }

  /** Whether the browser lays the node out now. Far ones show their text plain. */
  get isNear(): boolean {
    return this.parent?.isNear === true && this.parent.isChildNear(this)
  }

  isContent(): this is Content {
    return false
  }

  isParent(): this is Parent {
    return false
  }

  /** The text before this node in reading order; blocks hidden by a folded heading can be left out. */
  previousContentInContext(skipFolded = false): Content | null {
    return this.contentInContext(-1, skipFolded)
  }

  /** The text after this node in reading order. */
  nextContentInContext(skipFolded = false): Content | null {
    return this.contentInContext(1, skipFolded)
  }

  /**
   * Makes what the node shows beyond its plain text. It is called when the node comes near the window; whoever needs the
   * inline view of a block that may be far away calls it first.
   */
  ensureRendered(): void {}

  /** Draws what a jump has brought into the window. */
  showWindow(): void {}

  /** Gives a new element its attributes and what it holds. */
  protected fillElement(_element: HTMLElement): void {}

  /** Unfolds the headings that hide the node, and only these. */
  reveal(): void {
    revealBlock(this)
  }

  isOnlyChild(): boolean {
    return !this.prev && !this.next
  }

  isFirstChild(): boolean {
    return !this.prev
  }

  /** The node itself or its nearest ancestor of that name. */
  closestBlock(name: BlockName): TreeNode | null {
    let node: TreeNode | null = this
    while (node && node.blockName !== name) node = node.parent
    return node
  }

  private contentInContext(direction: -1 | 1, skipFolded: boolean): Content | null {
    for (let node: TreeNode | null = this; node; node = node.parent) {
      for (let sibling = next(node); sibling; sibling = next(sibling)) {
        const content = sibling.isContent() ? sibling : outermostContent(sibling)
        if (content && !(skipFolded && isHiddenByFold(content))) return content
      }
    }
    return null

    function next(node: TreeNode): TreeNode | null {
      return direction < 0 ? node.prev : node.next
    }

    function outermostContent(node: TreeNode): Content | null {
      if (!node.isParent()) return null
      return direction < 0 ? node.lastContentInDescendant() : node.firstContentInDescendant()
    }
  }
}

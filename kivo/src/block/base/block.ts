import { ChangeSource } from '../../config/constants'
import type { Engine, Path } from '../../engine'
import { type BlockState, equalProperties } from '../../state/blockState'
import { recordChanges } from '../../state/recordChanges'
import type { BlockName } from './blockName'
import { createBlock } from './blockTypes'
import type { Content } from './content'
import { Parent } from './parent'
import type { TreeNode } from './treeNode'

/** The class of a block that a record can name. */
export interface BlockClass {
  readonly blockName: BlockName
  /** Builds the block with everything below it. The record is shared: the block may keep it, or parts, but never writes. */
  create(kivo: Engine, state: BlockState): Block
}

/** A block with a record of its own in the document. */
export abstract class Block<Child extends TreeNode = TreeNode> extends Parent<Child> {
  get path(): Path {
    return this.parent ? [...this.parent.childrenPath, this.parent.offset(this)] : []
  }

  /** What shows the record's `text`; null for a block that holds others. */
  get content(): Content | null {
    return this.firstChild?.isContent() ? this.firstChild : null
  }

  /** The node whose children show the record's `children`. */
  protected get body(): Parent {
    return this
  }

  /** The block's record as the tree has it now. */
  abstract getState(): BlockState

  /** A new block with the same content, in no tree. */
  clone(): Block {
    return createBlock(this.kivo, this.getState())
  }

  remove(source: ChangeSource = ChangeSource.User): this {
    if (!this.parent || !this.kivo.canMutate) return this
    if (source === ChangeSource.User) {
      this.transactions.captureSelection()
      this.transactions.removeOperation(this.path)
    }
    this.parent.detach(this)
    return this
  }

  /** Puts `block`, which is in no tree, in the place of this one. */
  replaceWith<B extends Block>(block: B, source: ChangeSource = ChangeSource.User): B {
    if (!this.parent) throw new Error(`A ${this.blockName} outside the document cannot be replaced`)
    this.parent.insertBefore(block, this, source)
    this.remove(source)
    return block
  }

  /** Moves the block before `reference` in `parent`, or to its end. */
  insertInto(parent: Parent, reference: TreeNode | null = null): void {
    const isThere = reference === this || (this.parent === parent && this.next === reference)
    if (isThere || !this.kivo.canMutate) return
    this.remove()
    parent.insertBefore(this, reference)
  }

  /** Follows the document to a new record of the same kind; false when only a new block can show it. */
  follow(before: BlockState, after: BlockState): boolean {
    if (!equalProperties(before, after) && !this.followProperties(after)) return false
    if ('text' in before && 'text' in after && before.text !== after.text)
      this.content?.replaceText(after.text)
    if ('children' in before && 'children' in after) followRecords(this.body, before.children, after.children)
    return true
  }

  /**
   * Takes over what a new record says beside text and children, such as a check mark, without recording it. A block that
   * returns false is built anew.
   */
  protected followProperties(_state: BlockState): boolean {
    return false
  }

  protected override step(key: number | string): TreeNode | null {
    if (typeof key === 'number') return this.body.find(key)
    return key === 'text' ? this.content : this
  }
}

/** Brings the children of `parent` from the records that they show to others, without recording anything. */
export function followRecords(
  parent: Parent,
  shown: readonly BlockState[],
  next: readonly BlockState[],
): void {
  const { kivo } = parent
  if (parent.length() !== shown.length) throw new Error(`${parent.blockName} does not show the document`)
  // Neighbours that come or go do so together: there may be thousands.
  let start = 0
  let removed = 0
  let added: BlockState[] = []
  const moveOn = (position: number): void => {
    if (removed > 0) parent.detachAll(start, removed)
    if (added.length > 0)
      parent.insertAll(
        added.map((state) => createBlock(kivo, state)),
        added,
        parent.find(start),
      )
    start = position
    removed = 0
    added = []
  }
  for (const { position, before, after } of recordChanges(shown, next)) {
    if (!before && after) {
      if (removed > 0 || position !== start + added.length) moveOn(position)
      added.push(after)
    } else if (before && !after) {
      if (added.length > 0 || position !== start) moveOn(position)
      removed++
    } else if (before && after) {
      moveOn(position)
      const block = parent.find(position)
      if (!(block instanceof Block)) throw new Error(`${block?.blockName} has no record of its own`)
      if (before.name !== after.name || !block.follow(before, after))
        block.replaceWith(createBlock(kivo, after), ChangeSource.Api)
    }
  }
  moveOn(0)
}

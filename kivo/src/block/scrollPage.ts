import type { Engine, Path } from '../engine'
import { drawMany } from '../inline/keepSelection'
import { normalizeReferenceLabel } from '../inline/references'
import { getBlock } from '../page/getBlock'
import { type BlockState, emptyStates } from '../state/blockState'
import { ActiveBlocks } from './activeBlocks'
import type { Block } from './base/block'
import { createBlock } from './base/blockTypes'
import { CaretColumn } from './base/caretColumn'
import type { Content } from './base/content'
import { Parent } from './base/parent'
import type { TreeNode } from './base/treeNode'
import { BlockGroups } from './blockGroups'
import { refreshFoldVisibility } from './folding'

/** From this many new blocks on, not all of them can be in sight. */
const MANY = 50

const LABEL_IN_USE = /\[((?:\\[\s\S]|[^[\]\\])+)\](?!:)/g

/** Top-level blocks that have left the page with their document, each at its offset there. */
export type SpareBlocks = readonly (Block | undefined)[]

/** The root of the block tree: the document as the page shows it. */
export class ScrollPage extends Parent<Block> {
  static readonly blockName = 'scrollpage'

  /** Raised when texts have to be drawn anew, though they did not change. */
  viewRevision = 0
  readonly caretColumn = new CaretColumn(this.kivo)
  private readonly activeBlocks = new ActiveBlocks()
  private readonly groups = new BlockGroups(
    this.domNode,
    (elements) => this.renderElements(elements),
    (needsMore) => this.kivo.editor.continueOpening(needsMore),
  )
  /** Where the page stood in the window when it was scrolled last. */
  private top = 0

  static create(kivo: Engine): ScrollPage {
    const page = new ScrollPage(kivo)
    kivo.domNode.append(page.domNode)
    return page
  }

  constructor(kivo: Engine) {
    super(kivo, 'div', 'pk-container')
    kivo.eventCenter.attachDOMEvent(kivo.domNode, 'click', (event) => this.clickBelowBlocks(event))
    // Whatever the host lets scroll: the event does not bubble.
    kivo.eventCenter.attachDOMEvent(document, 'scroll', (event) => this.followJump(event), true)
  }

  override get path(): Path {
    return []
  }

  override get childrenPath(): Path {
    return []
  }

  /** The top-level blocks of the whole document, also when a long one is still being opened. */
  override get children(): readonly Block[] {
    this.kivo.editor.finishOpening()
    return this.nodes
  }

  override length(): number {
    return this.children.length
  }

  override find(offset: number): Block | null {
    return this.nodes[offset] ?? this.children[offset] ?? null
  }

  /** Builds the whole tree anew. `remainder` is the part of the document, from 1 to 0, that is still to come. */
  updateState(states: readonly BlockState[], remainder = 0): void {
    if (!this.kivo.canMutate) return
    this.clear()
    this.appendState(states, remainder)
  }

  /** The blocks that can serve again. Those near the window may be in the middle of something, such as a drawing. */
  spareBlocks(): SpareBlocks {
    const near = new Set(this.groups.nearElements())
    return this.nodes.map((block) => (near.has(block.domNode) ? undefined : block))
  }

  /** Shows a document again, with the blocks that it had. Nothing is drawn before the host has scrolled to its place. */
  restoreState(states: readonly BlockState[], spare: SpareBlocks): void {
    this.clear()
    this.viewRevision++
    this.insertMany(
      states.map((state, offset) => spare[offset] ?? createBlock(this.kivo, state)),
      states,
      null,
      false,
    )
    this.showWindowSoon()
  }

  /** Adds the next part of a document that is being opened. */
  appendState(states: readonly BlockState[], remainder: number): void {
    this.insertMany(
      states.map((state) => createBlock(this.kivo, state)),
      states,
      null,
    )
    this.groups.reserveSpace(remainder)
  }

  override insertAll(
    blocks: readonly Block[],
    states: readonly BlockState[],
    reference: TreeNode | null,
  ): void {
    if (states.length < MANY) super.insertAll(blocks, states, reference)
    else this.insertMany(blocks, states, reference)
  }

  /** Puts blocks made from the records in the place of `block`, as one undo step; the caller restores the selection. */
  replaceBlock(block: Block, states: readonly BlockState[]): Block[] {
    return this.kivo.transact(() => {
      this.kivo.ui.hideAllFloatTools()
      const blocks = states.map((state) => this.insertBefore(createBlock(this.kivo, state), block))
      block.remove()
      return blocks
    })
  }

  handleFocusFromContent(content: Content): void {
    this.groups.showAround(content.domNode)
    this.activeBlocks.focus(content)
  }

  /** Shows the page as it is with the caret in the text: sources in the place of previews, and the other way round. */
  showForCaretIn(content: Content): void {
    this.groups.showAround(content.domNode)
    this.activeBlocks.focusNow(content)
  }

  /** Shows the source that the caret stands in, without waiting for the next frame. */
  showCaretsSource(): void {
    this.activeBlocks.enter()
  }

  /** Shows sources and previews as the caret wants them now, without waiting for the next frame. */
  settleActiveBlocks(): void {
    this.activeBlocks.settle()
  }

  handleBlurFromContent(content: Content): void {
    this.activeBlocks.blur(content)
  }

  override get isNear(): boolean {
    return true
  }

  override isChildNear(block: TreeNode): boolean {
    return this.groups.isNear(block.domNode)
  }

  /** Draws and lays out what a scroll has just brought into the window, for a caller that measures it. */
  showWindowNow(): void {
    for (const block of this.blocksOf(this.groups.showWindow())) block.showWindow()
  }

  /** The top-level blocks near the window. */
  nearBlocks(): Iterable<Parent> {
    return this.blocksOf(this.groups.nearElements())
  }

  /** Draws the affected texts near the window anew; every other text follows when it comes near. */
  renderAgain(isAffected: (content: Content) => boolean = () => true): void {
    this.viewRevision++
    for (const block of this.nearBlocks())
      for (const node of block.descendants())
        if (node.isContent() && node.hasElement && isAffected(node)) node.renderAgain()
  }

  /** Draws the texts anew that refer to changed reference definitions. */
  updateRefLinkAndImage(...labels: readonly string[]): void {
    const changed = new Set(labels.map(normalizeReferenceLabel))
    this.renderAgain(({ text }) =>
      [...text.matchAll(LABEL_IN_USE)].some(([, label = '']) => changed.has(normalizeReferenceLabel(label))),
    )
  }

  private clear(): void {
    this.kivo.ui.hideAllFloatTools()
    for (const block of this.nodes) block.parent = null
    this.nodes.length = 0
    this.groups.clear()
  }

  /** Before the next frame is painted; from a scroll event, before the one that it belongs to. */
  private showWindowSoon(): void {
    requestAnimationFrame(() => {
      this.showWindowNow()
      this.kivo.editor.selection.followWindow()
    })
  }

  private followJump({ target }: Event): void {
    if (!(target instanceof Node && target.contains(this.domNode))) return
    const { top } = this.domNode.getBoundingClientRect()
    // Of a long text less is drawn than what a whole window further may show.
    if (Math.abs(top - this.top) > innerHeight / 2) this.showWindowSoon()
    this.top = top
  }

  /** Adds blocks for many records at once; those that are out of sight are drawn when they come near. */
  private insertMany(
    blocks: readonly Block[],
    states: readonly BlockState[],
    reference: TreeNode | null,
    drawsFirst = true,
  ): void {
    const following = reference ? this.nodes.splice(this.offset(reference)) : []
    for (const block of blocks) {
      block.parent = this
      block.position = this.nodes.push(block) - 1
    }
    for (const block of following) this.nodes.push(block)
    const elements = blocks.map(({ domNode }) => domNode)
    drawMany(() => this.groups.insertAll(elements, states, reference?.domNode ?? null, drawsFirst))
    refreshFoldVisibility(this)
  }

  protected override placeElement(element: HTMLElement, before: HTMLElement | null): void {
    this.groups.insert(element, before)
  }

  protected override removeElements(blocks: readonly TreeNode[]): void {
    this.groups.removeAll(blocks.map(({ domNode }) => domNode))
  }

  private renderElements(elements: Iterable<Element>): void {
    // The caret comes last: with it the browser lays out the page, and a long text takes far more of that
    // while it is plain.
    const active = this.kivo.editor.activeContentBlock?.outMostBlock
    const blocks = [...this.blocksOf(elements)]
    drawMany(() => {
      for (const block of blocks) if (block !== active) block.ensureRendered()
      for (const block of blocks) if (block === active) block.ensureRendered()
    })
  }

  private *blocksOf(elements: Iterable<Element>): Generator<Parent> {
    for (const element of elements) {
      const block = getBlock(element)
      if (block?.isParent()) yield block
    }
  }

  /** A click in the empty space below the document goes to an empty last paragraph, made if there is none. */
  private clickBelowBlocks(event: MouseEvent): void {
    const last = this.lastChild
    const isOnPage = event.target === this.domNode || event.target === this.kivo.domNode
    // A drag that ends below the text selects.
    if (this.kivo.isReadOnly || !isOnPage || !last || document.getSelection()?.isCollapsed === false) return
    if (event.clientY <= last.domNode.getBoundingClientRect().bottom) return
    const lastText = last.blockName === 'paragraph' ? last.firstContentInDescendant() : null
    const content =
      lastText?.text === ''
        ? lastText
        : this.insertBefore(createBlock(this.kivo, emptyStates.paragraph)).firstContentInDescendant()
    content?.setCursor(0, 0, true)
  }
}

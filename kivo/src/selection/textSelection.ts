import { revealBlock } from '../block/folding'
import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { canHoldCaret, getNodeAndOffset, resolveEndpoint } from './dom'
import { relate } from './resolved'

/** The page's own text selection, as far as it lies in the engine's text. */
export class TextSelection {
  /**
   * The ends that the engine has set last. Moves that the page makes by itself are not in here: so an event can still be
   * told from where the caret came.
   */
  recorded: Pick<ResolvedTextSelection, 'anchor' | 'focus'> | null = null

  constructor(private readonly kivo: Engine) {}

  /** What the page selects now. */
  read(): ResolvedTextSelection | null {
    const { anchorNode, focusNode, anchorOffset, focusOffset } = document.getSelection() ?? {}
    if (!anchorNode || !focusNode) return null
    const anchor = resolveEndpoint(anchorNode, anchorOffset ?? 0)
    const isCaret = anchorNode === focusNode && anchorOffset === focusOffset
    const focus = isCaret ? anchor : resolveEndpoint(focusNode, focusOffset ?? 0)
    const isOwn = [anchor, focus].every((end) => this.kivo.isBlockInDocument(end?.block))
    return anchor && focus && isOwn ? relate(anchor, focus) : null
  }

  /** Selects on the page. What is selected already stays untouched: the page remembers more about it than its ends. */
  show(anchor: SelectionEndpoint, focus: SelectionEndpoint): void {
    if (!this.kivo.isReadOnly) for (const { block } of [anchor, focus]) revealBlock(block)
    this.recorded = { anchor, focus }
    if (this.isShown(anchor, focus)) return
    const from = getNodeAndOffset(anchor.block.domNode, anchor.offset)
    const to = getNodeAndOffset(focus.block.domNode, focus.offset)
    document.getSelection()?.setBaseAndExtent(from.node, from.offset, to.node, to.offset)
  }

  private isShown(anchor: SelectionEndpoint, focus: SelectionEndpoint): boolean {
    const shown = this.kivo.hasFocus() ? this.read() : null
    if (!shown || !isSamePlace(shown.anchor, anchor) || !isSamePlace(shown.focus, focus)) return false
    const { anchorNode, focusNode } = document.getSelection() ?? {}
    return [anchorNode, focusNode].every((node) => node && canHoldCaret(node))
  }

  /** Takes the selection off the page. One that lies elsewhere, in another editor or an input, is not touched. */
  hide(): void {
    this.recorded = null
    const selection = document.getSelection()
    const ends = [selection?.anchorNode ?? null, selection?.focusNode ?? null]
    if (ends.every((node) => node && this.kivo.domNode.contains(node))) selection?.removeAllRanges()
  }
}

const isSamePlace = (a: SelectionEndpoint, b: SelectionEndpoint): boolean =>
  a.block === b.block && a.offset === b.offset

import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import {
  canHoldCaret,
  caretAt,
  findContentDOM,
  getNodeAndOffset,
  type PagePosition,
} from '../inline/pagePosition'
import { resolveEndpoint } from './dom'
import {
  layOutAround,
  layOutBeside,
  linesAt,
  positionOf,
  type StandIn,
  type StandIns,
  standInsFor,
} from './farEnds'
import { isBehindPreview } from './passSources'
import { relate } from './resolved'
import { contentPath, inOrder } from './state'

const NONE: StandIns = { anchor: null, focus: null }
const HOLDS_START = 'pk-holds-start'

/** The browser's own text selection, as far as it lies in the engine's text. */
export class TextSelection {
  /**
   * The ends that the engine has set last. Moves that the browser makes by itself are not in here: so a
   * handler can still see where the caret came from.
   */
  recorded: Pick<ResolvedTextSelection, 'anchor' | 'focus'> | null = null

  private standIns: StandIns = NONE
  /** Those of a source with a preview. */
  private startingLines: Element | null = null

  constructor(private readonly kivo: Engine) {}

  /** Whether the browser has less of the selection than is selected. */
  get isPartial(): boolean {
    const { anchor, focus } = this.farEnds
    return anchor !== null || focus !== null
  }

  /** Whether the browser has a caret. */
  get isCaret(): boolean {
    const { at, to } = pageEnds() ?? {}
    return at !== undefined && to !== undefined && isSamePosition(at, to)
  }

  /** Whether the selection ends, where it is extended, somewhere else than the browser's. */
  get isFocusFar(): boolean {
    return this.farEnds.focus !== null
  }

  /** Whether the browser's selection begins or ends outside of all texts. */
  get isOutside(): boolean {
    const { at, to } = pageEnds() ?? {}
    const { anchor, focus } = this.farEnds
    const isInText = (end: PagePosition | undefined): boolean => Boolean(end && findContentDOM(end.node))
    return !(anchor || isInText(at)) || !(focus || isInText(to))
  }

  private get farEnds(): StandIns {
    const { at, to } = pageEnds() ?? {}
    const { anchor, focus } = this.standIns
    // The browser has left the selection that it had a part of.
    if (!at || !to || isSamePosition(at, to)) return NONE
    return {
      // When the browser extends a selection, it also writes the place of its other end anew.
      anchor,
      focus: focus && to.node === focus.node ? focus : null,
    }
  }

  /** Where the browser's selection begins; null outside of all texts. */
  get start(): SelectionEndpoint | null {
    const { at } = pageEnds() ?? {}
    const { anchor } = this.farEnds
    return anchor ? farEnd(anchor) : at ? resolveEndpoint(at.node, at.offset) : null
  }

  /** Where it is extended. */
  get end(): SelectionEndpoint | null {
    const { to } = pageEnds() ?? {}
    const { focus } = this.farEnds
    return focus ? farEnd(focus) : to ? resolveEndpoint(to.node, to.offset) : null
  }

  /** Both, in the order of the document. */
  get ends(): [SelectionEndpoint, SelectionEndpoint] | null {
    const selected = this.read()
    return selected && inOrder(selected)
  }

  /** What the browser selects now. */
  read(): ResolvedTextSelection | null {
    const { at, to } = pageEnds() ?? {}
    if (!at || !to) return null
    const isCaret = isSamePosition(at, to)
    if (isCaret) this.standIns = NONE
    const anchor = this.start
    const focus = isCaret ? anchor : this.end
    const isOwn = [anchor, focus].every((end) => this.kivo.isBlockInDocument(end?.block))
    return anchor && focus && isOwn ? relate(anchor, focus) : null
  }

  /** Selects on the page. What is selected already stays: the browser knows more about it than its ends. */
  show(anchor: SelectionEndpoint, focus: SelectionEndpoint): void {
    if (!this.kivo.isReadOnly) for (const { block } of [anchor, focus]) block.reveal()
    this.recorded = { anchor, focus }
    if (!this.isShown(anchor, focus)) this.place(anchor, focus, standInsFor(anchor, focus, 'window'))
  }

  /** Selects such that the browser can extend it further. */
  extend(anchor: SelectionEndpoint, focus: SelectionEndpoint): void {
    const shown = this.read()
    if (!shown || !isSamePlace(shown.anchor, anchor) || !isSamePlace(shown.focus, focus))
      this.place(anchor, focus, standInsFor(anchor, focus, 'focus'))
  }

  /** Shows that part of a long selection to which the user has scrolled. */
  followWindow(): void {
    const shown = this.read()
    if (!shown || shown.isCollapsed) return
    const { anchor, focus } = shown
    const { standIns } = this
    const next = standInsFor(anchor, focus, 'window')
    const { at, to } = pageEnds() ?? {}
    if (!isShownAs(next.anchor, standIns.anchor, at) || !isShownAs(next.focus, standIns.focus, to))
      this.place(anchor, focus, next)
  }

  /**
   * Shows the part around the focus, from where the browser can extend the selection. The other end must not
   * stay in a preview: the browser would extend nothing from there.
   */
  showFocus(): void {
    const { anchor, focus } = this.read() ?? {}
    if (anchor && focus && this.isPartial) this.place(anchor, focus, standInsFor(anchor, focus, 'focus'))
  }

  /**
   * With Shift, a press extends the selection; any other ends it. The browser would end one that was pressed on only after the
   * click, and not at all if it or the pointer has moved by then: the next letter would replace all of it.
   */
  press({ shiftKey, clientX, clientY }: MouseEvent): void {
    const point = caretAt(document, clientX, clientY)
    if (!point) return
    if (shiftKey) {
      const anchor = this.read()?.anchor
      const place = resolveEndpoint(point.node, point.offset)
      if (anchor && place) this.place(anchor, place, standInsFor(anchor, place, 'focus'))
      return
    }
    this.standIns = NONE
    const selection = document.getSelection()
    if (!selection?.isCollapsed) selection?.collapse(point.node, point.offset)
  }

  /** Prepares the browser for a key: the user may have scrolled away from the selection. */
  layOutEnds(): void {
    this.joinEnds()
    const { anchorNode, focusNode } = document.getSelection() ?? {}
    for (const node of new Set([anchorNode, focusNode])) if (node) layOutAround(node)
  }

  /** The browser can have extended its part of a selection to where the whole begins: a caret is left. */
  joinEnds(): void {
    const shown = this.isPartial ? this.read() : null
    if (shown?.isCollapsed) this.place(shown.anchor, shown.focus, NONE)
  }

  /**
   * A source behind its preview takes no room, so the browser skips it as if it were far away, and takes a selection that
   * begins there for one from its edge. So the lines that hold the start stay laid out.
   */
  holdStart(start: SelectionEndpoint): void {
    const lines = isBehindPreview(start.block) ? linesAt(start) : null
    if (lines === this.startingLines) return
    this.startingLines?.classList.remove(HOLDS_START)
    this.startingLines = lines
    lines?.classList.add(HOLDS_START)
  }

  /** Prepares the browser for a key that moves the caret or deletes. */
  layOutBesideEnds(): void {
    const { at, to } = pageEnds() ?? {}
    const { anchor, focus } = this.farEnds
    // No key goes on from a stand-in.
    if (at && !anchor) layOutBeside(at)
    if (to && !focus) layOutBeside(to)
  }

  private place(anchor: SelectionEndpoint, focus: SelectionEndpoint, standIns: StandIns): void {
    this.standIns = standIns
    this.holdStart(anchor)
    const placeOf = (standIn: StandIn | null, { block, offset }: SelectionEndpoint): PagePosition =>
      standIn ? positionOf(standIn) : getNodeAndOffset(block.domNode, offset)
    const from = placeOf(standIns.anchor, anchor)
    const to = placeOf(standIns.focus, focus)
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
    this.standIns = NONE
    const selection = document.getSelection()
    const ends = [selection?.anchorNode ?? null, selection?.focusNode ?? null]
    if (ends.every((node) => node && this.kivo.domNode.contains(node))) selection?.removeAllRanges()
  }
}

/** Where the browser's own selection begins and where it ends; null without one. */
function pageEnds(): { readonly at: PagePosition; readonly to: PagePosition } | null {
  const { anchorNode, focusNode, anchorOffset = 0, focusOffset = 0 } = document.getSelection() ?? {}
  if (!anchorNode || !focusNode) return null
  return { at: { node: anchorNode, offset: anchorOffset }, to: { node: focusNode, offset: focusOffset } }
}

const isSamePlace = (a: SelectionEndpoint, b: SelectionEndpoint): boolean =>
  a.block === b.block && a.offset === b.offset

const isSamePosition = (a: PagePosition, b: PagePosition): boolean =>
  a.node === b.node && a.offset === b.offset

/** Whether the browser's selection ends where it should. A group may hold more since it was selected. */
function isShownAs(next: StandIn | null, current: StandIn | null, end: PagePosition | undefined): boolean {
  const hasGrown = next !== null && next.node === end?.node && !isSamePosition(end, positionOf(next))
  return next?.node === current?.node && next?.edge === current?.edge && !hasGrown
}

function farEnd({ end: { block, offset } }: StandIn): SelectionEndpoint {
  return { block, offset: Math.min(offset, block.text.length), path: contentPath(block) }
}

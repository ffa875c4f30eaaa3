/*
 * Turns a stored selection state, which holds only paths, offsets and cell positions, into the
 * blocks, cells and elements that it names in the document now. `resolveSelection` picks a
 * resolver by the kind of the state, and a resolver gives up with null as soon as something it
 * needs is not found, so that no context is half filled. The result is the state itself with a
 * `context` beside it. The blocks in there are those of the moment of resolving, but the
 * rectangles are getters that measure the page anew at each access, so a context that is kept
 * follows scrolling.
 */
import type { Content } from '../block/base/content'
import type { Table } from '../block/gfm/table/table'
import type { TableBodyCell } from '../block/gfm/table/tableCell'
import { CLASS_NAMES } from '../config/classNames'
import type { Engine, ResolvedTextSelection, SelectionEndpoint, TextBlock } from '../engine'
import { getImageInfo, type ImageInfo } from '../inline/imageInfo'
import { getOffsetOfParagraph } from '../inline/pagePosition'
import type { InlineToken } from '../inline/token'
import {
  buildAffiliation,
  buildSelectionAffiliation,
  type EndpointBlockInfo,
  endpointBlockInfo,
  type SelectionAffiliationEntry,
} from './affiliation'
import { getCursorCoords } from './cursorCoords'
import { comparePaths, isLegalOffset, resolveContent, resolveTextSelectionEndpoints } from './state'
import { type CellRange, isTable, rangeBetween } from './tableBlocks'
import {
  type ImageSelectionState,
  SelectionDirection,
  type SelectionState,
  type TableSelectionState,
  type TextSelectionState,
} from './types'

/** What every kind of selection reports about its surroundings. Rectangles are measured when they are read. */
interface CommonContext {
  /** The blocks around the whole selection, from the outside in. */
  readonly affiliation: readonly SelectionAffiliationEntry[]
  /** The caret; null where there is none. */
  readonly cursorCoords: DOMRect | null
  /**
   * Null for text while the browser's own selection is not in the editor, and for cells when one
   * of the two ends has no element.
   */
  readonly selectionCoords: DOMRect | null
}

export interface TextSelectionContext
  extends CommonContext,
    Pick<ResolvedTextSelection, 'isCollapsed' | 'isSelectionInSameBlock' | 'direction'> {
  /**
   * Where the selection began. With a backward direction it lies behind `focusBlock` in the
   * document, or is the same block.
   */
  readonly anchorBlock: Content
  readonly focusBlock: Content
  readonly anchorBlockInfo: EndpointBlockInfo
  readonly focusBlockInfo: EndpointBlockInfo
  /** The formats that enclose the selection. */
  readonly formats: readonly InlineToken[]
}

export interface ImageSelectionContext extends CommonContext {
  readonly block: Content
  readonly imageInfo: ImageInfo
  /**
   * Null when the drawn image holds no container; `selectionCoords` then measures the element
   * around it.
   */
  readonly domNode: HTMLElement | null
}

export interface TableSelectionContext extends CommonContext {
  readonly table: Table
  readonly anchorCell: TableBodyCell
  readonly focusCell: TableBodyCell
  /** The one at the start of the range, wherever the selection began. */
  readonly firstCell: TableBodyCell
  readonly range: CellRange
}

export type ResolvedImageSelection = ImageSelectionState & { readonly context: ImageSelectionContext }
export type ResolvedTableSelection = TableSelectionState & { readonly context: TableSelectionContext }

/** A selection with what it selects now: the payload of "selection-change". */
export type ResolvedSelection =
  | (TextSelectionState & { readonly context: TextSelectionContext })
  | ResolvedImageSelection
  | ResolvedTableSelection

/** Null when the document no longer fits the state. */
export function resolveSelection(kivo: Engine, state: SelectionState): ResolvedSelection | null {
  // No case takes an unknown kind. `Selection.fits` checks the shape of a state that comes from
  // outside before it gets here.
  switch (state.kind) {
    case 'text':
      return resolveText(kivo, state)
    case 'image':
      return resolveImage(kivo, state)
    case 'table':
      return resolveTable(kivo, state)
  }
}

/** How the two ends of a text selection lie to each other. */
export function relate(anchor: SelectionEndpoint, focus: SelectionEndpoint): ResolvedTextSelection {
  const isSelectionInSameBlock = anchor.block === focus.block
  // Offsets say something only within one text; between two texts the paths decide. Anchor 5 and
  // focus 2 in one block give 3, hence backward. Anchor [0, 'text'] and focus [1, 'text'] give a
  // negative number, hence forward, whatever the offsets are.
  const order = isSelectionInSameBlock ? anchor.offset - focus.offset : comparePaths(anchor.path, focus.path)
  const isCollapsed = isSelectionInSameBlock && order === 0
  const direction = isCollapsed
    ? SelectionDirection.NONE
    : order < 0
      ? SelectionDirection.FORWARD
      : SelectionDirection.BACKWARD
  return { anchor, focus, isCollapsed, isSelectionInSameBlock, direction }
}

function resolveText(kivo: Engine, state: TextSelectionState): ResolvedSelection | null {
  // Offsets are checked here, while `getTextSelection` asks for the ends without that check.
  const endpoints = resolveTextSelectionEndpoints(kivo, state)
  if (!endpoints) return null
  const { isCollapsed, isSelectionInSameBlock, direction } = relate(endpoints.anchor, endpoints.focus)
  const [anchorBlock, focusBlock] = [endpoints.anchor.block, endpoints.focus.block]
  // This type has `getFormatsInRange` as an optional method, so a text without it simply reports
  // no formats.
  const text: TextBlock = anchorBlock
  // The state outlives the browser's selection, for example while a field beside the editor has
  // the focus. Measuring then would give the place of something else. With no selection in the
  // page the node is null, and `contains(null)` is false.
  const isShown = (): boolean => kivo.domNode.contains(document.getSelection()?.anchorNode ?? null)
  return {
    ...state,
    context: {
      anchorBlock,
      focusBlock,
      anchorBlockInfo: endpointBlockInfo(anchorBlock),
      focusBlockInfo: endpointBlockInfo(focusBlock),
      isCollapsed,
      isSelectionInSameBlock,
      direction,
      formats: (isSelectionInSameBlock && text.getFormatsInRange?.().formats) || [],
      affiliation: buildSelectionAffiliation(anchorBlock, focusBlock),
      get cursorCoords() {
        return isShown() ? getCursorCoords(direction === SelectionDirection.FORWARD) : null
      },
      get selectionCoords() {
        // This also guards `getRangeAt(0)` below, which throws when the page has no range:
        // `anchorNode` is null then.
        if (!isShown()) return null
        return isCollapsed
          ? getCursorCoords()
          : (document.getSelection()?.getRangeAt(0).getBoundingClientRect() ?? null)
      },
    },
  }
}

function resolveImage(kivo: Engine, state: ImageSelectionState): ResolvedImageSelection | null {
  const block = resolveContent(kivo, state.path)
  const { start, end } = state.range
  // The text may have changed since the state was made, so the range must still hold exactly the
  // same source. For '![a](b)' at 0 to 7, a letter typed in front makes the slice 'x![a](b', and
  // the image no longer counts as selected.
  const isThere =
    start < end &&
    [start, end].every((offset) => isLegalOffset(block?.text ?? '', offset)) &&
    block?.text.slice(start, end) === state.raw
  const wrapper = isThere && block ? findPicture(block, state) : null
  if (!block || !wrapper) return null
  const domNode = wrapper.querySelector<HTMLElement>(`.${CLASS_NAMES.PK_IMAGE_CONTAINER}`)
  return {
    ...state,
    context: {
      block,
      imageInfo: getImageInfo(wrapper),
      domNode,
      affiliation: buildAffiliation(block),
      cursorCoords: null,
      get selectionCoords() {
        return (domNode ?? wrapper).getBoundingClientRect()
      },
    },
  }
}

/** The element of a picture. While the caret stands in its source, there is none. */
function findPicture(block: Content, { range, raw }: ImageSelectionState): HTMLElement | null {
  // The search goes through the elements of the text, so these have to be there first.
  block.ensureRendered()
  // The same source can stand twice in one text; only the offset tells the two images apart.
  for (const wrapper of block.domNode.querySelectorAll<HTMLElement>(`.${CLASS_NAMES.PK_INLINE_IMAGE}`))
    if (wrapper.dataset.raw === raw && getOffsetOfParagraph(wrapper, block.domNode) === range.start)
      return wrapper
  return null
}

function resolveTable(kivo: Engine, state: TableSelectionState): ResolvedTableSelection | null {
  // A missing page, a path that leads nowhere and a block outside any table all end in the check
  // below.
  const table = kivo.editor.scrollPage?.queryBlock(state.tablePath)?.closestBlock('table')
  if (!isTable(table)) return null
  const anchorCell = table.cellAt(state.anchor.row, state.anchor.column)
  const focusCell = table.cellAt(state.focus.row, state.focus.column)
  const range = rangeBetween(state.anchor, state.focus)
  // This can be a third cell: from row 0, column 1 to row 1, column 0 the range starts at row 0,
  // column 0.
  const firstCell = table.cellAt(range.startRow, range.startColumn)
  if (!anchorCell || !focusCell || !firstCell) return null
  const [anchorText, focusText] = [anchorCell.firstChild, focusCell.firstChild]
  return {
    ...state,
    context: {
      table,
      anchorCell,
      focusCell,
      firstCell,
      range,
      affiliation: anchorText && focusText ? buildSelectionAffiliation(anchorText, focusText) : [],
      cursorCoords: null,
      // The two ends are opposite corners of the range, so the rectangle around both covers the
      // cells between them.
      get selectionCoords() {
        return unionOf(anchorCell.domNode, focusCell.domNode)
      },
    },
  }
}

/**
 * The order of the two does not matter. With one from 100 to 160 and the other from 40 to 100, the
 * left edge is 40 and the width 160 - 40 = 120.
 */
function unionOf(first: Element | null, second: Element | null): DOMRect | null {
  if (!first || !second) return null
  const [a, b] = [first.getBoundingClientRect(), second.getBoundingClientRect()]
  const [left, top] = [Math.min(a.left, b.left), Math.min(a.top, b.top)]
  return new DOMRect(left, top, Math.max(a.right, b.right) - left, Math.max(a.bottom, b.bottom) - top)
}

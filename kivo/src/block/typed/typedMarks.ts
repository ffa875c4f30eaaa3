import type { KivoOptions } from '../../config/options'
import type { SyntaxOptions } from '../../config/syntaxOptions'
import { levelStepNear } from '../../state/levelStep'
import { firstOrigin } from '../../state/sourceOfRecords'
import { CODE_INDENT, indentationWidth, TAB_STOP } from '../../utils/indentation'
import { formatListMarker } from '../../utils/listMarker'
import { continuesList, readItemMarker } from '../../utils/markdown/itemMarkers'
import type { Block } from '../base/block'
import type { Content } from '../base/content'
import { isListBlock, type ListBlock } from '../base/listBlock'
import { isListItem, isQuote } from '../base/nodeKinds'
import type { Parent } from '../base/parent'
import type { TreeNode } from '../base/treeNode'
import { BlockQuote } from '../commonMark/blockQuote'
import { marginsOf, type OpenBlock, QUOTE } from './lineBelow'

/** The quotes and items around a text, the outermost first, and what holds all of them. */
export interface Holders {
  readonly root: Parent | null
  readonly blocks: readonly Block[]
}

/** How an author has marked a quote or an item. */
export interface TypedMark {
  readonly mark: string
  /** The column of the mark in its line; null behind another one. */
  readonly column: number | null
  /** The blanks between what the block stands in and its mark. */
  readonly indent: number
}

/** Of quotes, items and lists: what was typed last in them. The window shows no margins, so the next line refers to these. */
const typedMarks = new WeakMap<TreeNode, TypedMark>()

/** Whether an author has typed the mark of a block, and not only what it holds, behind `margin` columns or another mark. */
function isMarkedBehind(block: Block, margin: number): boolean {
  const typed = typedMarks.get(block)
  return typed !== undefined && (typed.column === null || typed.column >= margin)
}

/** Of items: their author has also typed the blanks before something that they hold. */
const typedMargins = new WeakSet<Block>()

export function rememberMargins(text: Content): void {
  for (const block of holdersOf(text).blocks) typedMargins.add(block)
}

/**
 * Whether an author says by blanks and marks how far in the innermost of these blocks stands, or something in it. The mark of a
 * quote, which its lines repeat, does not say what that stands in.
 */
export function isPlacedByHand(blocks: readonly Block[], open: readonly OpenBlock[]): boolean {
  const innermost = blocks.at(-1)
  const margin = marginsOf(open).at(-2)?.length ?? 0
  if (!innermost) return false
  return (
    (isListItem(innermost) && typedMargins.has(innermost)) ||
    (margin > 0 && isMarkedBehind(innermost, margin))
  )
}

/** Whether lines in a block may begin with what is written before them in a file. */
export const isWrittenInFull = (block: Block): boolean => isMarkedBehind(block, 0) || typedMargins.has(block)

/** How an item or a quote was marked by its author; missing when Enter has begun it and nobody typed the mark, too. */
export const markOf = (block: TreeNode): TypedMark | undefined => typedMarks.get(block)

export const hasTypedMark = (block: Block): boolean =>
  typedMarks.has(block) || (isListBlock(block.parent) && typedMarks.has(block.parent))

export function rememberMark(block: Block, mark: TypedMark): void {
  typedMarks.set(block, mark)
  if (isListBlock(block.parent)) typedMarks.set(block.parent, mark)
}

/** What was typed before an item is a part of its text. */
export const forgetMark = (item: Block): boolean => typedMarks.delete(item)

/** An item has taken the place of another one. */
export function keepMark(item: Block, replaced: Block): void {
  const mark = typedMarks.get(replaced) ?? (replaced.parent && typedMarks.get(replaced.parent))
  if (mark) rememberMark(item, mark)
}

/** The list or quote in which a text stands has just been made by typing its mark. */
export function rememberMarkAround(text: Content, mark: TypedMark): void {
  const block = holdersOf(text).blocks.at(-1)
  if (block) rememberMark(block, mark)
}

export function holdersOf(text: Content): Holders {
  const ancestors = text.getAncestors()
  const end = ancestors.findIndex(isClosed)
  const blocks = ancestors.slice(0, end).filter((node) => isListItem(node) || isQuote(node))
  return { root: ancestors[end] ?? null, blocks: blocks.reverse() }
}

/** Whether no line below can go on with what a block holds by what it begins with. */
const isClosed = (node: Parent): boolean =>
  node.isScrollPage ||
  node.blockName === 'footnote' ||
  (node instanceof BlockQuote && node.meta?.style === 'fenced')

/** How a quote or an item is marked: as its author has typed it, or as it will be written. */
export function openBlockOf(block: Block, options: KivoOptions): OpenBlock {
  const list = block.parent
  if (!isListBlock(list)) return { mark: QUOTE, indent: typedMarks.get(block)?.indent ?? 0, gap: 1 }
  const typed = typedMarks.get(block) ?? typedMarks.get(list)
  const mark = typedMarks.get(block)?.mark ?? markerOf(list)
  const blanks = /^ */.exec(block.firstContentInDescendant()?.text ?? '')?.[0].length ?? 0
  return {
    mark,
    indent: typed?.indent ?? Math.max(0, writtenIndent(list, mark, options)),
    gap: 1 + (blanks < CODE_INDENT ? blanks : 0),
  }
}

/** The blanks that will stand before the items of a list: those by which the file sets levels in, or the engine's. */
function writtenIndent(list: ListBlock, mark: string, { listIndentation }: KivoOptions): number {
  const around = isListItem(list.parent) ? list.parent.parent : null
  if (!isListBlock(around)) return 0
  const [place] = list.path
  const { rawState } = list.kivo.editor.jsonState
  const step = levelStepNear(firstOrigin(typeof place === 'number' ? rawState[place] : undefined))
  if (step !== undefined) return indentationWidth(step) - markerOf(around).length - 1
  return typeof listIndentation === 'number' ? listIndentation - 1 : TAB_STOP - mark.length - 1
}

/** The shortest marker of a list's items: how long the others are depends on how many there are. */
function markerOf({ meta }: ListBlock): string {
  if (!('delimiter' in meta)) return meta.marker
  const { style = 'decimal', delimiter } = meta
  return formatListMarker({ value: 1, style, delimiter }, 'first')
}

/** Whether a typed marker is one for the next item beside another. */
export function areMarkedAlike(
  item: TreeNode | null | undefined,
  marker: string,
  { fancyLists }: SyntaxOptions,
): boolean {
  const list = item?.parent ?? null
  if (!item || !isListBlock(list)) return false
  const own = readItemMarker(markerOf(list), fancyLists)
  const next = own && readItemMarker(marker, fancyLists, own)
  return own !== null && next !== null && continuesList(own, next)
}

import type { AlertType, GithubAlertMeta } from '../../config/blockKinds'
import {
  getWrittenDefinition,
  normalizeReferenceLabel,
  ReferenceDefinitionIndex,
} from '../../inline/references'
import type { InlineLabels } from '../../inline/token'
import type { SelectionState, TextPoint } from '../../selection/types'
import { isBlankParagraph, isSeen } from '../../state/blockBoundaries'
import {
  type BlockQuoteState,
  type BlockState,
  childrenOf,
  emptyStates,
  type GithubAlertState,
} from '../../state/blockState'
import { githubAlertMarker, githubAlertType, matchGithubAlertMarker } from '../../utils/githubAlert'
import { trimBlankStart } from '../../utils/markdown/blanks'
import { trackHtmlParents } from '../../utils/markdown/githubAlerts'
import type { Block } from '../base/block'
import { blocksOf, fillWith } from '../base/blockMoves'
import { createBlock } from '../base/blockTypes'
import { isQuote } from '../base/nodeKinds'
import { selectBetween } from '../base/selectBetween'
import type { TreeNode } from '../base/treeNode'
import { BlockQuote } from '../commonMark/blockQuote'
import { GithubAlert } from './githubAlert'

type Records = readonly BlockState[]

/** The alert that a label of the menus names, such as "github-alert NOTE". */
export const alertTypeFromLabel = (label: string): AlertType | null =>
  githubAlertType(/^github-alert (\w+)$/.exec(label)?.[1] ?? '')

export const githubAlertBlockType = (block: TreeNode | null): AlertType | null =>
  block instanceof GithubAlert ? block.meta.type : null

/** Alerts are top-level blocks; paragraphs and plain quotes become alerts, and alerts either of these. */
export function canConvertGithubAlert(block: TreeNode, label: string): boolean {
  if (!block.kivo.options.githubAlerts || !block.isOutMostBlock) return false
  const isParagraph = block.blockName === 'paragraph'
  const isPlainQuote = block instanceof BlockQuote && !block.meta
  const isAlert = block instanceof GithubAlert
  if (!isParagraph && !isPlainQuote && !isAlert) return false
  if (label === 'paragraph') return !isParagraph
  return label === 'block-quote' ? !isPlainQuote : alertTypeFromLabel(label) !== null
}

/**
 * Turns a paragraph, a quote or an alert into another of these, as one undo step; the selection stays in its text. `text`
 * replaces that of a paragraph. False where this is not possible.
 */
export function convertGithubAlert(block: Block, label: string, text?: string): boolean {
  if (!canConvertGithubAlert(block, label)) return false
  const type = alertTypeFromLabel(label)
  if (!type || githubAlertBlockType(block) !== type)
    block.kivo.transact(() => convert(block, type, label, text))
  return true
}

function convert(block: Block, type: AlertType | null, label: string, text?: string): void {
  const { kivo, parent, next } = block
  const selection = kivo.editor.selection.getTextSelection()
  kivo.ui.hideAllFloatTools()
  const { content } = block
  if (text !== undefined) content?.edit({ start: 0, end: content.text.length, insert: text })
  if (block.blockName === 'block-quote') dropMarker(block)
  const body = isQuote(block) ? blocksOf(block) : [block]
  if (body.length === 0) body.push(createBlock(kivo, emptyStates.paragraph))

  if (label === 'paragraph') {
    for (const child of body) parent?.insertBefore(child.remove(), block)
  } else {
    const [first] = body
    const isSeparate =
      first?.blockName !== 'paragraph' ||
      (block instanceof GithubAlert && block.meta.blankLineAfterMarker === true)
    parent?.insertBefore(fillWith(createBlock(kivo, holderState(type, isSeparate)), body), next)
  }
  if (isQuote(block)) block.remove()

  const [start, end] = [selection?.anchor, selection?.focus]
  if (start?.block.outMostBlock && end?.block.outMostBlock) selectBetween(start, end)
  else body[0]?.firstContentInDescendant()?.setCursor(0, 0, true)
}

interface WrittenAlert {
  readonly meta: GithubAlertMeta
  /** Which of the quote's blocks begins with the marker, and what stands below that in the same text. */
  readonly position: number
  readonly text: string
}

/** The alert as which a quote at the top level is read: its first line is a marker, and something stands below that. */
export function alertWrittenIn(quote: BlockState | undefined): WrittenAlert | null {
  if (quote?.name !== 'block-quote' || quote.meta) return null
  const position = quote.children.findIndex((child) => !isBlankParagraph(child))
  const first = quote.children[position]
  const [marker = ''] = first?.name === 'paragraph' ? (/^.*/.exec(first.text) ?? []) : []
  const type = matchGithubAlertMarker(marker)
  if (!type || first?.name !== 'paragraph') return null
  const text = trimBlankStart(first.text.slice(marker.length + 1))
  if (!text && !quote.children.some((child, index) => index > position && isSeen(child))) return null
  const isWrittenOtherwise = marker !== `[!${type}]`
  const meta: GithubAlertMeta = {
    type,
    ...(isWrittenOtherwise && { marker }),
    ...(!text && { blankLineAfterMarker: true }),
  }
  return { meta, position, text }
}

/**
 * The document with each alert and quote at the top level as what it is read as. HTML above decides that too, and so do the
 * link definitions, which can stand anywhere.
 */
export function alertsAsRead(records: Records): Records {
  const labels = new ReferenceDefinitionIndex().collect(records, getWrittenDefinition)
  const parents: string[] = []
  return records.map((record) => {
    if (record.name === 'html-block') trackHtmlParents(record.text, parents)
    const written = alertWrittenIn(record)
    const type = record.name === 'github-alert' ? record.meta.type : written?.meta.type
    if (!type) return record
    if (parents.length > 0 || isMarkerLink(labels, type)) return alertAsQuote(record)
    return written && record.name === 'block-quote' ? alertOf(record, written) : record
  })
}

function alertOf({ children }: BlockQuoteState, { meta, position, text }: WrittenAlert): GithubAlertState {
  const below: BlockState[] = text ? [{ name: 'paragraph', text }] : []
  return { name: 'github-alert', meta, children: children.toSpliced(position, 1, ...below) }
}

/** What is selected once `alertsAsRead` has added or removed a marker above it; undefined where it stays as it is. */
export function selectionAsRead(
  selection: SelectionState | null,
  before: Records,
  after: Records,
): SelectionState | undefined {
  if (selection?.kind !== 'text') return undefined
  const follow = (point: TextPoint): TextPoint => {
    const [top = 0, , child = 0] = point.path.map(Number)
    const [old, now] = [before[top], after[top]]
    if (!old || !now || old === now) return point
    const [from, to] = [childrenOf(old), childrenOf(now)]
    const moved = Math.max(0, child + to.length - from.length)
    const offset = point.offset + lengthOf(to[moved]) - lengthOf(from[child])
    return { path: point.path.with(2, moved), offset: Math.max(0, offset) }
  }
  const [anchor, focus] = [follow(selection.anchor), follow(selection.focus)]
  return anchor === selection.anchor && focus === selection.focus
    ? undefined
    : { ...selection, anchor, focus }
}

const lengthOf = (state: BlockState | undefined): number => (state && 'text' in state ? state.text.length : 0)

/** Where an alert cannot stand, it is a quote that begins with the marker. */
export function alertAsQuote(state: BlockState): BlockState {
  if (state.name !== 'github-alert') return state
  const marker = githubAlertMarker(state.meta)
  const [first, ...others] = state.children
  const children: BlockState[] =
    first?.name === 'paragraph' && !state.meta.blankLineAfterMarker
      ? [{ ...first, text: `${marker}\n${trimBlankStart(first.text)}` }, ...others]
      : [{ name: 'paragraph', text: marker }, ...state.children]
  return { name: 'block-quote', children }
}

const isMarkerLink = (labels: InlineLabels, type: AlertType): boolean =>
  labels.has(normalizeReferenceLabel(`!${type}`))

/** Removes the first line of a quote that was written as an alert, unless a definition makes a link of it. */
function dropMarker(quote: Block): void {
  const [first] = blocksOf(quote)
  const type = first?.blockName === 'paragraph' ? matchGithubAlertMarker(first.content?.text ?? '') : null
  if (type && !isMarkerLink(quote.kivo.editor.inlineEngine.labels, type)) first?.remove()
}

function holderState(type: AlertType | null, isSeparate: boolean): BlockState {
  if (!type) return { name: 'block-quote', children: [] }
  const meta: GithubAlertMeta = { type, ...(isSeparate && { blankLineAfterMarker: true }) }
  return { name: 'github-alert', meta, children: [] }
}

import type { AlertType, GithubAlertMeta } from '../../config/blockKinds'
import type { Engine } from '../../engine'
import { normalizeReferenceLabel } from '../../inline/references'
import { isBlankParagraph } from '../../state/blockBoundaries'
import { type BlockState, emptyStates } from '../../state/blockState'
import { githubAlertType, matchGithubAlertMarker } from '../../utils/githubAlert'
import { trimBlankStart } from '../../utils/markdown/blanks'
import { trackHtmlParents } from '../../utils/markdown/githubAlerts'
import { isReferenceDefinition } from '../../utils/markdown/referenceDefinition'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import { BlockQuote } from '../commonMark/blockQuote'
import { blocksOf, fillWith, isQuote } from '../content/blockMoves'
import type { Format } from '../content/format'
import { selectBetween } from '../content/selectBetween'
import { GithubAlert } from './githubAlert'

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
  if (text !== undefined && block.content) block.content.text = text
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
  if (!text && !quote.children.some((child, index) => index > position && isContent(child))) return null
  const isWrittenOtherwise = marker !== `[!${type}]`
  const meta: GithubAlertMeta = {
    type,
    ...(isWrittenOtherwise && { marker }),
    ...(!text && { blankLineAfterMarker: true }),
  }
  return { meta, position, text }
}

const isContent = (state: BlockState): boolean =>
  !isBlankParagraph(state) && !(state.name === 'paragraph' && isReferenceDefinition(state.text))

/** Makes of a quote the alert as which it is read, when its author has left the text that begins with the marker. */
export function openWrittenAlert({ kivo, block }: Format): boolean {
  const quote = block.parent
  if (!kivo.options.githubAlerts || !(quote instanceof BlockQuote) || !quote.isOutMostBlock) return false
  const written = alertWrittenIn(quote.getState())
  if (!written || quote.find(written.position) !== block) return false
  if (isMarkerLink(kivo, written.meta.type) || isInHtml(quote)) return false
  const selection = kivo.editor.selection.getTextSelection()
  if (written.text && block.content) block.content.text = written.text
  else block.remove()
  const alert = createBlock(kivo, { name: 'github-alert', meta: written.meta, children: [] })
  quote.replaceWith(fillWith(alert, blocksOf(quote)))
  block.content?.update()
  const [start, end] = [selection?.anchor, selection?.focus]
  if (start && end && [start, end].some((point) => point.block.outMostBlock === alert))
    selectBetween(start, end)
  return true
}

/** Whether HTML above a block is still open there: what stands in it is no alert. */
function isInHtml({ kivo, path }: Block): boolean {
  const parents: string[] = []
  for (const state of kivo.editor.transactions.candidateState.slice(0, Number(path[0])))
    if (state.name === 'html-block') trackHtmlParents(state.text, parents)
  return parents.length > 0
}

const isMarkerLink = ({ editor }: Engine, type: AlertType): boolean =>
  editor.inlineEngine.labels.has(normalizeReferenceLabel(`!${type}`))

/** Removes the first line of a quote that was written as an alert, unless a definition makes a link of it. */
function dropMarker(quote: Block): void {
  const [first] = blocksOf(quote)
  const type = first?.blockName === 'paragraph' ? matchGithubAlertMarker(first.content?.text ?? '') : null
  if (type && !isMarkerLink(quote.kivo, type)) first?.remove()
}

function holderState(type: AlertType | null, isSeparate: boolean): BlockState {
  if (!type) return { name: 'block-quote', children: [] }
  const meta: GithubAlertMeta = { type, ...(isSeparate && { blankLineAfterMarker: true }) }
  return { name: 'github-alert', meta, children: [] }
}

import type { AlertType, GithubAlertMeta } from '../../config/blockKinds'
import { normalizeReferenceLabel } from '../../inline/references'
import { type BlockState, emptyStates } from '../../state/blockState'
import { githubAlertType, matchGithubAlertMarker } from '../../utils/githubAlert'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import { BlockQuote } from '../commonMark/blockQuote'
import { blocksOf, fillWith, isQuote } from '../content/blockMoves'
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

/** Removes the first line of a quote that was written as an alert, unless a definition makes a link of it. */
function dropMarker(quote: Block): void {
  const [first] = blocksOf(quote)
  const type = first?.blockName === 'paragraph' ? matchGithubAlertMarker(first.content?.text ?? '') : null
  if (type && !quote.kivo.editor.inlineEngine.labels.has(normalizeReferenceLabel(`!${type}`))) first?.remove()
}

function holderState(type: AlertType | null, isSeparate: boolean): BlockState {
  if (!type) return { name: 'block-quote', children: [] }
  const meta: GithubAlertMeta = { type, ...(isSeparate && { blankLineAfterMarker: true }) }
  return { name: 'github-alert', meta, children: [] }
}

import type { Engine, ResolvedTextSelection } from '../engine'
import { findContentDOM, parentElementOf } from '../inline/pagePosition'
import { PREVIEW } from '../inline/renderer/preview'
import { getBlock } from '../page/getBlock'
import { resolveEndpoint } from './dom'
import { isBehindPreview } from './passSources'
import { relate } from './resolved'

/** What is marked in the page: a part of the document's text, or of the page where a preview shows another one. */
export type MarkedText = { readonly ends: ResolvedTextSelection } | { readonly range: Range }

/**
 * What the user sees marked, where the ends of the browser's selection do not say it: the mouse can mark words of rendered
 * HTML, and in reading mode three clicks mark a text up to the beginning of whatever follows. Otherwise null.
 */
export function markedText({ domNode, isReadOnly, editor }: Engine): MarkedText | null {
  const page = document.getSelection()
  const { image, tableContext, isPartial } = editor.selection
  if (!page || page.isCollapsed || image || tableContext || isPartial) return null
  const range = page.getRangeAt(0)
  const isOutside = !findContentDOM(range.startContainer) || !findContentDOM(range.endContainer)
  if (!domNode.contains(range.commonAncestorContainer) || !(isReadOnly || isOutside)) return null
  const [first, last] = [edgeText(range, 'nextNode'), edgeText(range, 'previousNode')]
  if (!first || !last) return null
  const start = resolveEndpoint(first, first === range.startContainer ? range.startOffset : 0)
  const end = resolveEndpoint(last, last === range.endContainer ? range.endOffset : last.length)
  return start && end ? { ends: relate(start, end) } : { range }
}

/** The first or the last text of which something is marked. */
function edgeText(range: Range, step: 'nextNode' | 'previousNode'): Text | null {
  const { startContainer, endContainer, endOffset, commonAncestorContainer } = range
  const texts = document.createTreeWalker(commonAncestorContainer, NodeFilter.SHOW_TEXT)
  texts.currentNode =
    step === 'nextNode' ? startContainer : (endContainer.childNodes[endOffset] ?? lastWithin(endContainer))
  let text: Node | null = texts.currentNode
  while (text && !(text instanceof Text && isMarked(text, range))) text = texts[step]()
  return text
}

function lastWithin(node: Node): Node {
  let last = node
  while (last.lastChild) last = last.lastChild
  return last
}

function isMarked(text: Text, range: Range): boolean {
  const start = text === range.startContainer ? range.startOffset : 0
  const end = text === range.endContainer ? range.endOffset : text.length
  const element = parentElementOf(text)
  if (start >= end || !element || !range.intersectsNode(text)) return false
  const block = getBlock(findContentDOM(text))
  if (block?.isContent()) return !isBehindPreview(block) || element.closest(`.${PREVIEW}`) !== null
  return (
    text.data.trim() !== '' && element.checkVisibility() && getComputedStyle(element).userSelect !== 'none'
  )
}

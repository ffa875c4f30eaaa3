import type { KivoOptions } from '../config/options'
import type { BlockNode, Engine, Path } from '../engine'
import { parseInline } from '../inline/parseInline'
import { tokensToHeadingName } from '../inline/projections'
import type { InlineLabels } from '../inline/token'
import { type BlockState, childrenOf, isHeadingState } from '../state/blockState'
import { decodedAnchor, HeadingAnchors } from '../utils/headingAnchors'
import type { TreeNode } from './base/treeNode'
import { HtmlPreview } from './commonMark/htmlBlock/htmlPreview'

interface Heading {
  readonly text: string
  readonly id?: string
  /** The heading's own, or that of the HTML around it. */
  readonly record: BlockState
  readonly path: Path
}

/** What HTML can stand in, and how it names an element there. */
const WITH_HTML: readonly BlockState['name'][] = [
  'paragraph',
  'html-block',
  'atx-heading',
  'setext-heading',
  'table.cell',
]
const ELEMENT_NAME = /\s(?:id|name)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/gi

/** All headings of a document with their anchors. It reads the whole document, so ask only when somebody needs one. */
export function readAnchors(records: readonly BlockState[], options: KivoOptions, labels: InlineLabels) {
  const headings: Heading[] = []
  for (const { record, path } of placesIn(records)) {
    if (isHeadingState(record)) {
      const tokens = parseInline(record.text, { profile: record.name, labels, options })
      headings.push({ text: tokensToHeadingName(tokens), record, path })
    } else if (record.name === 'html-block' && /<h[1-6]/i.test(record.text)) {
      const html = new DOMParser().parseFromString(record.text, 'text/html')
      for (const { textContent, id } of html.querySelectorAll('h1, h2, h3, h4, h5, h6'))
        headings.push({ text: textContent, id, record, path })
    }
  }
  return { headings, anchors: new HeadingAnchors(headings) }
}

function anchorsOf({ editor, options }: Engine) {
  // What a link names may stand in a part that is still to be read.
  editor.finishOpening()
  const labels = editor.inlineEngine.collectReferenceDefinitions()
  return readAnchors(editor.transactions.candidateState, options, labels)
}

/** The anchor that leads to a heading, and to no other. */
export function anchorOfHeading(kivo: Engine, heading: BlockNode): string {
  const { headings, anchors } = anchorsOf(kivo)
  const path = heading.path.join()
  return anchors.ids[headings.findIndex((other) => other.path.join() === path)] ?? ''
}

/** Where a link within the document leads: to a heading, or to what has a name in the author's HTML. */
export function findAnchor(kivo: Engine, anchor: string): Element | null {
  const { scrollPage, transactions } = kivo.editor
  const name = decodedAnchor(anchor)
  if (!scrollPage || !name) return null
  const { headings, anchors } = anchorsOf(kivo)
  const heading = headings[anchors.find(anchor)]
  if (heading) return elementIn(scrollPage.queryBlock(heading.path), heading.id)
  for (const { record, path } of placesIn(transactions.candidateState)) {
    const block = namesElement(record, name) ? scrollPage.queryBlock(path) : null
    if (block) return elementIn(block, name)
  }
  return null
}

/** The element with this name in a block, or the block itself. */
function elementIn(block: TreeNode | null, name: string | undefined): Element | null {
  if (!block || !name) return block?.domNode ?? null
  const selector = `[id="${CSS.escape(name)}"]`
  block.ensureRendered()
  if (block.isParent())
    for (const node of block.attachments) if (node instanceof HtmlPreview) node.showElement(selector)
  return block.domNode.querySelector(selector) ?? block.domNode
}

const namesElement = (record: BlockState, name: string): boolean =>
  WITH_HTML.includes(record.name) &&
  'text' in record &&
  record.text.includes(name) &&
  Array.from(record.text.matchAll(ELEMENT_NAME)).some((match) => match.slice(1).includes(name))

/** The records at every depth, in order. */
function* placesIn(records: readonly BlockState[]): Generator<{ record: BlockState; path: Path }> {
  const placed = (list: readonly BlockState[], path: Path) =>
    list.map((record, index) => ({ record, path: [...path, index] })).reverse()
  const pending = placed(records, [])
  for (let place = pending.pop(); place; place = pending.pop()) {
    yield place
    for (const child of placed(childrenOf(place.record), [...place.path, 'children'])) pending.push(child)
  }
}

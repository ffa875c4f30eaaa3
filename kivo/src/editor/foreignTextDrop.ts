import type { Content } from '../block/base/content'
import type { Clipboard } from '../clipboard/clipboard'
import { readPaste } from '../clipboard/pastedMarkdown'
import type { Engine } from '../engine'
import { caretAt } from '../inline/pagePosition'
import { nearestBlock } from '../page/blockInView'
import { resolveEndpoint } from '../selection/dom'

/** Text that is dragged here from another program is pasted where it is dropped. */
export function attachForeignTextDrop(kivo: Engine, clipboard: Clipboard): void {
  kivo.eventCenter.attachDOMEvent(kivo.domNode, 'drop', (event: DragEvent) => {
    const { dataTransfer, clientX, clientY } = event
    const data = event.defaultPrevented || !dataTransfer ? null : readPaste(dataTransfer)
    if (!data || !(data.text || data.html)) return
    event.preventDefault()
    const caret = caretAt(document, clientX, clientY)
    const place = caret && resolveEndpoint(caret.node, caret.offset)
    // In white space there is none.
    const block = place?.block ?? textAbove(kivo, clientY)
    if (!block || !kivo.canMutate || !kivo.isBlockInDocument(block)) return
    const offset = place?.offset ?? block.text.length
    block.setCursor(offset, offset, true)
    void clipboard.paste(data)
  })
}

/** The last text that ends above a height in the window; beside a table, that is one of its cells. */
function textAbove(kivo: Engine, y: number): Content | null {
  const nearest = nearestBlock(kivo, y)
  const texts = [...(nearest?.descendants() ?? [])].filter((node) => node.isContent())
  const above = texts.findLast(({ domNode }) => domNode.getBoundingClientRect().top <= y)
  const before = nearest?.prev
  return above ?? (before?.isParent() ? before.lastContentInDescendant() : null) ?? texts[0] ?? null
}

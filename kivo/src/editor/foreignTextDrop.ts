import { pasteText } from '../clipboard/paste'
import { readPaste } from '../clipboard/pastedMarkdown'
import type { Engine } from '../engine'
import { caretAt } from '../inline/pagePosition'
import { nearestBlock } from '../page/blockInView'
import { resolveEndpoint } from '../selection/dom'

/** Text that is dragged here from another program is pasted where it is dropped. */
export function attachForeignTextDrop(kivo: Engine): void {
  kivo.eventCenter.attachDOMEvent(kivo.domNode, 'drop', (event: DragEvent) => {
    const { dataTransfer, clientX, clientY } = event
    const data = event.defaultPrevented || !dataTransfer ? null : readPaste(dataTransfer)
    if (!data || !(data.text || data.html)) return
    event.preventDefault()
    const caret = caretAt(document, clientX, clientY)
    const place = caret && resolveEndpoint(caret.node, caret.offset)
    // In the white space below the text there is none.
    const block = place?.block ?? nearestBlock(kivo, clientY)?.lastContentInDescendant()
    if (!block || !kivo.canMutate || !kivo.isBlockInDocument(block)) return
    const offset = place?.offset ?? block.text.length
    block.setCursor(offset, offset, true)
    pasteText(kivo, data)
  })
}

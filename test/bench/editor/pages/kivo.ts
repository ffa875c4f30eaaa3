/*
 * Shows a document in the engine and offers it to the benchmark as `window.editorPage`.
 */
import '../../../../kivo/src/assets/style.css'
import { Kivo } from '../../../../kivo/src/kivo'
import { getBlock } from '../../../../kivo/src/page/getBlock'
import { MIDDLE } from '../page'

/**
 * Set by `open` and exported so that the tools can be started on the same instance.
 */
export let kivo: Kivo

window.editorPage = {
  open(markdown) {
    kivo = new Kivo(document.body.appendChild(document.createElement('div')), { markdown })
    kivo.init()
  },
  whole: () => kivo.editor.finishOpening(),
  goToMiddle() {
    const texts = [...kivo.domNode.querySelectorAll('.pk-content')]
    const element = texts.find(({ textContent }) => textContent === MIDDLE)
    const block = element && getBlock(element)
    element?.scrollIntoView({ block: 'center' })
    // The caret is set through the block and not the DOM; without a matching paragraph nothing
    // happens.
    if (block?.isContent()) block.setCursor(MIDDLE.length, MIDDLE.length, true)
  },
  holds: (text) => kivo.getMarkdown().includes(text),
}

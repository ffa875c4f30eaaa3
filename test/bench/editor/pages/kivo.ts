import '../../../../kivo/src/assets/style.css'
import { Kivo } from '../../../../kivo/src/kivo'
import { MIDDLE } from '../page'

export let kivo: Kivo

window.editorPage = {
  open(markdown) {
    kivo = new Kivo(document.body.appendChild(document.createElement('div')), { markdown })
    kivo.init()
  },
  whole: () => kivo.editor.finishOpening(),
  goToMiddle() {
    const paragraph = kivo.editor.scrollPage?.children.find((block) => block.content?.text === MIDDLE)
    paragraph?.domNode.scrollIntoView({ block: 'center' })
    paragraph?.content?.setCursor(MIDDLE.length, MIDDLE.length, true)
  },
  holds: (text) => kivo.getMarkdown().includes(text),
}

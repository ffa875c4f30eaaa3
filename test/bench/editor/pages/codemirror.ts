/*
 * Shows a document in CodeMirror and offers it to the benchmark as `window.editorPage`; `open` has
 * to come first, since it makes the view the other methods use.
 */
import { markdown as language } from '@codemirror/lang-markdown'
import { EditorView } from '@codemirror/view'
import { minimalSetup } from 'codemirror'
import { MIDDLE } from '../page'

const extensions = [
  minimalSetup,
  language(),
  EditorView.lineWrapping,
  EditorView.theme({ '&': { height: '100vh' } }),
]
let view: EditorView

window.editorPage = {
  open(doc) {
    view = new EditorView({ doc, extensions, parent: document.body })
  },
  whole() {},
  goToMiddle() {
    // The caret goes behind the paragraph's 25 characters: found at 100, it stands at 125.
    const anchor = view.state.doc.toString().indexOf(MIDDLE) + MIDDLE.length
    view.focus()
    view.dispatch({ selection: { anchor }, effects: EditorView.scrollIntoView(anchor, { y: 'center' }) })
  },
  holds: (text) => view.state.doc.toString().includes(text),
}

/// <reference types="vite/client" />
import { exampleSetup } from 'prosemirror-example-setup'
import { defaultMarkdownParser, schema } from 'prosemirror-markdown'
import { EditorState, Selection, TextSelection } from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import 'prosemirror-view/style/prosemirror.css'
import { MIDDLE } from '../page'

let view: EditorView

window.editorPage = {
  open(markdown) {
    const place = document.body.appendChild(document.createElement('div'))
    // Gives the editor a scrolling box of the window's height.
    place.style.cssText = 'height: 100vh; overflow: auto'
    const plugins = exampleSetup({ schema, menuBar: false })
    view = new EditorView(place, {
      state: EditorState.create({ doc: defaultMarkdownParser.parse(markdown), plugins }),
    })
  },
  // `open` has parsed the whole document already, so nothing is left to wait for.
  whole() {},
  goToMiddle() {
    const { doc, tr } = view.state
    // Stays at the start if no paragraph matches.
    let selection = Selection.atStart(doc)
    doc.forEach((node, offset) => {
      // The 1 steps over the opening of the paragraph, which counts as a position: at offset 100
      // the caret goes to 100 + 1 + 25 = 126. Only blocks at the top level are looked at.
      if (node.textContent === MIDDLE) selection = TextSelection.create(doc, offset + 1 + MIDDLE.length)
    })
    view.focus()
    view.dispatch(tr.setSelection(selection).scrollIntoView())
  },
  // Its serializer takes minutes for some of these documents.
  holds: (text) => view.state.doc.textContent.includes(text),
}

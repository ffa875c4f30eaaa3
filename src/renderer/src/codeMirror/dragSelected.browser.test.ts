/*
 * Plays a press, a movement and a release with synthetic mouse events in a real editor and
 * compares the text then selected.
 */
import { EditorView } from '@codemirror/view'
import { expect, onTestFinished, test } from 'vitest'
import { dragSelected } from './dragSelected'

test.each([
  ['on selected text is a drag, however far it moves at first', 'two', 'two'],
  ['elsewhere begins a new selection', 'four', 'ree '],
])('a press %s', async (_, pressed, selected) => {
  const view = new EditorView({
    parent: document.body,
    doc: 'one two three four',
    extensions: [dragSelected],
  })
  onTestFinished(() => view.destroy())
  // `dragSelected` looks at the selection of the page, which the editor sets when it has the
  // focus.
  view.focus()
  view.dispatch({ selection: { anchor: 4, head: 7 } })
  const at = (offset: number) => {
    const { left = 0, top = 0 } = view.coordsAtPos(offset) ?? {}
    return { clientX: left + 1, clientY: top + 5, bubbles: true, cancelable: true, detail: 1, buttons: 1 }
  }
  // With `four` the press is at 14 and the movement ends at 10, which selects `ree `.
  const start = view.state.doc.toString().indexOf(pressed)
  view.contentDOM.dispatchEvent(new MouseEvent('mousedown', at(start)))
  document.dispatchEvent(new MouseEvent('mousemove', at(10)))
  const { from, to } = view.state.selection.main
  document.dispatchEvent(new MouseEvent('mouseup', at(10)))
  expect(view.state.sliceDoc(from, to)).toBe(selected)
})

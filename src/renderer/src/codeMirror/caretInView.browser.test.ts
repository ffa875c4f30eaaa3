/*
 * Shrinks a real editor twice, once with the caret in view and once scrolled away from it, to see
 * whether the scroll position follows.
 */
import { EditorView } from '@codemirror/view'
import { expect, onTestFinished, test } from 'vitest'
import { caretInView } from './caretInView'

/**
 * Resize observers, measurements and `scrollend` come in later frames, so the test waits for them
 * between its steps.
 */
const frames = async () => {
  for (let frame = 0; frame < 20; frame += 1) await new Promise(requestAnimationFrame)
}

test('a caret in view stays there when the view gets lower, and one out of view does not come back', async () => {
  const parent = document.body.appendChild(document.createElement('div'))
  const view = new EditorView({
    parent,
    doc: 'a line\n'.repeat(200),
    extensions: [caretInView, EditorView.theme({ '&': { height: '100%' } })],
  })
  onTestFinished(() => view.destroy())
  const resize = async (height: number) => {
    parent.style.height = `${height}px`
    await frames()
  }
  await resize(400)
  view.dispatch({ selection: { anchor: view.state.doc.line(20).from } })
  await frames()
  await resize(200)
  const { bottom } = parent.getBoundingClientRect()
  expect(view.coordsAtPos(view.state.selection.main.head)?.bottom).toBeLessThan(bottom)
  // `caretInView` has to notice that the caret has left before the next resize.
  view.scrollDOM.scrollTop = 2000
  await frames()
  await resize(150)
  expect(view.scrollDOM.scrollTop).toBe(2000)
})

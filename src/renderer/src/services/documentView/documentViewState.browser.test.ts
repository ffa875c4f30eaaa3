/*
 * Checks what a stored view brings back: the selection for the same text, the place of the
 * surrounding words for a changed one, and nothing when the restore comes too late. A small object
 * plays the source view and keeps its selection in a variable. Registration is shared module
 * state, so it is undone after each test.
 */
import { placeInLines } from 'kivo'
import { afterEach, expect, test } from 'vitest'
import type { DocumentViewState } from '#common/applicationState/records'
import { documentText } from '../../documentText/textPieces'
import { createDocumentState } from '../../store/editor'
import { captureDocumentView, registerSourceViewState, restoreDocumentView } from './documentViewState'

const TEXT = 'one\ntwo\n'
const at = (line: number, ch: number) => ({ anchor: { line, ch }, focus: { line, ch } })

let stop = () => {}
afterEach(() => stop())

function showSource(markdown: string) {
  let selection = at(0, 0)
  stop = registerSourceViewState({
    documentId: () => 'a',
    markdown: () => markdown,
    getSelection: () => selection,
    setSelection: (wanted) => {
      // Copied, so that later changes to the object passed in cannot alter what the test reads.
      selection = { anchor: { ...wanted.anchor }, focus: { ...wanted.focus } }
    },
    getSurroundings: () => placeInLines({ before: markdown.slice(0, 7), after: markdown.slice(7) }),
    showCaret() {},
    getScrollTop: () => 0,
    setScrollTop() {},
  })
  // A function, because each restore replaces the selection object.
  return () => selection
}

const tabWith = (
  markdown: string,
  viewState = null as Awaited<ReturnType<typeof captureDocumentView>> | null,
) => createDocumentState({ markdown, viewState, tocCollapsedKeys: ['k'] }, 'a')

test('a view is stored with the text that it belongs to', async () => {
  const selection = showSource(TEXT)
  // Without a stored state the caret goes to the start of the text.
  await restoreDocumentView('a', documentText([TEXT]), null, () => true)
  const view = { ...(await captureDocumentView(tabWith(TEXT))), sourceSelection: at(1, 3) }
  const restore = (markdown: string, state: DocumentViewState = view, isCurrent = true) =>
    restoreDocumentView('a', documentText([markdown]), state, () => isCurrent)
  expect(await restore(TEXT)).toEqual(['k'])
  expect(selection()).toEqual(at(1, 3))
  // The outline of another text is another one, and the caret stands behind its own word there.
  expect(await restore('zero\none\ntwo\n')).toEqual([])
  expect(selection()).toEqual(at(2, 3))
  // From the rendered view, only the words around the caret are known.
  await restore(TEXT, { ...view, sourceSelection: null })
  expect(selection()).toEqual(at(1, 3))
  // One that comes too late stays away.
  expect(await restore(TEXT, { ...view, sourceSelection: at(0, 1) }, false)).toEqual([])
  expect(selection()).toEqual(at(1, 3))
})

test('what only the hidden view knows is kept for the same text', async () => {
  showSource(TEXT)
  // No rendered view is registered here, so a fresh capture would give 0. The 40 can only survive
  // by being taken over from the stored state, whose hash matches.
  const stored = { ...(await captureDocumentView(tabWith(TEXT))), renderedScrollTopPx: 40 }
  expect((await captureDocumentView(tabWith(TEXT, stored))).renderedScrollTopPx).toBe(40)
  stop()
  showSource('other\n')
  // Another text has another hash, so nothing is carried over.
  expect((await captureDocumentView(tabWith('other\n', stored))).renderedScrollTopPx).toBe(0)
})

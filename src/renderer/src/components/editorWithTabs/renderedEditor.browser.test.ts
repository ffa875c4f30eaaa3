/*
 * Drives one `RenderedEditor` in a browser with real key presses, while a fake main process plays
 * the disk. A test opens documents by id, types, switches tabs or changes files, and then compares
 * the store's Markdown, the caret or the scroll place. `editor` and `store` are shared and made
 * anew before each test, which starts with document `a` shown. The text has to be asked for
 * through `text()`, since typing alone does not bring it to the store.
 */
import 'kivo/style.css'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { DocumentViewState } from '#common/applicationState/records'
import { emitter } from '../../bus'
import { documentText } from '../../documentText/textPieces'
import { caretPlace, holdCaret, holdPlace } from '../../services/documentView/caret'
import { captureDocumentView, restoreDocumentView } from '../../services/documentView/documentViewState'
import { createDocumentState, useEditorStore } from '../../store/editor'
import { applyReadOnly } from '../../store/editor/documentMode'
import { beginPage, fileOnDisk, main } from '../../testing/fakeMain'
import { findInDocument } from './findInDocument'
import { RenderedEditor } from './renderedEditor'

let editor: RenderedEditor
let store: ReturnType<typeof useEditorStore>

/**
 * The id is also the file name and, after a slash, the path, by which later changes of the file
 * find their tab.
 */
const open = (id: string, markdown: string) => {
  const tab = createDocumentState({ markdown, filename: id, pathname: `/${id}`, trimTrailingNewline: 1 }, id)
  store.UPDATE_CURRENT_FILE(tab)
}
/**
 * Returns to the tab's existing state, where `open` would make a new one. An unknown id changes
 * nothing.
 */
const show = (id: string) => {
  const tab = store.findTab(id)
  if (tab) store.UPDATE_CURRENT_FILE(tab)
}
/**
 * Without the flush, `markdown` would still be the text from before the last keys.
 */
const text = () => {
  store.flushActiveEditor()
  return store.currentFile?.markdown
}

beforeEach(() => {
  beginPage()
  store = useEditorStore()
  // Has to come before the editor, whose constructor takes its first text from the current file.
  open('a', '*one*  \ntwo\n')
  editor = new RenderedEditor(document.body.appendChild(document.createElement('div')), {})
})
afterEach(() => editor.destroy())

test('a key marks the tab at once; the text follows when it is asked for', async () => {
  await userEvent.keyboard('x')
  await vi.waitFor(() => expect(store.currentFile?.isSaved).toBe(false), 60_000)
  // Read from the store directly, because `text()` would flush and so hide what is tested.
  expect(store.currentFile?.markdown).toBe('*one*  \ntwo\n')
  expect(text()).toMatch(/^x/)
})

test('undoing everything gives back the text as it was written', async () => {
  const given = '* a list\n* written\n\n\n\nin its own way\n'
  open('b', given)
  await userEvent.keyboard('x')
  expect(text()).not.toBe(given)
  // Leaving and coming back means that the undo below works on a history that was put away and set
  // again.
  show('a')
  show('b')
  editor.engine.undo()
  expect(text()).toBe(given)
})

test('a new document gets its caret when the last one was left for the side bar', async () => {
  open('b', 'two\n')
  await userEvent.keyboard('{End} ')
  const tree = document.body.appendChild(document.createElement('div'))
  tree.tabIndex = 0
  tree.focus()
  open('c', '')
  // On a switch the engine takes the focus only if it had it or if the body is the active element;
  // here the tree has it.
  expect(document.activeElement).toBe(tree)
  editor.focus()
  await userEvent.keyboard('x')
  expect(text()).toBe('x\n')
  tree.remove()
})

test('a document that was opened for reading takes what is typed once it may be edited', async () => {
  store.UPDATE_CURRENT_FILE(createDocumentState({ markdown: 'two\n', pathname: '/b', readOnly: true }, 'b'))
  await userEvent.keyboard('x')
  // With nothing focused, the body is the active element, and that is when the end of reading
  // brings the focus to the engine by itself.
  editor.engine.blur()
  Object.assign(store.currentFile ?? {}, { readOnly: false })
  applyReadOnly(false)
  await userEvent.keyboard('y')
  expect(text()).toBe('ytwo\n')
})

test('a closing mark that nobody typed is in no text, and gone when the document comes back', async () => {
  const shown = () => editor.engine.editor.activeContentBlock?.text
  open('b', 'b\n')
  await userEvent.keyboard('{End} (c')
  // The engine shows the bracket that it added, but the text holds only what was typed.
  expect([shown(), text()]).toEqual(['b (c)', 'b (c\n'])
  show('a')
  expect(store.findTab('b')?.markdown).toBe('b (c\n')
  show('b')
  // The typed bracket takes the place of the added one, so the result has one and not two: the
  // unfinished pair came back with its tab.
  await userEvent.keyboard('d)')
  expect([shown(), text()]).toEqual(['b (cd)', 'b (cd)\n'])
  while (editor.engine.editor.history.canUndo()) editor.engine.undo()
  expect(text()).toBe('b\n')
})

// The columns are what the composition ends with, the text that is left, and whether there is a
// conflict. Ending with `ê` leaves an edit of one's own, which stands against the file; ending
// with nothing leaves no edit, so `theirs` can be taken.
test.each([
  ['stays, and the new text is asked about', 'ê', 'bê\n', true],
  ['is given up, and the new text is taken', '', 'theirs\n', false],
])('what is being composed while another program writes the file %s', async (_, composed, left, isAsked) => {
  store.LISTEN_FOR_FILE_CHANGE()
  open('b', 'b\n')
  await userEvent.keyboard('{End}')
  // Leaves `e` uncommitted, so that the change of the file arrives in the middle of the
  // composition.
  await cdp().send('Input.imeSetComposition', { text: 'e', selectionStart: 1, selectionEnd: 1 })
  const change = { pathname: '/b', data: fileOnDisk('/b', 'theirs\n'), mtimeMs: 2 }
  main.push('lv::update-file', { type: 'change', change })
  expect(editor.container.textContent).toContain('be')
  if (composed) await cdp().send('Input.insertText', { text: composed })
  else await cdp().send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 })
  await vi.waitFor(() => expect([text(), store.currentFile?.diskConflict]).toEqual([left, isAsked]))
})

test('a text that another program has taken away for a while comes back with its caret', async () => {
  store.LISTEN_FOR_FILE_CHANGE()
  open('b', 'one\n\ntwo\n\nthree\n')
  await userEvent.keyboard('{Control>}{End}{/Control}')
  // The first round takes away the paragraph with the caret, the second brings it back. The times
  // are 2 and 3, so that each change is newer than the last.
  for (const [step, markdown] of ['one\n\ntwo\n', 'one\n\ntwo\n\nthree\n'].entries()) {
    const change = { pathname: '/b', data: fileOnDisk('/b', markdown), mtimeMs: step + 2 }
    main.push('lv::update-file', { type: 'change', change })
    await vi.waitFor(() => expect(text()).toBe(markdown))
  }
  // Lands behind `three` because `#reload` knows the returning text as the one it replaced, and
  // nobody has moved the caret since.
  await userEvent.keyboard('!')
  expect(text()).toBe('one\n\ntwo\n\nthree!\n')
})

test('a long document comes back with its own blocks, which follow further edits', async () => {
  const book = `${Array.from({ length: 1200 }, (_, index) => `text ${index}`).join('\n\n')}\n`
  const lastBlock = () => editor.engine.editor.scrollPage?.lastChild
  open('b', book)
  await userEvent.keyboard('x')
  const last = lastBlock()
  show('a')
  await userEvent.keyboard('y')
  show('b')
  // `toBe` asks for the same object: the blocks were kept while the other tab was shown, and not
  // read again from the text.
  expect(lastBlock()).toBe(last)
  await userEvent.keyboard('z{Control>}{End}{/Control}!')
  expect(text()).toBe(`xz${book.trimEnd()}!\n`)
  // One step each for `x`, `z` and `!`. The `y` belongs to the history of the other document.
  for (let step = 0; step < 3; step += 1) editor.engine.undo()
  expect(text()).toBe(book)

  const drawn = editor.engine.editor.scrollPage?.find(600)
  show('a')
  // `redraw` empties the shelf where the blocks of `b` wait, so they have to be made anew.
  editor.redraw(() => editor.engine.setOptions({ footnote: true }, true))
  show('b')
  expect(editor.engine.editor.scrollPage?.find(600)).not.toBe(drawn)
})

test('the outline comes with its document, or once that is read, however busy the page is', async () => {
  // False means that the outline is not known yet, which an outline with 0 entries would not tell.
  const headings = () => store.isTocKnown && store.listToc.length
  open('short', '# one\n\n# two\n')
  expect(headings()).toBe(2)

  // Every frame is kept busy for 10 ms, so an outline that waited for a quiet page might not come.
  // The flag ends the loop with the test, also when it fails.
  let isBusy = true
  const work = () => {
    const end = performance.now() + 10
    while (performance.now() < end);
    if (isBusy) requestAnimationFrame(work)
  }
  onTestFinished(() => {
    isBusy = false
  })
  work()
  open('long', `# heading\n\n${'text '.repeat(100)}\n\n`.repeat(200))
  expect(headings()).toBe(false)
  await expect.poll(headings).toBe(200)
})

test('a change of the syntax spoils no text, shown or not, edited or not', async () => {
  const list = 'a) one\n   - sub\nb) two\n'
  // Counts the entries of outer ordered lists only: `a)` and `b)` make 2, and `sub` is left out.
  // While the letters are plain text, it is 0.
  const items = () => editor.engine.domNode.querySelectorAll('.pk-container > * > * > ol > li').length
  const setLists = (fancyLists: boolean) =>
    editor.redraw(() => editor.engine.setOptions({ fancyLists }, true))
  // Three cases meet the change of the syntax: a tab left as it was, a tab left with an edit, and
  // the one that is shown.
  open('unseen', `${list}\nend\n`)
  open('edited', `${list}\nend\n`)
  await userEvent.keyboard('{Control>}{End}{/Control}!')
  open('shown', list)
  expect(items()).toBe(0)
  setLists(true)
  expect([items(), store.currentFile?.isSaved]).toEqual([2, true])
  expect(store.findTab('edited')?.markdown).toBe(`${list}\nend!\n`)
  show('edited')
  expect([items(), text()]).toEqual([2, `${list}\nend!\n`])
  await userEvent.keyboard('?')
  expect(text()).toMatch(/^a\) one\n {3}- sub\nb\) two\n\nend!\?\n$/)
  // The two steps are `?`, typed under the new syntax, and `!`, typed under the old one. The list
  // has to remain a list through both.
  editor.engine.undo()
  editor.engine.undo()
  expect([items(), text()]).toEqual([2, `${list}\nend\n`])
  show('unseen')
  expect([items(), text(), store.currentFile?.isSaved]).toEqual([2, `${list}\nend\n`, true])
})

test('each document comes back with its history, its caret and its place', async () => {
  // The arrows take the caret away from the place of the edit, so the history alone could not tell
  // where it was.
  await userEvent.keyboard('x{ArrowRight}{ArrowRight}')
  const selection = editor.engine.getSelectionState()
  const typed = text()
  open('b', 'other\n')
  await userEvent.keyboard('y')
  show('a')
  expect(text()).toBe(typed)
  expect(editor.engine.getSelectionState()).toEqual(selection)
  editor.engine.undo()
  expect(text()).toContain('two')
  expect(text()).not.toMatch(/^x/)
  show('b')
  expect(text()).toBe('yother\n')
})

test('the caret of a long document comes back to the same place in the view, also below a late height', async () => {
  const { container } = editor
  // The browser's own scroll anchoring is off, as it could hold the place and hide a failure of
  // the editor.
  container.style.cssText = 'height: 300px; overflow: auto; overflow-anchor: none'
  open('long', Array.from({ length: 400 }, (_, index) => 'word '.repeat(1 + (index % 90))).join('\n\n'))
  const caret = { path: [300, 'text'], offset: 1 }
  editor.engine.setSelection({ kind: 'text', anchor: caret, focus: caret })
  await holdCaret(container, 120)
  open('b', 'other\n')
  show('long')
  for (let frame = 0; frame < 12; frame++) await new Promise(requestAnimationFrame)
  // With -1 digits the difference may be just under 5 pixels, so anything between 115 and 125
  // passes.
  expect(caretPlace(container)).toBeCloseTo(120, -1)
  // The block right above the caret grows after the return; the caret must still keep its place in
  // the view.
  editor.engine.editor.scrollPage?.queryBlock([299])?.domNode?.style.setProperty('height', '500px')
  await expect.poll(() => caretPlace(container)).toBeCloseTo(120, -1)
})

// Both put `found` far to the right: in the table it is the last of 31 columns, and the four
// spaces make the other line a code block.
test.each([
  ['a wide table', `| ${'a long name | '.repeat(30)}found |\n|${' --- |'.repeat(31)}`],
  ['a long line of code', `    ${'a long name '.repeat(60)}found`],
])('a match at the end of %s is brought into view', (_, markdown) => {
  const { container } = editor
  container.style.cssText = 'height: 300px; overflow: auto'
  open('wide', `${markdown}\n`)
  onTestFinished(findInDocument(editor))
  emitter.emit('searchValue', { value: 'found', opt: { selectHighlight: true } })
  // Without a highlight `right` is undefined, and the comparison fails instead of passing by
  // chance.
  const { right } = container.querySelector('.pk-highlight')?.getBoundingClientRect() ?? {}
  expect(right).toBeLessThanOrEqual(container.getBoundingClientRect().right)
})

test('a match in the first line comes out from under the find bar, until that is closed', () => {
  const { container } = editor
  container.style.cssText = 'height: 300px; overflow: auto'
  const bar = document.body.appendChild(document.createElement('div'))
  bar.className = 'search-bar'
  // Covers the top 80 pixels, so the first line counts as visible only when it begins further
  // down.
  bar.style.cssText = 'position: absolute; top: 0; height: 80px'
  onTestFinished(() => bar.remove())
  open('first', 'found\n')
  onTestFinished(findInDocument(editor))
  const top = () => container.querySelector('.pk-content')?.getBoundingClientRect().top ?? 0
  const before = top()
  emitter.emit('searchValue', { value: 'found', opt: { selectHighlight: true } })
  expect(top()).toBeGreaterThan(80)
  emitter.emit('search-visibility', false)
  expect(top()).toBe(before)
})

const WORDS = Array.from({ length: 400 }, (_, index) => 'word '.repeat(1 + (index % 90)).trim())

// The tab comes back from what the editor kept in memory. The restart has only the captured view
// and the Markdown, so it opens a new document under another id.
describe.each([
  ['another tab', () => show('long')],
  [
    'a restart',
    async (view: DocumentViewState, markdown: string) => {
      open('again', markdown)
      await restoreDocumentView('again', documentText([markdown]), view, () => true)
    },
  ],
])('after %s the text stands where it stood, far from the caret and below a late height', (_, comeBack) => {
  // The last column is the path to the block that holds the entries: paragraph 300 is at `[300]`,
  // entry 300 of the list at `[0, 300]`.
  test.each<[string, string, readonly number[]]>([
    ['paragraphs', WORDS.join('\n\n'), []],
    ['a list', WORDS.map((words) => `- ${words}`).join('\n'), [0]],
    ['a table', `| a |\n| --- |\n${WORDS.map((words) => `| ${words} |`).join('\n')}`, [0]],
  ])('in %s', async (_, words, around) => {
    const { container, engine } = editor
    container.style.cssText = 'height: 300px; overflow: auto; overflow-anchor: none'
    const markdown = `${words}\n`
    const element = (index: number) => engine.editor.scrollPage?.queryBlock([...around, index])?.domNode
    const place = () =>
      (element(300)?.getBoundingClientRect().top ?? 0) - container.getBoundingClientRect().top
    open('long', markdown)
    // Only the view moves to block 300; the caret is left where opening put it.
    await holdPlace(container, 5, place)
    const view = await captureDocumentView(createDocumentState({ markdown }, 'long'))
    open('b', 'other\n')
    await comeBack(view, markdown)
    for (let frame = 0; frame < 12; frame++) await new Promise(requestAnimationFrame)
    expect(place()).toBeCloseTo(5, -1)
    element(299)?.style.setProperty('height', '500px')
    await expect.poll(place).toBeCloseTo(5, -1)
  })

  const LINES = Array.from({ length: 4000 }, (_, index) => `${index} ${'word '.repeat(index % 30)}`)
  test.each([
    ['a paragraph', LINES.join(' ')],
    ['HTML', `<div>\n${LINES.map((line) => `<p>${line}</p>`).join('\n')}\n</div>`],
  ])('in %s that fills the view', async (_, long) => {
    const markdown = `The start\n\n${long}\n\nThe end\n`
    const { container } = editor
    container.style.cssText = 'width: 300px; height: 300px; overflow: auto; overflow-anchor: none'
    // One block fills the whole view, so its top would say little. What is compared is the
    // character under a fixed point of the container.
    const seen = () => {
      const { left, top } = container.getBoundingClientRect()
      const caret = document.caretPositionFromPoint(left + 150, top + 100)
      return [caret?.offsetNode.textContent, caret?.offset]
    }
    open('long', markdown)
    // Only where the view has been, the heights are known.
    for (const part of [0, 0.1, 0.2, 0.3, 0.5]) {
      container.scrollTop = container.scrollHeight * part
      for (let frame = 0; frame < 12; frame++) await new Promise(requestAnimationFrame)
    }
    const before = seen()
    const view = await captureDocumentView(createDocumentState({ markdown }, 'long'))
    open('b', 'other\n')
    await comeBack(view, markdown)
    await expect.poll(seen).toEqual(before)
  })
})

test('who scrolls to the end of a long paragraph gets there', async () => {
  const { container } = editor
  container.style.cssText = 'width: 300px; height: 300px; overflow: auto'
  open('long', `${'word '.repeat(50_000)}\n`)
  for (let frame = 0; frame < 30; frame++) {
    // Jumps once, to the end as it is known at this moment. If the height still changes in the
    // remaining frames, the view has to stay at the end by itself.
    if (frame === 5) container.scrollTop = container.scrollHeight
    await new Promise(requestAnimationFrame)
  }
  // At the very end, what lies below `scrollTop` is exactly one view high.
  expect(container.scrollHeight - container.scrollTop).toBeCloseTo(container.clientHeight, -1)
})

const BOOK = `# Title\n\n${Array.from({ length: 300 }, (_, index) => `Text ${index} has its own words.`).join('\n\n')}\n`

/** What another program does: it writes above, above and below, and in the very text. */
const VERSIONS = [
  `New words\n\n${BOOK}`,
  `New words\n\nand more\n\n${BOOK}\nThe end\n`,
  BOOK.replace('Text 150 has', 'Text 150 still has'),
]

const changeFile = (id: string, markdown: string) =>
  store.loadChange({ pathname: `/${id}`, data: fileOnDisk(`/${id}`, markdown) })

// The last column tells whether undo leads back to `BOOK`: a change to an open document is a step
// of its history, while a document opened after a restart has no such step.
test.each<[string, (id: string, markdown: string) => void | Promise<void>, boolean]>([
  ['while its document is shown', changeFile, true],
  [
    'while another tab is shown',
    (id, markdown) => {
      // The change reaches a document that is not shown, and is taken over only when its tab comes
      // back.
      open('other', 'other\n')
      changeFile(id, markdown)
      show(id)
    },
    true,
  ],
  [
    'before the next start',
    async (id, markdown) => {
      const view = await captureDocumentView(createDocumentState({ markdown: BOOK }, id))
      open(`${id} again`, markdown)
      await restoreDocumentView(`${id} again`, documentText([markdown]), view, () => true)
    },
    false,
  ],
])('when a file changes %s, caret and view stay with their text', async (_, change, isUndone) => {
  const { container, engine } = editor
  container.style.cssText = 'height: 300px; overflow: auto'
  for (const [index, version] of VERSIONS.entries()) {
    open(`book ${index}`, BOOK)
    // The title is block 0, so `Text 150` is block 151. The offset is 16, right behind `its`.
    const caret = { path: [151, 'text'], offset: 'Text 150 has its'.length }
    engine.setSelection({ kind: 'text', anchor: caret, focus: caret })
    await holdCaret(container, 120)
    await change(`book ${index}`, version)
    await expect.poll(() => caretPlace(container)).toBeCloseTo(120, -1)
    await userEvent.keyboard('!')
    expect(text()).toBe(version.replace(/Text 150 .*its/, '$&!'))
    // The first undo takes back the `!`, the second what the other program wrote, if that is a
    // step.
    engine.undo()
    engine.undo()
    expect(text()).toBe(isUndone ? BOOK : version)
  }
})

// The columns are the keys of the evening and the text after `next` is typed in the morning. In
// the last case the empty paragraph is not in the Markdown, so `two` is the third block in the
// evening but the second in the morning.
test.each([
  ['in the line that waits below the text', 'A day.{Enter}', 'A day.\n\nnext\n'],
  ['below a format', '**bold**{Enter}', '**bold**\n\nnext\n'],
  ['between two texts', 'one{Enter}two{ArrowUp}{End}{Enter}', 'one\n\nnext\n\ntwo\n'],
  ['below a list', '- one{Enter}{Enter}', '- one\n\nnext\n'],
  ['below a rule', 'A day.{Enter}---{Enter}', 'A day.\n\n---\n\nnext\n'],
  ['below an empty paragraph', 'one{Enter}{Enter}two{Enter}three{ArrowUp}{End}', 'one\n\ntwonext\n\nthree\n'],
])('after a restart, somebody goes on writing %s', async (_, keys, expected) => {
  open('evening', '\n')
  await userEvent.keyboard(keys)
  const markdown = text() ?? ''
  const view = await captureDocumentView(createDocumentState({ markdown }, 'evening'))
  open('morning', markdown)
  await restoreDocumentView('morning', documentText([markdown]), view, () => true)
  // Going back to the place, even to an empty line that the text does not have, must not count as
  // an edit.
  expect(store.currentFile?.isSaved).toBe(true)
  await userEvent.keyboard('next')
  expect(text()).toBe(expected)
})

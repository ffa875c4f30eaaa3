/*
 * Drives the public engine API in a real browser and checks what a host can see: the root element,
 * the Markdown, the state tree, the caret and the events sent. Each test puts its engine into the
 * shared `kivo`, which the hook after it tears down. Typing is committed later than the key press,
 * so a test has to pass through a call that flushes before it reads the Markdown. Expected carets
 * are written as text with a bar at the offset.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Kivo } from './kivo'
import { MarkdownToState } from './state/markdownToState'
import { openEditor, textWithCaret, treeState } from './testing/editor'

let kivo: Kivo
// Two tests destroy the engine themselves, so `destroy` has to bear a second call.
afterEach(() => kivo.destroy())

const caretAt = (block: number, offset: number) => {
  const point = { path: [block, 'text'], offset }
  return { kind: 'text', anchor: point, focus: point } as const
}

test('the editor takes the place and the attributes of its element, and leaves nothing behind', () => {
  const element = document.body.appendChild(document.createElement('section'))
  element.id = 'note'
  element.className = 'wide'
  kivo = new Kivo(element, { editorFontFamily: 'Georgia', wrapCodeBlocks: true })
  const root = document.getElementById('note')
  expect(root).toBe(kivo.domNode)
  expect(root?.className.split(' ')).toEqual(expect.arrayContaining(['wide', 'pk-editor', 'pk-code-wrap']))
  // No font size was passed, so this one comes from the defaults.
  expect(root?.style.getPropertyValue('--pk-font-size')).toBe('16px')
  kivo.setOptions({ fontSize: 18, hideQuickInsertHint: true })
  expect(root?.style.getPropertyValue('--pk-font-size')).toBe('18px')
  expect(root?.classList.contains('pk-show-quick-insert-hint')).toBe(false)
  kivo.destroy()
  expect(document.getElementById('note')).toBe(null)
})

test('a read-only document is changed by its host alone', async () => {
  kivo = openEditor('one')
  await userEvent.keyboard('x')
  kivo.setReadOnly(true)
  await userEvent.keyboard('y')
  // Typing, undo and a host's `transact` all leave the text alone here; `replaceContent` gets
  // through because it runs as a document update, which lifts `canMutate` for its duration.
  kivo.undo()
  kivo.transact(() => kivo.editor.scrollPage?.firstChild?.remove())
  expect(kivo.getMarkdown()).toBe('xone\n')
  expect(kivo.replaceContent('two')).toBe(true)
  expect(treeState(kivo)).toEqual([{ name: 'paragraph', text: 'two' }])
})

test('a replaced document is one step, with the selection that its host names', () => {
  kivo = openEditor('one\n\ntwo')
  const changed = vi.fn()
  kivo.on('json-change', changed)
  // Equal content yields no operation, hence false and no event; the single call counted below
  // belongs to the second replacement.
  expect(kivo.replaceContent('one\n\ntwo')).toBe(false)
  expect(kivo.replaceContent('one\n\n2\n\n3', caretAt(1, 2))).toBe(true)
  expect(changed).toHaveBeenCalledOnce()
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('one\n\ntwo\n')
  expect(textWithCaret(kivo)).toBe('tw|o')
})

test('a paragraph that is about to be written stays when the document is replaced', async () => {
  kivo = openEditor('one\n\ntwo')
  kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(3, 3)
  // The new paragraph is empty and the replacing text knows nothing of it, yet the next letter
  // must land between "one" and "two".
  await userEvent.keyboard('{Enter}')
  kivo.replaceContent('zero\n\none\n\ntwo\n\nthree')
  await userEvent.keyboard('x')
  kivo.flush()
  expect(kivo.getMarkdown()).toBe('zero\n\none\n\nx\n\ntwo\n\nthree\n')
})

test('a history comes back with its own document only', () => {
  kivo = openEditor('one')
  kivo.replaceContent('two')
  const history = kivo.getHistory()
  kivo.setContent('other')
  kivo.setHistory(history)
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('other\n')
  // Loaded afresh, but with the content that the history's steps apply to, so undo works again.
  kivo.setContent('two')
  kivo.setHistory(history)
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('one\n')
})

test('the caret goes to the source and back without touching the document', () => {
  kivo = openEditor('one\n\ntwo')
  const changed = vi.fn()
  kivo.on('json-change', changed)
  expect(kivo.setCursorByOffset({ anchor: { line: 2, ch: 1 }, focus: { line: 2, ch: 1 } })).toBe(true)
  expect(textWithCaret(kivo)).toBe('t|wo')
  expect(kivo.getCursorOffset()).toEqual({ anchor: { line: 2, ch: 1 }, focus: { line: 2, ch: 1 } })
  expect(kivo.setCursorByOffset({ anchor: { line: 0, ch: 0 } })).toBe(false)
  expect(kivo.setCursorByOffset({ anchor: { line: 9, ch: 0 }, focus: { line: 9, ch: 0 } })).toBe(false)
  const cursor = { anchor: { line: 4, ch: 2 }, focus: { line: 4, ch: 2 } }
  expect(kivo.setCursorByOffset(cursor, 'one\n\n\n\ntwo')).toBe(true)
  expect(textWithCaret(kivo)).toBe('tw|o')
  expect(changed).not.toHaveBeenCalled()
})

test.each([
  ['a) one\n   - sub\nb) two', { fancyLists: true }],
  ['[^1]: note\n    goes on\n\n    and on', { footnote: true }],
  ['$$\na\n\n\nb\n$$', { texMathDollars: true }],
  ['```math\na\n```', { texMathGfm: true }],
  ['>>>\na\n\n  b\n>>>', { multilineBlockquote: true }],
  ['> [!NOTE]\n> text', { githubAlerts: true }],
])(
  'a change of the syntax reads the text as it was written, before and after edits: %j',
  async (text, on) => {
    const off = Object.fromEntries(Object.keys(on).map((name) => [name, false]))
    // Compares with a fresh reading under the options in force at the time of the call.
    const expectText = (markdown: string) =>
      expect(treeState(kivo)).toEqual(new MarkdownToState(kivo.options).generate(markdown))
    kivo = openEditor(`${text}\n\nend`, off)
    const original = kivo.getState()
    await userEvent.keyboard('{Control>}{End}{/Control}!')
    kivo.setOptions(on, true)
    // Guards the case itself: the option must really change how this text is read.
    expect(kivo.getState()).not.toEqual(original)
    expectText(`${text}\n\nend!`)
    expect(textWithCaret(kivo)).toBe('end!|')
    await userEvent.keyboard('?')
    // Rebuilding flushes first, so "?" is a step of its own and the undo takes back only that.
    kivo.setOptions(off, true)
    kivo.undo()
    expectText(`${text}\n\nend!`)
    for (const options of [on, off, on, off]) kivo.setOptions(options, true)
    kivo.setOptions(on, true)
    kivo.undo()
    expectText(`${text}\n\nend`)
    expect(textWithCaret(kivo)).toBe('end|')
    // Nothing is left to undo, so the text stays; two redos then bring back "!" and "?".
    kivo.undo()
    expectText(`${text}\n\nend`)
    kivo.redo()
    kivo.redo()
    expectText(`${text}\n\nend!?`)
  },
)

test('the caret stays at its text when options make other blocks of it', () => {
  kivo = openEditor('one\n\n[^1]: two\n\n    three\n\nfour')
  kivo.setCursorByOffset({ anchor: { line: 6, ch: 2 }, focus: { line: 6, ch: 2 } })
  kivo.setOptions({ footnote: true }, true)
  expect(textWithCaret(kivo)).toBe('fo|ur')
})

test('a host may close the editor from inside a change', async () => {
  kivo = openEditor('one')
  kivo.once('json-change', () => kivo.destroy())
  await userEvent.keyboard('xy')
  expect(document.querySelector('.pk-editor')).toBe(null)
})

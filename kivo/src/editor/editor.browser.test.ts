/*
 * Runs whole editors in the browser and checks the text, caret and history that typing, undo,
 * focus changes and input methods leave behind. Each test puts its editor into the shared `kivo`,
 * and the hook after it compares the tree with the document before destroying that editor.
 * Expected texts show the caret as "|".
 */
import { afterEach, describe, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret, treeState } from '../testing/editor'

let kivo: Kivo
afterEach(() => {
  // Catches a tree that has drifted from the records even where the test's own expectations
  // passed; it has to run before `destroy`.
  expect(treeState(kivo)).toEqual(kivo.getState())
  kivo.destroy()
})

describe('typing', () => {
  test('reaches the document letter by letter, with the caret behind each', async () => {
    kivo = openEditor('one\n\ntwo')
    const changes: string[] = []
    // The caret is read inside the event, so this also checks that the selection is in place
    // before "json-change" goes out.
    kivo.on('json-change', () => changes.push(textWithCaret(kivo)))
    await userEvent.keyboard('a b')
    expect(changes).toEqual(['a|one', 'a |one', 'a b|one'])
    expect(kivo.getMarkdown()).toBe('a bone\n\ntwo\n')
  })

  test('is taken back word by word, with the caret where it was', async () => {
    kivo = openEditor('')
    await userEvent.keyboard('one two')
    kivo.undo()
    // The blank goes with the word after it: the first undo turns "one two" into "one", not "one
    // ".
    expect(textWithCaret(kivo)).toBe('one|')
    kivo.undo()
    expect(textWithCaret(kivo)).toBe('|')
    kivo.redo()
    kivo.redo()
    expect(textWithCaret(kivo)).toBe('one two|')
  })
})

function lockAndUnlock(editor: Kivo): void {
  editor.setReadOnly(true)
  editor.setReadOnly(false)
}

test('a selection across blocks comes back with the focus', () => {
  kivo = openEditor('abcdef\n\nghij')
  const [anchor, focus] = [
    { path: [0, 'text'], offset: 1 },
    { path: [1, 'text'], offset: 3 },
  ]
  kivo.setSelection({ kind: 'text', anchor, focus })
  kivo.blur(true)
  kivo.focus()
  // From offset 1 in "abcdef" to offset 3 in "ghij", with the blank line between the paragraphs.
  expect(kivo.getSelectedText()).toBe('bcdef\n\nghi')
})

describe('two editors on one page', () => {
  test('keep their own text, caret and history', async () => {
    kivo = openEditor('first')
    const other = openEditor('second')
    await userEvent.keyboard('b')
    kivo.focus()
    await userEvent.keyboard('a')
    // Loads without `autoFocus`, so the next "a" still has to reach `kivo`.
    other.setContent('loaded')
    other.setReadOnly(true)
    await userEvent.keyboard('a')
    expect(textWithCaret(kivo)).toBe('aa|first')
    other.destroy()
    await userEvent.keyboard('a')
    while (kivo.editor.history.canUndo()) kivo.undo()
    expect([kivo.getMarkdown(), other.getMarkdown()]).toEqual(['first\n', 'loaded\n'])
  })
})

describe('an input method', () => {
  const compose = (text: string) =>
    cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const commit = (text: string) => cdp().send('Input.insertText', { text })

  test('composes in place; the document sees only what it committed, as one step', async () => {
    kivo = openEditor('ab')
    kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(1, 1)
    const published: unknown[] = []
    kivo.on('selection-change', () => published.push(textWithCaret(kivo)))
    for (const text of ['n', 'ni', 'nih']) await compose(text)
    expect(kivo.getMarkdown()).toBe('ab\n')
    expect(published).toEqual([])
    await commit('你好')
    expect(textWithCaret(kivo)).toBe('a你好|b')
    // A single undo removes both characters, since they were committed together.
    kivo.undo()
    expect(textWithCaret(kivo)).toBe('a|b')
  })

  // Each case interferes while "n" is still being composed. Only locking keeps that letter as
  // text, hence "an你z"; in the others "你" takes its place or stands in the new text.
  test.each<[string, () => void, string]>([
    ['undone', () => kivo.undo(), 'a你z|b'],
    ['replaced', () => kivo.replaceContent('new'), 'new你z|'],
    ['loaded anew', () => kivo.setContent('new', true), '你z|new'],
    ['locked and unlocked', () => lockAndUnlock(kivo), 'an你z|b'],
    ['drawn anew', () => kivo.editor.activeContentBlock?.update(), 'a你z|b'],
  ])('loses no later character when the text around it is %s meanwhile', async (_, interfere, expected) => {
    kivo = openEditor('ab')
    kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(1, 1)
    await compose('n')
    interfere()
    await commit('你')
    await userEvent.keyboard('z')
    expect(textWithCaret(kivo)).toBe(expected)
  })
})

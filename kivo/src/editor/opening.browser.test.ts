/*
 * Opens documents too long for one part and checks that they show early, yet behave as complete
 * once something needs the rest. Most tests first assert that fewer than 4000 paragraphs are
 * shown, then ask for something that has to finish the reading, or wait for `document-opened`. The
 * hook after each test compares the rendered tree with the state, so parts that were built twice,
 * dropped or misplaced fail there even if the test's own checks pass.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret, treeState } from '../testing/editor'

let kivo: Kivo
afterEach(() => {
  expect(treeState(kivo)).toEqual(kivo.getState())
  kivo.destroy()
})

/**
 * About 90,000 characters with a blank line before each paragraph, so there is a boundary close
 * behind each 30,000.
 */
const text = Array.from({ length: 4000 }, (_, index) => `paragraph number ${index}`).join('\n\n')
const shownBlocks = () => kivo.domNode.querySelectorAll('.pk-paragraph').length

test.each<[string, () => void]>([
  ['its Markdown', () => expect(kivo.getMarkdown()).toBe(`${text}\n`)],
  ['its last block', () => expect(kivo.editor.scrollPage?.lastChild?.content?.text).toMatch(/ 3999$/)],
  ['a place near its end', () => expect(kivo.setSelection(caretIn(3998))).toBe(true)],
  ['an edit', () => kivo.transact(() => kivo.editor.scrollPage?.find(0)?.remove())],
])('a long document is complete as soon as somebody asks for %s', (_, ask) => {
  kivo = openEditor(text)
  expect(shownBlocks()).toBeLessThan(4000)
  ask()
})

test.each(['# end', '<a name="end"></a>'])('a link finds %s while that is still to be read', (end) => {
  kivo = openEditor(`${text}\n\n${end}`)
  // The target is the last block, so the search cannot succeed from the first part alone.
  expect(kivo.findAnchor('end')).toBe(kivo.editor.scrollPage?.lastChild?.domNode)
})

const caretIn = (block: number) => {
  const point = { path: [block, 'text'], offset: 0 }
  return { kind: 'text', anchor: point, focus: point } as const
}

test('a long document can be typed into at once and is complete a moment later', async () => {
  kivo = openEditor(text)
  const outlines: number[] = []
  kivo.on('document-opened', () => outlines.push(kivo.getTOC().length))
  await userEvent.keyboard('x')
  expect(textWithCaret(kivo)).toBe('x|paragraph number 0')
  kivo.setContent(`${text}\n\n# end`, true)
  await expect.poll(shownBlocks).toBe(4000)
  // The first document has no heading and the second has `# end`. Two entries also show that the
  // event came once for each document.
  expect(outlines).toEqual([0, 1])
})

test('a history that is put back while the document opens can be undone at once', () => {
  kivo = openEditor(text)
  kivo.replaceContent(`${text}\n\nmore`)
  const history = kivo.getHistory()
  kivo.setContent(`${text}\n\nmore`)
  kivo.setHistory(history)
  // Putting the history back must not itself force the rest to be read; the undo below then has to
  // work on the whole document.
  expect(shownBlocks()).toBeLessThan(4000)
  kivo.undo()
  expect(kivo.getMarkdown()).toBe(`${text}\n`)
})

test('a long list, which is read in one part, has nothing behind its last item', async () => {
  kivo = openEditor('')
  const opened = new Promise<void>((resolve) => kivo.on('document-opened', () => resolve()))
  // 75,000 characters without a blank line offer no boundary, so the first read takes them all and
  // the idle callback finds nothing left.
  kivo.setContent('- an item of a long list\n'.repeat(3000))
  await opened
  expect(kivo.getState()).toHaveLength(1)
})

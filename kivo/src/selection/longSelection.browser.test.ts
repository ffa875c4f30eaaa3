/*
 * Checks that a selection over thousands of blocks or lines stays whole in the editor, while the
 * browser's own selection holds only the part near the window. The expectations therefore compare
 * two sources: the editor's state, read as path and offset or as selected text, and the string or
 * range of document.getSelection(). A new editor with the entire long text selected is made before
 * each test, and several tests then replace its content or selection. What the browser shows
 * follows a scroll with some delay, so those checks poll instead of reading once.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'
import { frames } from '../testing/mouse'

/**
 * Index of the last of 3000 paragraphs. Its text, "paragraph 2999", has 14 characters, hence the
 * offset 14 at the far end of the document in the expectations below.
 */
const LAST = 2999
const text = Array.from({ length: LAST + 1 }, (_, index) => `paragraph ${index}`).join('\n\n')

let kivo: Kivo
beforeEach(() => {
  kivo = openEditor(text)
  kivo.selectAll()
  kivo.selectAll()
})
afterEach(() => kivo.destroy())

/** The blocks and offsets of the ends. */
function ends(): string {
  // Written as block:offset with the anchor first, so a backward selection shows its larger block
  // first, as in "2999:3 3:0". Only the first step of the path is kept, which is enough for
  // top-level paragraphs. Any selection that is not of text gives an empty string.
  const selection = kivo.getSelectionState()
  if (selection?.kind !== 'text') return ''
  return [selection.anchor, selection.focus].map(({ path, offset }) => `${path[0]}:${offset}`).join(' ')
}

const selectedOnPage = (): string => document.getSelection()?.toString() ?? ''

test('the browser has to show only what is near the window of all that is selected', async () => {
  expect(ends()).toBe(`0:0 ${LAST}:14`)
  expect(kivo.getSelectedText()).toBe(text)
  expect(selectedOnPage().length).toBeLessThan(text.length / 10)
  window.scrollTo(0, document.documentElement.scrollHeight / 2)
  // The line break after the 1 matters: without it "paragraph 1500", which may well be selected
  // near the middle, would match too and the poll would not end.
  await expect.poll(selectedOnPage).not.toContain('paragraph 1\n')
  const seen = document.caretPositionFromPoint(100, innerHeight / 2)?.offsetNode.textContent ?? ''
  await expect.poll(selectedOnPage).toContain(seen)
  expect(ends()).toBe(`0:0 ${LAST}:14`)
})

// The keys are pressed with the anchor at 0:0 and the focus at 2999:14, although the browser knows
// of neither end once it holds a part. Two steps left give 14 - 2 = 12. In the row with Control,
// Home brings the focus to 0:0 and End then takes it to 0:11, the length of "paragraph 0".
test.each([
  ['{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}', `0:0 ${LAST}:12`],
  ['{Shift>}{ArrowUp}{/Shift}', `0:0 ${LAST - 1}:14`],
  ['{ArrowRight}', `${LAST}:14 ${LAST}:14`],
  ['{ArrowLeft}', '0:0 0:0'],
  ['{ArrowUp}', `${LAST - 1}:14 ${LAST - 1}:14`],
  ['{Control>}{Shift>}{Home}{/Control}{End}{/Shift}', '0:0 0:11'],
  ['{Home}{Shift>}{ArrowRight}{/Shift}', `${LAST}:0 ${LAST}:1`],
])('%s goes on from its real ends', async (keys, expected) => {
  await userEvent.keyboard(keys)
  expect(ends()).toBe(expected)
})

test.each([
  ['{End}', '0:11 0:11'],
  ['{Shift>}{ArrowRight}{/Shift}', '0:0 0:1'],
  ['{Shift>}{ArrowDown}{/Shift}', '0:0 1:0'],
  ['xy', '0:2 0:2'],
])('%s goes on from a caret far from the window', async (keys, expected) => {
  kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(0, 0, true)
  window.scrollTo(0, document.documentElement.scrollHeight / 2)
  // The keys must wait until paragraphs around the middle are drawn. Four digits mean number 1000
  // or later, far from the caret in block 0.
  await expect
    .poll(() => document.elementFromPoint(100, innerHeight / 2)?.textContent)
    .toMatch(/paragraph \d{4}/)
  await userEvent.keyboard(keys)
  expect(ends()).toBe(expected)
})

test('a click with Shift extends it, a drag begins another one', async () => {
  kivo.setSelection({
    kind: 'text',
    anchor: { path: [LAST, 'text'], offset: 3 },
    focus: { path: [0, 'text'], offset: 0 },
  })
  // The first three content elements are dropped, so that the two taken are blocks 3 and 4, as the
  // expected ends say.
  const [first, second] = [...kivo.domNode.querySelectorAll('.pk-content')].slice(3)
  if (!first || !second) throw new Error('Too few blocks')
  await userEvent.keyboard('{Shift>}')
  await userEvent.click(first, { position: { x: 0, y: 5 } })
  await userEvent.keyboard('{/Shift}')
  expect(ends()).toBe(`${LAST}:3 3:0`)

  // Until this call the selection reaches from block 3 to the last one and covers both elements;
  // the drag has to begin on text that is not selected.
  kivo.setSelection(null)
  await userEvent.dragAndDrop(first, second, {
    sourcePosition: { x: 0, y: 5 },
    targetPosition: { x: 0, y: 5 },
  })
  expect(ends()).toBe('3:0 4:0')
})

test('a reader copies all of it', async () => {
  kivo.setReadOnly(true)
  kivo.focus()
  await userEvent.keyboard('{Control>}a{/Control}{Shift>}{ArrowLeft}{/Shift}')
  // A synthetic event with its own DataTransfer lets the test read what the copy handler wrote,
  // without the clipboard of the system.
  const clipboardData = new DataTransfer()
  kivo.domNode.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
  expect(clipboardData.getData('text/plain')).toBe(`${text.slice(0, -1)}\n`)
})

const lines = (line: (index: number) => string): string =>
  Array.from({ length: 3000 }, (_, index) => line(index)).join('\n')

/** Whether what is seen in the middle of the window is shown as selected. */
function isSeenSelected(): boolean {
  // Compares by position, not by text: the caret position under the middle of the window must lie
  // within the browser's range, whose ends may be anywhere around it.
  const seen = document.caretPositionFromPoint(60, innerHeight / 2)
  const range = document.getSelection()?.getRangeAt(0)
  return Boolean(seen && range?.isPointInRange(seen.offsetNode, seen.offset))
}

test.each([
  ['a list', lines((index) => `- item ${index}`)],
  ['a table', `one\n\n| a | b |\n| --- | --- |\n${lines((index) => `| ${index} | c |`)}\n\ntwo`],
])('the selection of %s is seen after a jump at any time', async (_, markdown) => {
  // Frames to wait after the content is set and after it is selected. The pairs put the selection
  // and the jump at different moments of the drawing, which may still be going on.
  for (const [opened, selected] of [
    [1, 0],
    [0, 1],
    [3, 3],
  ]) {
    kivo.setContent(markdown, true)
    await frames(opened)
    kivo.focus()
    kivo.selectAll()
    kivo.selectAll()
    await frames(selected)
    window.scrollTo(0, document.documentElement.scrollHeight / 2)
    await expect.poll(isSeenSelected).toBe(true)
    window.scrollTo(0, 0)
  }
})

// The last column is the Markdown after the selection is shortened by one character and "x" is
// typed over it. That one character survives: the 9 of "item 2999" leaves "- x9", the o of "two"
// leaves "xo".
test.each([
  ['code', `\`\`\`js\n${lines((index) => `line(${index})`)}\n\`\`\``, '```js\nx)\n```\n'],
  ['a list', lines((index) => `- item ${index}`), '- x9\n'],
  ['a quote', lines((index) => `> line ${index}\n>`), '> x9\n'],
  ['a table', `one\n\n| a | b |\n| --- | --- |\n${lines((index) => `| ${index} | c |`)}\n\ntwo`, 'xo\n'],
  ['HTML', `one\n\n<div>\n${lines((index) => `<p>line ${index}</p>`)}\n</div>\n\ntwo`, 'xo\n'],
])('all of %s is selected, though the browser has only a part', async (_, markdown, left) => {
  kivo.setContent(markdown, true)
  const { scrollPage } = kivo.editor
  const [first, last] = [scrollPage?.firstContentInDescendant(), scrollPage?.lastContentInDescendant()]
  // For code both ends lie in the last content, so that typing replaces the code only and the
  // fence with its "js" remains.
  const anchor = markdown.startsWith('```') ? last : first
  if (!anchor || !last) throw new Error('There is no text')
  kivo.setSelection({
    kind: 'text',
    anchor: { path: anchor.path, offset: 0 },
    focus: { path: last.path, offset: last.text.length },
  })
  const [all, before] = [kivo.getSelectedText(), kivo.getMarkdown()]
  expect(all.length).toBeGreaterThan(15_000)
  expect(selectedOnPage().length).toBeLessThan(all.length / 3)
  window.scrollTo(0, document.documentElement.scrollHeight / 2)
  await expect.poll(isSeenSelected).toBe(true)
  expect(selectedOnPage().length).toBeLessThan(all.length / 3)
  expect(kivo.getSelectedText()).toBe(all)
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}')
  expect(kivo.getSelectedText()).toBe(all.slice(0, -1))
  await userEvent.keyboard('x')
  expect(kivo.getMarkdown()).toBe(left)
  kivo.undo()
  expect(kivo.getMarkdown()).toBe(before)
})

const HTML = `one\n\n<div>\n${lines((index) => `<p>line ${index}</p>`)}\n</div>\n\ntwo`
const FORMULA = `one\n\n$$\n${lines((index) => `x_{${index}}`)}\n$$\n\ntwo`

test.each([
  ['HTML to the end', HTML, '{Shift>}{Control>}{End}{/Control}{ArrowLeft}{/Shift}', 'tw'],
  ['HTML to the start', HTML, '{Shift>}{Control>}{Home}{/Control}{ArrowRight}{/Shift}', 'ne'],
  ['a formula to the end', FORMULA, '{Shift>}{Control>}{End}{/Control}{ArrowLeft}{/Shift}', 'tw'],
  ['a formula to the start', FORMULA, '{Shift>}{Control>}{Home}{/Control}{ArrowRight}{/Shift}', 'ne'],
])(
  'of the source of %s, now hidden, the browser gets no more than a part',
  async (_, markdown, keys, edge) => {
    kivo.setContent(markdown, true)
    const source = kivo.editor.scrollPage?.find(1)
    const content = source?.isParent() ? source.lastContentInDescendant() : null
    if (!content) throw new Error('There is no source')
    const middle = content.text.indexOf('1500')
    // The caret goes right before "1500", in the middle of the source, so that either direction
    // leaves about half of it selected, plus two letters of the paragraph beyond.
    content.setCursor(middle, middle, true)
    await userEvent.keyboard(keys)
    const half = edge === 'tw' ? content.text.slice(middle) : content.text.slice(0, middle)
    expect(kivo.getSelectedText()).toBe(edge === 'tw' ? `${half}\n\ntw` : `ne\n\n${half}`)
    // Reads the range and not the selection, because the string of a range includes text that is
    // not displayed, and the source is hidden by now.
    expect(document.getSelection()?.getRangeAt(0).toString().length).toBeLessThan(half.length / 3)
    await userEvent.keyboard('y')
    expect(kivo.getMarkdown().match(/1000|2000/g)).toEqual([edge === 'tw' ? '1000' : '2000'])
    kivo.undo()
    expect(kivo.getMarkdown().trim()).toBe(markdown)
  },
)

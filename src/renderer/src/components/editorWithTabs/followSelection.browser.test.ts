/*
 * Mounts the whole editor area and checks what the rest of the application learns from the
 * selection: the menu messages, the active heading in the outline and the word count. Events on
 * the bus stand in for menus and links, the keyboard types for real, and results are read from the
 * store, the page or the sent messages. Most tests begin by placing the caret at an "x" in the
 * Markdown.
 */
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { emitter } from '../../bus'
import { main } from '../../testing/fakeMain'
import { type EditorArea, mountEditorArea } from './testing/editorArea'

let area: EditorArea
afterEach(() => area.unmount())

/**
 * In the messages of these channels the third element is what the menus get.
 */
const told = (channel: string) => main.sent.filter(([name]) => name === channel).map((message) => message[2])

/** Puts the caret behind the only "x". */
async function openAtX(markdown: string): Promise<void> {
  area = await mountEditorArea(markdown)
  const above = markdown.slice(0, markdown.indexOf('x') + 1).split('\n')
  const caret = { line: above.length - 1, ch: above.at(-1)?.length ?? 0 }
  emitter.emit('file-changed', { kivoIndexCursor: { anchor: caret, focus: caret } })
}

test.each<[string, string[], object]>([
  ['x', ['p'], { isCodeFences: false, hasFrontMatter: false }],
  ['> x', ['blockquote'], {}],
  ['- a\n\n- x', ['ul'], { isLooseListItem: true }],
  ['1. a\n   - [ ] b\n     - x', ['ol', 'task', 'ul'], { isTaskList: false }],
  ['---\na: x\n---\n\nb', ['frontmatter'], { isCodeFences: true, hasFrontMatter: true }],
  ['```\nx\n```', ['fencecode'], { isCodeFences: true, isCodeContent: true }],
  ['| a |\n| - |\n| x |', ['figure'], { isTable: true, isDisabled: true }],
])('the menus learn where the caret is in %j', async (markdown, kinds, flags) => {
  await openAtX(markdown)
  // The affiliation is compared as a whole, so a kind too many fails the test, while flags that
  // are not listed may have any value.
  const affiliation = Object.fromEntries(kinds.map((kind) => [kind, true]))
  expect(told('lv::editor-selection-changed').at(-1)).toEqual(
    expect.objectContaining({ affiliation, ...flags }),
  )
})

test('the menus get the formats, nothing for a key that changes none, and all again after source mode', async () => {
  await openAtX('a **<u>x</u>** b')
  expect(told('lv::update-format-menu').at(-1)).toEqual({ strong: true, u: true })
  // Forgets what opening the document sent, so that what is found below was caused by the keys
  // alone.
  main.sent.length = 0
  await userEvent.keyboard('yz')
  expect(told('lv::editor-selection-changed')).toEqual([])
  await area.toggleSource()
  // The first toggle shows the source, the second brings the rendered view back, which has to
  // report again although the caret was not moved by hand.
  await area.toggleSource()
  expect(told('lv::editor-selection-changed')).not.toEqual([])
})

test('the active heading follows the caret, the scrolling and the outline', async () => {
  const sections = Array.from({ length: 60 }, (_, index) => `# H${index}\n\n${'words\n\n'.repeat(5)}`)
  await openAtX(`${sections.join('')}x`)
  const { store } = area
  const active = () => store.listToc.findIndex(({ slug }) => slug === store.activeHeadingSlug)
  // The x stands after the last of 60 sections, so an index above 55 shows that the caret decides
  // and not the top of the document.
  await expect.poll(active).toBeGreaterThan(55)
  emitter.emit('scroll-to-header', store.listToc[20]?.slug ?? '')
  const place = (selector: string, index = 0) =>
    document.querySelectorAll(selector)[index]?.getBoundingClientRect().top ?? 0
  // Measured from the top of the editor, as the page has other things above it. A difference of
  // less than 5 pixels is accepted.
  await expect.poll(() => place('.pk-group > h1', 20) - place('.editor-component')).toBeCloseTo(24, -1)
  await expect.poll(active).toBe(20)
  // One that cannot come to the top of the view.
  emitter.emit('scroll-to-header', store.listToc[58]?.slug ?? '')
  // Waits until the end of the document is in view, where scrolling must stop short of the aim.
  await expect.poll(() => place('.pk-group:last-child > :last-child')).toBeLessThan(innerHeight)
  await userEvent.keyboard('y')
  await expect.poll(active).toBe(58)
  // The letter went in front of the heading's text, so the jump has moved the caret there as well.
  expect(area.text()).toContain('# yH58\n')
  emitter.emit('scroll-to-anchor', 'h20')
  await expect.poll(active).toBe(20)
})

test.each(['two words\n\n', '- two words\n'])(
  'a reader who selects all of %j, many times, has all of it counted',
  async (part) => {
    // Two words, 300 times, make the 600 expected below.
    area = await mountEditorArea(part.repeat(300), { readOnly: true })
    emitter.emit('editor-focus')
    emitter.emit('selectAll')
    await expect.poll(() => area.store.selectionWordCount?.word).toBe(600)
  },
)

test('a writer who selects all has the words counted that are read', async () => {
  await openAtX('# x *y*\n\n- [ ] two words\n\n```js\n# code\n```\n\n$$\na b\n$$\n')
  emitter.emit('editor-focus')
  // The loop runs once for each letter of "all", so the command is given three times.
  for (const _ of 'all') emitter.emit('selectAll')
  await expect.poll(() => area.store.selectionWordCount?.word).toBe(6)
})

test('a changed Markdown preference is no edit', async () => {
  await openAtX('x[^1]\n\n\n\n[^1]: note\n')
  area.preferences.footnote = !area.preferences.footnote
  // Gives the changed preference a frame to reach the engine before the text is compared.
  await new Promise(requestAnimationFrame)
  // The run of blank lines must survive too, as the text is compared exactly.
  expect([area.text(), area.store.currentFile?.isSaved]).toEqual(['x[^1]\n\n\n\n[^1]: note\n', true])
})

test('a table is inserted at the caret, which a dialog that was cancelled has left alone', async () => {
  await openAtX('a\n\nx\n\nb\n')
  // The first round types a number and cancels, the second confirms. A leftover of the first would
  // show as a second table or as other rows.
  for (const keys of ['9{Escape}', '2{Enter}']) {
    emitter.emit('paragraph', 'table')
    await expect.element(page.getByRole('spinbutton').first(), { timeout: 10_000 }).toHaveFocus()
    await userEvent.keyboard(keys)
    // The next round may begin only when the focus is back in the document.
    await expect.poll(() => document.activeElement?.role).toBe('textbox')
  }
  // Three lines of three cells are a header, its delimiter line and one more row, so the 2 that
  // was typed counts the header as a row.
  await expect.poll(area.text).toMatch(/^a\n\nx\n\n((\|[ -]+){3}\|\n){3}\nb\n$/)
})

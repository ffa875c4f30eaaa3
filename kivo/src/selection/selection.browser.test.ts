/*
 * Tries the selection in a real browser, on an editor that is opened anew for each test with two
 * paragraphs and a list, at the indexes 0, 1 and 2. The tests select through the engine, the
 * page's own selection, or keys and mouse. They then compare what the engine keeps, what the
 * browser shows and which events were raised, gathered in `published`. An event that follows the
 * browser's selection comes only in a later frame, so such tests wait before they look.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Content } from '../block/base/content'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret } from '../testing/editor'
import { keepOutsideFocus } from './outsideFocus'
import type { ResolvedSelection } from './resolved'
import { comparePaths } from './state'
import type { SelectionState } from './types'

let kivo: Kivo
let published: { selection: ResolvedSelection | null; docChanged: boolean }[]
// The listener is added after the editor is open, so what opening raises is not counted.
beforeEach(() => {
  kivo = openEditor('first text\nsecond line\n\nthird **text**\n\n- one\n- two')
  published = []
  kivo.on('selection-change', (change: (typeof published)[number]) => published.push(change))
})
// Fields, buttons and other elements that a test put into the body go as well, or they would take
// part in the Tab order of the next one.
afterEach(() => {
  kivo.destroy()
  document.body.replaceChildren()
})

/**
 * Callbacks run in the order of their requests, so an event that `followPage` had put off to this
 * frame has been raised when the promise resolves.
 */
const nextFrame = () => new Promise(requestAnimationFrame)
const textAt = (index: number): Content => {
  const content = kivo.editor.scrollPage?.find(index)?.firstContentInDescendant()
  if (!content) throw new Error(`There is no text at ${index}`)
  return content
}
/**
 * Each point is a block index and an offset in its source. One point alone makes a caret; with
 * two, the first is the anchor, so `textState([1, 3], [0, 2])` runs backward.
 */
const textState = (from: [number, number], to = from): SelectionState => {
  const [anchor, focus] = [from, to].map(([block, offset]) => ({ path: [block, 'text'], offset }))
  if (!anchor || !focus) throw new Error('Two points are needed')
  return { kind: 'text', anchor, focus }
}

describe('a selection from outside', () => {
  test.each<[string, unknown]>([
    ['a block that is not there', textState([9, 0])],
    ['an offset behind the text', textState([1, 99])],
    ['half of a character', textState([0, 1])],
    [
      'an image where there is none',
      { kind: 'image', path: [1, 'text'], range: { start: 0, end: 3 }, raw: '![]' },
    ],
    [
      'a table where there is none',
      { kind: 'table', tablePath: [1], anchor: { row: 0, column: 0 }, focus: { row: 0, column: 0 } },
    ],
    ['an unknown kind', { kind: 'other' }],
    ['a shape of its own', { kind: 'text', anchor: 3 }],
  ])('that names %s is refused and changes nothing', (_, state) => {
    // The first character takes two UTF-16 units, so offset 1 lies between its halves. The row
    // about half of a character needs this.
    textAt(0).edit({ start: 0, end: textAt(0).text.length, insert: '𝒳 text' })
    kivo.flush()
    // Offsets 2 to 4 of "third" are "ir", which must still be selected after the refusal, in the
    // engine and in the page.
    kivo.setSelection(textState([1, 2], [1, 4]))
    const before = kivo.getSelectionState()
    expect(kivo.setSelection(state as SelectionState)).toBe(false)
    expect(kivo.getSelectionState()).toEqual(before)
    expect(document.getSelection()?.toString()).toBe('ir')
  })

  test('keeps its direction, and survives JSON', () => {
    const state = textState([1, 3], [0, 2])
    expect(kivo.setSelection(JSON.parse(JSON.stringify(state)))).toBe(true)
    expect(kivo.getSelectionState()).toEqual(state)
    expect(kivo.editor.selection.getTextSelection()?.direction).toBe('backward')
    expect(document.getSelection()?.direction).toBe('backward')
    // No single block is active when the ends lie in two of them.
    expect(kivo.editor.activeContentBlock).toBe(null)
  })
})

describe('listeners', () => {
  test('are notified of a change once, whatever led to it', async () => {
    textAt(0).setCursor(1, 1)
    document.getSelection()?.collapse(textAt(1).domNode.querySelector('span')?.firstChild ?? null, 1)
    // Both moves happen before the browser reports either, so only the last place, offset 2, may
    // be published.
    document.getSelection()?.collapse(textAt(1).domNode.querySelector('span')?.firstChild ?? null, 2)
    await expect.poll(() => published.length).toBeGreaterThan(1)
    expect(published.map(({ selection }) => selection?.kind === 'text' && selection.anchor)).toEqual([
      { path: [0, 'text'], offset: 1 },
      { path: [1, 'text'], offset: 2 },
    ])
    // Nothing has changed since the last event, so this one must stay silent.
    kivo.editor.selection.notify()
    expect(published.length).toBe(2)
  })

  test('are notified of a change of the document with the selection from after it', async () => {
    await userEvent.keyboard('x')
    // Gives a second event, raised by the caret that moved with the letter, the time to show up.
    await nextFrame()
    expect(published.map(({ docChanged }) => docChanged)).toEqual([true])
    expect(published[0]?.selection).toMatchObject(textState([0, 1]))
  })

  test('are notified that the selected text is gone, and find the caret near it', () => {
    kivo.setSelection(textState([1, 2]))
    // The engine keeps its selection without one in the page, so the removals below still have a
    // place to start from.
    document.getSelection()?.removeAllRanges()
    kivo.transact(() => kivo.editor.scrollPage?.find(1)?.remove())
    // The list has moved up to index 1, and the caret with it gone finds nothing there. It falls
    // back to the last text that is left, block 0, and keeps offset 2.
    kivo.transact(() => kivo.editor.scrollPage?.find(1)?.remove())
    expect(published.at(-1)).toMatchObject({ selection: textState([0, 2]), docChanged: true })
  })

  test('learn the formats and the blocks around the selection', () => {
    // The source is "third **text**": the marks take 6 and 7, so offset 9 is inside the strong
    // text.
    kivo.setSelection(textState([1, 9]))
    const context = published.at(-1)?.selection?.context
    expect(context).toMatchObject({ formats: [{ type: 'strong' }], affiliation: [{ type: 'p' }] })
    expect(context?.cursorCoords?.height).toBeGreaterThan(5)
    kivo.setSelection({
      kind: 'text',
      anchor: { path: [2, 'children', 0, 'children', 0, 'text'], offset: 0 },
      focus: { path: [2, 'children', 1, 'children', 0, 'text'], offset: 1 },
    })
    // The ends lie in different items, so only the list is around both of them.
    expect(published.at(-1)?.selection?.context.affiliation).toEqual([
      { type: 'ul', blockName: 'bullet-list', listType: 'bullet', isLooseListItem: false },
    ])
  })
})

test('the last selection stays while the browser selects elsewhere', async () => {
  const input = document.body.appendChild(document.createElement('input'))
  kivo.setSelection(textState([1, 2], [1, 4]))
  await userEvent.click(input)
  // The letters belong to the field. The engine must neither take over its caret nor write them
  // into the document.
  await userEvent.keyboard('typed')
  expect(kivo.getSelectionState()).toEqual(textState([1, 2], [1, 4]))
  expect(kivo.getMarkdown()).toMatch(/^first/)
})

test.each([
  ['input', 'Tab'],
  ['input', 'Shift+Tab'],
  ['button', 'Tab'],
])('from an element <%s> beside the text, %s leads back to what was selected', async (tag, key) => {
  // Tab goes forward, so the element has to stand before the editor; for Shift+Tab it stands
  // behind.
  const isBefore = key === 'Tab'
  const beside = document.createElement(tag)
  kivo.domNode.insertAdjacentElement(isBefore ? 'beforebegin' : 'afterend', beside)
  // The text has to be long enough that a jump to its start would be seen as scrolling.
  kivo.setContent(Array.from({ length: 200 }, (_, line) => `line ${line}`).join('\n\n'))
  kivo.domNode.style.cssText = 'height: 300px; overflow: auto'
  textAt(100).setCursor(4, 4, true)
  textAt(100).domNode.scrollIntoView({ block: 'center' })
  // The caret goes from 4 to 5, and Shift+End extends from there to 8: "100" is selected.
  await userEvent.keyboard('{ArrowRight}{Shift>}{End}{/Shift}')
  // The comparison with -1 digits below allows a difference of less than 5 pixels.
  const { top } = textAt(100).domNode.getBoundingClientRect()
  beside.focus()
  await nextFrame()
  await userEvent.keyboard(isBefore ? '{Tab}' : '{Shift>}{Tab}{/Shift}')
  await nextFrame()
  expect(textWithCaret(kivo)).toBe('line |100|')
  // The browser may round what it has scrolled by otherwise.
  expect(textAt(100).domNode.getBoundingClientRect().top).toBeCloseTo(top, -1)
  await userEvent.keyboard('x')
  expect(textAt(100).text).toBe('line x')
})

test('an editor leaves the selection of another one alone', () => {
  const other = openEditor('other')
  kivo.setSelection(textState([1, 2], [1, 4]))
  other.setSelection(null)
  other.setContent('loaded')
  expect(document.getSelection()?.toString()).toBe('ir')
  expect(kivo.getSelectionState()).toEqual(textState([1, 2], [1, 4]))
  // `afterEach` destroys only `kivo`.
  other.destroy()
})

test('select-all takes the text first, then the document', () => {
  kivo.setSelection(textState([1, 2]))
  kivo.selectAll()
  expect(kivo.getSelectedText()).toBe('third **text**')
  // All 14 characters of the text are selected already, so this call takes the document.
  kivo.selectAll()
  expect(kivo.getSelectedText()).toBe('first text\nsecond line\n\nthird **text**\n\none\ntwo')
  // A read-only editor skips the step of the single text, even on the first call.
  kivo.setReadOnly(true)
  kivo.setSelection(null)
  kivo.selectAll()
  expect(kivo.getSelectedText()).toMatch(/^first[\s\S]*two$/)
})

describe('the mouse', () => {
  test('selects a line by a triple click', async () => {
    // The height of 35 is meant to hit the second line of the paragraph; the first one must stay
    // out of the selection.
    await userEvent.tripleClick(textAt(0).domNode, { position: { x: 20, y: 35 } })
    expect(textWithCaret(kivo)).toBe('first text\n|second line|')
  })

  test('selects across blocks by a drag', async () => {
    await userEvent.dragAndDrop(textAt(0).domNode, textAt(1).domNode, {
      sourcePosition: { x: 20, y: 10 },
      targetPosition: { x: 30, y: 10 },
    })
    await nextFrame()
    // Only the paths are compared, since the offsets under the pointer depend on the font.
    expect(kivo.getSelectionState()).toMatchObject({
      anchor: { path: [0, 'text'] },
      focus: { path: [1, 'text'] },
    })
    expect(kivo.editor.activeContentBlock).toBe(null)
  })
})

// A block comes before what is inside it, numbers compare by value (as strings, "10" would come
// before "2"), and the meta of a block comes before its text.
test.each([
  [[0], [0, 'children', 1]],
  [
    [2, 'text'],
    [10, 'text'],
  ],
  [
    [1, 'meta', 'lang'],
    [1, 'text'],
  ],
])('%j lies before %j', (a, b) => {
  expect(comparePaths(a, b)).toBeLessThan(0)
  expect(comparePaths(b, a)).toBeGreaterThan(0)
})

test('a field beside the editor does not notice that the selection follows its text', () => {
  const field = document.body.appendChild(document.createElement('input'))
  const events: string[] = []
  for (const type of ['blur', 'focus']) field.addEventListener(type, () => events.push(type))
  textAt(0).setCursor(3, 3)
  field.focus()
  // A paragraph is put in front, so the caret has to move with "first text" to the next block.
  keepOutsideFocus(kivo.domNode, () => kivo.replaceContent('new\n\nfirst text'))
  expect(textWithCaret(kivo)).toBe('fir|st text')
  expect(document.activeElement).toBe(field)
  // The one event is from `field.focus()` above. Those raised during the change are stopped at the
  // window, before they reach the field.
  expect(events).toEqual(['focus'])
})

test('a field beside the editor keeps the focus while the text with the caret is drawn again', () => {
  const field = document.body.appendChild(document.createElement('input'))
  textAt(0).setCursor(3, 3)
  field.focus()
  kivo.invalidateImageCache()
  expect(document.activeElement).toBe(field)
  // The caret was kept at offset 3 while the field had the focus.
  kivo.focus()
  expect(textWithCaret(kivo)).toBe('fir|st text\nsecond line')
})

/*
 * Runs `followCaret` in a real browser, on a document much longer than its view, and reads
 * positions off the screen. Each test gets a fresh editor with the same text, moves the caret by
 * keys, pointer or engine calls, and then checks either that the view has followed or that it has
 * stayed. Scrolling takes several frames, so a test that expects movement polls for it, while one
 * that expects rest mostly waits a fixed time before it looks.
 */
import 'kivo/style.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { emitter } from '../../bus'
import { caretPlace } from '../../services/documentView/caret'
import { createDocumentState, useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { beginPage } from '../../testing/fakeMain'
import { followCaret } from './followCaret'
import { RenderedEditor } from './renderedEditor'

const HEIGHT = 400
/** How near the caret comes to the upper and lower edge. */
const EDGE = 100

let editor: RenderedEditor

beforeEach(() => {
  beginPage()
  const text = Array.from({ length: 40 }, (_, line) => `line ${line}\n`)
  const markdown = text.toSpliced(30, 0, '| a | b |\n| --- | --- |\n| c | d |\n').join('\n')
  useEditorStore().UPDATE_CURRENT_FILE(createDocumentState({ markdown }, 'a'))
  const host = document.body.appendChild(document.createElement('div'))
  // The box begins at the top of the window, so a `top` from `getBoundingClientRect` is also a
  // distance from the upper edge of the view.
  host.style.cssText = `position: fixed; inset: 0 0 auto; height: ${HEIGHT}px; min-height: 0; overflow: auto`
  editor = new RenderedEditor(host, {})
  followCaret(editor)
})
afterEach(() => editor.destroy())

/**
 * Table cells are not among these: the text starts with 40 of them.
 */
const lines = () => [...editor.container.querySelectorAll<HTMLElement>('.pk-paragraph')]
const top = (line = -1) => lines().at(line)?.getBoundingClientRect().top

test('the line that is written stays in view, away from the edges', async () => {
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}{Enter}{Enter}')
  expect(lines()).toHaveLength(43)
  // A precision of -1 allows just under 5 pixels either way, so the line has to stop at about 400
  // - 100 = 300.
  await vi.waitFor(() => expect(top()).toBeCloseTo(HEIGHT - EDGE, -1), 60_000)
  // The caret would be held 100 pixels below the upper edge, but nothing can be scrolled above the
  // start, so 0 is the end of the way.
  await userEvent.keyboard('{Control>}{Home}{/Control}')
  await vi.waitFor(() => expect(editor.container.scrollTop).toBe(0), 60_000)
})

test.each([10, 30, 90])(
  'the end of %i headings that are pasted comes into view, however high they turn out to be',
  async (count) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', `start\n\n${'# Heading\n\n'.repeat(count)}end`)
    await userEvent.keyboard('{Control>}{End}{/Control}')
    // What stands above the caret may get its true height in the very frame in which it is followed.
    requestAnimationFrame(() => lines()[0]?.style.setProperty('margin-top', '-30px'))
    lines()
      .at(-1)
      ?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    await new Promise((resolve) => setTimeout(resolve, 300))
    await vi.waitFor(() => {
      // The caret may stand anywhere from 100 to 300 without being moved. The bounds of 95 and 305
      // leave room for whole-pixel scrolling.
      expect(caretPlace(editor.container)).toBeGreaterThan(EDGE - 5)
      expect(caretPlace(editor.container)).toBeLessThan(HEIGHT - EDGE + 5)
    }, 60_000)
  },
)

// The browser scrolls by whole pixels: by one of these margins the line ends up a little too low.
test.each([10, 10.5])('a key moves nothing in a line at the edge of the view (%f)', async (margin) => {
  await userEvent.keyboard('{Control>}{End}{/Control}')
  lines()[0]?.style.setProperty('margin-top', `${margin}px`)
  await userEvent.keyboard('a')
  await vi.waitFor(() => expect(top()).toBeCloseTo(HEIGHT - EDGE, -1), 60_000)
  // The first key's scrolling has to be over before frames are counted, or its frames would count
  // for the second key.
  await new Promise((resolve) => setTimeout(resolve, 500))
  const frames = vi.spyOn(window, 'requestAnimationFrame')
  await userEvent.keyboard('b')
  await new Promise((resolve) => setTimeout(resolve, 500))
  // The second key stays in the same paragraph. A caret at 300.5 is only 0.5 from its place of
  // 300, less than the 1 pixel that starts a new hold, so just the frame that measures it is
  // needed. A hold would go on asking for frames.
  expect(frames.mock.calls.length).toBeLessThan(5)
  frames.mockRestore()
})

test('in typewriter mode the line that is written stands on its line, also at the end', async () => {
  usePreferencesStore().typewriter = true
  // Without room below the text, the last line could not be scrolled up to the middle.
  editor.container.style.setProperty('--pk-room-below', '100vh')
  await userEvent.keyboard('{Control>}{End}{/Control}')
  await vi.waitFor(() => expect(top()).toBeCloseTo(HEIGHT / 2, -1), 60_000)
  await userEvent.keyboard('{Enter}more{Enter}')
  await vi.waitFor(() => expect(top()).toBeCloseTo(HEIGHT / 2, -1), 60_000)
})

test('a window that gets narrower and lower keeps the place', async () => {
  await page.viewport(900, 700)
  // Each paragraph has 120 words and wraps into more lines when the window narrows. All that
  // stands above paragraph 20 grows, and the scroll position has to make up for it.
  editor.engine.setContent(`${'many words '.repeat(60)}\n\n`.repeat(40))
  await expect.poll(() => lines().length).toBe(40)
  lines()[20]?.scrollIntoView()
  await new Promise((resolve) => setTimeout(resolve, 300))
  const place = top(20) ?? expect.fail()
  await page.viewport(500, 400)
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(top(20)).toBeCloseTo(place, -1)
})

test('a caret in view stays there when the view gets lower, and one out of view does not come back', async () => {
  const { container } = editor
  const rest = async () => {
    for (let frame = 0; frame < 20; frame += 1) await new Promise(requestAnimationFrame)
  }
  await userEvent.click(lines()[8] ?? expect.fail())
  await rest()
  // At this height the edge is a third of the view, 200 / 3 or about 67 pixels, so the caret is
  // brought to 133 at most.
  container.style.height = '200px'
  await rest()
  expect(top(8)).toBeLessThan(150)
  // Once the scrolling ends, the caret is found to be out of view, and the next change of size
  // must not fetch it back.
  container.scrollTop = 1000
  await rest()
  container.style.height = '150px'
  await rest()
  expect(container.scrollTop).toBe(1000)
})

test('what is undone in view stays there, wherever the caret is', async () => {
  const { engine, container } = editor
  await userEvent.click(lines()[0] ?? expect.fail())
  // The caret stays in the first line, far above the table that is removed and restored.
  const table = engine.editor.scrollPage?.find(30)
  table?.domNode.scrollIntoView()
  const { scrollTop } = container
  engine.transact(() => table?.remove())
  engine.undo()
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect([container.querySelector('table') !== null, container.scrollTop]).toEqual([true, scrollTop])
})

test('the caret is shown where it is led back to from what is undone', async () => {
  const { engine, container } = editor
  await userEvent.click(lines()[0] ?? expect.fail())
  const start = engine.getSelectionState()
  engine.replaceContent(`${engine.getMarkdown()}end\n`, start)
  await userEvent.keyboard('{Control>}{End}{/Control}')
  await vi.waitFor(() => expect(top()).toBeLessThan(HEIGHT))
  engine.undo()
  // There is no waiting here: the view has to be back near the start as soon as `undo` returns.
  expect(container.scrollTop).toBeLessThan(HEIGHT)
})

test('what is pointed at stays under the pointer until the next key', async () => {
  // The lowest line that is wholly in view stands closer to the lower edge than a written line
  // may.
  const last = lines().findLast((line) => line.getBoundingClientRect().bottom < HEIGHT)
  if (!last) throw new Error('No line is in view')
  await userEvent.click(last)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(editor.container.scrollTop).toBe(0)
  // The click put following to rest. A keydown ends that rest before the text changes, so the line
  // now moves up to about 300.
  await userEvent.keyboard('x')
  await vi.waitFor(() => expect(last.getBoundingClientRect().top).toBeCloseTo(HEIGHT - EDGE, -1), 60_000)
})

test.each([1, 100])('all that is selected, %i times as much, leaves the view where it is', async (times) => {
  const { engine, container } = editor
  engine.setContent(engine.getMarkdown().repeat(times), true)
  await userEvent.keyboard('{Control>}{End}{/Control}')
  await vi.waitFor(() => expect(container.scrollTop).toBeGreaterThan(times * 1000), 60_000)
  // The view follows the caret for some more frames.
  await userEvent.keyboard('{Control>}{Home}{/Control}')
  engine.selectAll()
  engine.selectAll()
  // `followCaret` answers this by resting and by ending a hold that is still under way, which
  // would otherwise go on scrolling.
  emitter.emit('selectAll')
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(container.scrollTop).toBe(0)
  // From here on it is extended.
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
  // Shift with an arrow moves the far end of the selection, which is at the end of the text, so
  // the view has to go there.
  await vi.waitFor(() => expect(container.scrollTop).toBeGreaterThan(times * 1000), 60_000)
})

test('emptied cells stay in view', async () => {
  // The last two of the four cells are "c" and "d". Dragging from one to the other selects cells,
  // and for those the page's own caret is no guide to follow.
  const [first, last] = [...editor.container.querySelectorAll('td')].slice(-2)
  if (!first || !last) throw new Error('There are no cells')
  first.scrollIntoView({ block: 'center' })
  await userEvent.dragAndDrop(first, last)
  const { scrollTop } = editor.container
  await userEvent.keyboard('{Delete}')
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect([last.textContent.trim(), editor.container.scrollTop]).toEqual(['', scrollTop])
})

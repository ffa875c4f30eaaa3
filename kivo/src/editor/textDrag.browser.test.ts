import type {} from '@vitest/browser-playwright'
import { afterEach, describe, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { Content } from '../block/base/content'
import { getNodeAndOffset } from '../selection/dom'
import { TestPage } from '../testing/press'
import { textWithCaret } from './testing'

let page: TestPage
afterEach(() => page.close())

type MouseEventType = 'mousePressed' | 'mouseMoved' | 'mouseReleased'

/** Sends a real mouse event to a point of the page. */
async function mouse(type: MouseEventType, x: number, y: number, { copies = false, buttons = 1 } = {}) {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect()
  const scale = frame.width / window.innerWidth
  await cdp().send('Input.dispatchMouseEvent', {
    type,
    x: frame.left + x * scale,
    y: frame.top + y * scale,
    button: buttons ? 'left' : 'none',
    buttons,
    clickCount: 1,
    modifiers: copies ? 2 : 0,
  })
}

/** Where the caret is seen at an offset into the text that holds `word`. */
function pointAt(word: string, offset: number): [x: number, y: number] {
  const blocks = [...(page.kivo.editor.scrollPage?.descendants() ?? [])]
  const content = blocks.find((block): block is Content => block.isContent() && block.text.includes(word))
  if (!content) throw new Error(`Nowhere stands ${word}`)
  const { node, offset: position } = getNodeAndOffset(content.domNode, content.text.indexOf(word) + offset)
  const range = document.createRange()
  range.setStart(node, position)
  const { left, top, height } = range.getBoundingClientRect()
  return [left, top + height / 2]
}

/** Drags what is selected in "ABCDE". */
async function drag(to: [x: number, y: number], options: { copies?: boolean } = {}): Promise<void> {
  const [x, y] = pointAt('ABCDE', 2)
  await mouse('mousePressed', x, y)
  await mouse('mouseMoved', x + 5, y, options)
  await mouse('mouseMoved', ...to, options)
  await mouse('mouseReleased', ...to, options)
}

describe('within its text', () => {
  test.each([
    ['moved to the start', 0, false, '|BC|ADE'],
    ['moved to the end', 5, false, 'ADE|BC|'],
    ['moved to where it is', 2, false, 'A|BC|DE'],
    ['copied behind itself', 3, true, 'ABC|BC|DE'],
    ['copied into itself', 2, true, 'A|BC|DE'],
  ])('%s', async (_, offset, copies, after) => {
    page = new TestPage('A|BC|DE')
    await drag(pointAt('ABCDE', offset), { copies })
    expect(textWithCaret(page.kivo)).toBe(after)
    const steps = page.kivo.getHistory().stack.undo.length
    expect(steps).toBe(after === 'A|BC|DE' ? 0 : 1)
    page.kivo.undo()
    expect(textWithCaret(page.kivo)).toBe('A|BC|DE')
    page.expectAllCanBeUndone()
  })
})

describe('into another text', () => {
  test.each([
    ['paragraph', 'Target', 'Target|BC|'],
    ['heading', '# Target #', '# Target|BC| #'],
    ['underlined heading', 'Target\n===', 'Target|BC|\n==='],
    ['item', '- Target', '- Target|BC|'],
    ['quote', '> Target', '> Target|BC|'],
    ['code', '```\nTarget\n```', '```\nTarget|BC|\n```'],
  ])('%s', async (_, target, after) => {
    page = new TestPage(`A|BC|DE\n\n${target}`)
    await drag(pointAt('Target', 6))
    expect(page.shown).toBe(`ADE\n\n${after}`)
    page.expectAllCanBeUndone()
  })

  test('lines are joined where there is only one', async () => {
    page = new TestPage('A|BC\nF|G\n\n# Target')
    const [x, y] = pointAt('BC', 1)
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x + 5, y)
    await mouse('mouseReleased', ...pointAt('Target', 6))
    expect(page.shown).toBe('AG\n\n# Target|BC<br>F|')
  })

  test('what is left behind becomes what it reads as', async () => {
    page = new TestPage('- |ABCDE|[ ] foo\n\nTarget')
    await drag(pointAt('Target', 0))
    expect(page.shown).toBe('- [ ] foo\n\n|ABCDE|Target')
    page.expectAllCanBeUndone()
  })
})

describe('a drag ends without a change', () => {
  const press = async () => {
    page = new TestPage('A|BC|DE\n\nTarget')
    const [x, y] = pointAt('ABCDE', 2)
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x + 20, y)
    expect(page.kivo.editor.textDrag?.isDragging).toBe(true)
  }
  const expectUnchanged = () => {
    expect(page.kivo.editor.textDrag?.isDragging).toBe(false)
    expect(page.shown).toBe('A|BC|DE\n\nTarget')
    expect(page.kivo.domNode.querySelector('.pk-text-drag-preview, .pk-text-drop-caret')).toBe(null)
  }

  test('with Escape', async () => {
    await press()
    await userEvent.keyboard('{Escape}')
    expectUnchanged()
    await mouse('mouseReleased', ...pointAt('Target', 3))
    expectUnchanged()
  })

  test('outside the text', async () => {
    await press()
    await mouse('mouseReleased', window.innerWidth - 2, window.innerHeight - 2)
    expectUnchanged()
  })

  test('outside the window', async () => {
    await press()
    await mouse('mouseMoved', ...pointAt('Target', 3), { buttons: 0 })
    expectUnchanged()
  })

  test('when another document is loaded', async () => {
    await press()
    page.kivo.setContent('new')
    await mouse('mouseReleased', ...pointAt('new', 1))
    expect(page.kivo.getMarkdown()).toBe('new\n')
  })
})

test('a click on selected text puts the caret there', async () => {
  page = new TestPage('A|BC|DE')
  const point = pointAt('ABCDE', 2)
  await mouse('mousePressed', ...point)
  await mouse('mouseReleased', ...point)
  expect(page.shown).toBe('AB|CDE')
})

/*
 * Tests code blocks in a real browser: colours that arrive later, search marks, long code that is
 * drawn only in part, and editing all the while. Most tests open fenced code, wait until an
 * expected token appears, then type or search and compare the text with what it should be.
 * Colouring runs asynchronously, so checks of tokens are retried, while checks of text are made at
 * once, as colours must not alter it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../../kivo'
import { openEditor, textWithCaret } from '../../../testing/editor'
import { ENDLESS_CODE } from '../../../testing/endlessCode'
import { offer } from '../../../testing/paste'
import { TestPage } from '../../../testing/press'
import { seededRandom } from '../../../testing/seededRandom'
import { closersIn } from '../../writing/writing'

/**
 * Repeats the check until it stops throwing, for up to a minute.
 */
const eventually = (check: () => void): Promise<void> => vi.waitFor(check, 60_000)

let kivo: Kivo
afterEach(() => kivo.destroy())

const fenced = (code: string, info = 'js'): string => `\`\`\`${info}\n${code}\n\`\`\`\n`
const manyLines = (count: number): string =>
  Array.from({ length: count }, (_, index) => `const line${index} = 'a' // ${index}`).join('\n')

/**
 * `tokens` queries anew on each call, because redrawing a line replaces its elements and a list
 * kept from before would be stale.
 */
function open(markdown: string): { element: HTMLElement; tokens: () => (string | null)[] } {
  kivo = openEditor(markdown)
  const element = kivo.editor.scrollPage?.firstChild?.content?.domNode
  if (!element) throw new Error('The first block has no text')
  return { element, tokens: () => [...element.querySelectorAll('.token')].map((token) => token.textContent) }
}

test('code gets its colours, and keeps them while somebody types', async () => {
  const { element, tokens } = open(fenced('let a /* b\nc */'))
  await eventually(() => expect(tokens()).toContain('let'))
  // The comment spans a line feed, and each line has elements of its own, so one comment gives two
  // tokens.
  expect(element.querySelectorAll('.token.comment')).toHaveLength(2)
  kivo.editor.scrollPage?.firstChild?.content?.setCursor(3, 3)
  await userEvent.keyboard(' x')
  await userEvent.keyboard('{Enter}')
  await eventually(() => expect(tokens()).toContain('let'))
  expect(textWithCaret(kivo)).toBe('let x\n| a /* b\nc */')
})

test('another language brings other colours', async () => {
  const { tokens } = open(fenced('def a(): return 1', 'py'))
  await eventually(() => expect(tokens()).toContain('def'))
  // Puts the caret behind `py` in the language field, so that two Backspaces empty it before
  // `text` is typed, a language that gets no colours.
  kivo.setSelection({
    kind: 'text',
    anchor: { path: [0, 'meta', 'lang'], offset: 2 },
    focus: { path: [0, 'meta', 'lang'], offset: 2 },
  })
  await userEvent.keyboard('{Backspace}{Backspace}text')
  await eventually(() => expect(tokens()).toEqual([]))
})

test.each(ENDLESS_CODE)(
  '%s that would take for ever stays plain, and holds up nobody',
  async (language, code) => {
    const { element, tokens } = open(fenced(code, language) + fenced('let a'))
    const [, other] = kivo.domNode.querySelectorAll('.pk-codeblock-content')
    // The second block has to get its colours although the first one cannot be finished. Only then
    // is the first one checked for having its full text and no tokens.
    await eventually(() => expect(other?.querySelector('.token')?.textContent).toBe('let'))
    expect([element.textContent, tokens()]).toEqual([code, []])
  },
)

test('matches of a search are marked across colours, and nowhere else', async () => {
  const { element, tokens } = open(fenced('let a = 1\nlet b'))
  await eventually(() => expect(tokens()).toContain('let'))
  // Offsets count through the line feed: 2 to 5 is `t a`, and 8 to 13 is `1`, the feed and `let`.
  // Both cross token borders, so each mark is made of several elements, which `marked` joins.
  kivo.editor.scrollPage?.firstChild?.content?.update(null, [
    { start: 2, end: 5, active: false },
    { start: 8, end: 13, active: true },
  ])
  const marked = (name: string): string =>
    [...element.querySelectorAll(`.${name}`)].map((mark) => mark.textContent).join('')
  expect([marked('pk-selection'), marked('pk-highlight'), element.textContent]).toEqual([
    't a',
    '1\nlet',
    'let a = 1\nlet b',
  ])
})

test('long code is coloured near the window only, and all of it can be edited', async () => {
  const code = manyLines(10_000)
  const { element, tokens } = open(fenced(code))
  await eventually(() => expect(tokens()).toContain('const'))
  // Every line has a `const`, so colouring all of them would give at least 10,000 tokens.
  expect(tokens().length).toBeLessThan(3000)
  const content = kivo.editor.scrollPage?.firstChild?.content
  const end = code.indexOf('line9000')
  content?.setCursor(end, end)
  // The caret was set far out of sight. Scrolling there makes the browser report that piece as
  // near, which gets it drawn and coloured.
  document.getSelection()?.focusNode?.parentElement?.scrollIntoView({ block: 'end' })
  await userEvent.keyboard('x{Enter}')
  await eventually(() => expect(tokens()).toContain('// 9000'))

  // Lines out of sight are plain text, so the element still holds the whole code.
  expect(element.textContent).toBe(`${code.slice(0, end)}x\n${code.slice(end)}`)
  expect(tokens().length).toBeLessThan(3000)
  kivo.undo()
  kivo.undo()
  expect(element.textContent).toBe(code)
})

test('what is typed behind many lines that were just pasted stays there', async () => {
  const { tokens } = open(fenced(''))
  kivo.editor.scrollPage?.firstChild?.content?.setCursor(0, 0, true)
  // The last line feed leaves an empty line behind the code, and the caret stands in it while
  // colours are drawn above.
  const code = `${manyLines(100)}\n`
  offer({ text: code })
  await eventually(() => expect(tokens()).toContain('// 99'))
  await userEvent.keyboard('x')
  expect(textWithCaret(kivo)).toBe(`${code}x|`)
})

/** Each line that is drawn has its number: one more than there are line feeds before it. */
function expectNumbersOfLines(code: Element): void {
  const before = document.createRange()
  for (const line of code.querySelectorAll('.pk-code-line')) {
    // The text before the third line has two line feeds and splits into three parts, which is its
    // number.
    before.setStart(code, 0)
    before.setEndBefore(line)
    expect(Number(line.getAttribute('line'))).toBe(before.toString().split('\n').length)
  }
}

/**
 * Keys listed twice, such as Enter and Backspace, are drawn twice as often.
 */
const KEYS = [
  ...['"a"', '"("', '"{"', '"`"', '"/*"', '" "', 'Enter', 'Enter', 'Tab', 'Shift+Tab'],
  ...['Backspace', 'Backspace', 'Delete', 'Delete', 'Control+Backspace', 'Control+Delete'],
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'PageDown', 'PageUp'],
  ...['Shift+ArrowUp', 'Shift+ArrowDown', 'Shift+ArrowLeft', 'Shift+PageDown', 'Shift+PageUp'],
  ...['<n に 日>', 'Control+z', 'Control+Shift+z'],
]

test.each([3, 58, 701, 9120])(
  'random keys %i leave long code as it should be',
  { timeout: 240_000 },
  async (seed) => {
    // The seed makes a run repeatable, so a failing sequence of keys can be played again.
    const random = seededRandom(seed)
    const lines = manyLines(170).split('\n')
    // With 20 lines to a piece, 59 and 99 are the last lines of one and 60 and 100 the first of
    // the next, so empty lines meet at both borders. The caret starts close to the second.
    lines[59] = lines[60] = lines[99] = lines[100] = ''
    lines[95] += '|'
    const page = new TestPage(fenced(lines.join('\n')))
    kivo = page.kivo
    const content = kivo.editor.scrollPage?.firstChild?.content
    const pressed: string[] = []
    try {
      for (let round = 0; round < 120; round++) {
        const keys = KEYS[Math.floor(random() * KEYS.length)] ?? ''
        // Some keys can leave the code block; the caret then goes back into it, so that later
        // rounds still test code.
        if (kivo.editor.activeContentBlock !== content) content?.setCursor(2000, 2000, true)
        // A bracket that is typed over takes along the closing one that nobody has typed.
        const hasClosers = content && closersIn(content).length > 0
        // Only the plain letter has a result that can be foretold without repeating the editor's
        // logic.
        const isKnown = keys === '"a"' && !(hasClosers && !content.getCursor()?.isCollapsed)
        // Replaces the caret, or the selection with both its marks: `b|e` and `b|cd|e` both become
        // `ba|e`.
        const typed = isKnown ? textWithCaret(kivo).replace(/\|([^|]*\|)?/, 'a|') : null
        pressed.push(keys)
        await page.press(keys)
        if (typed) expect(textWithCaret(kivo)).toBe(typed)
        if (content) expectNumbersOfLines(content.domNode)
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      // The last eight keys are usually what is needed to find the cause, and the first error is
      // kept as `cause`.
      throw new Error(`After ${pressed.slice(-8).join(' ')}: ${error}`, { cause: error })
    }
  },
)

/*
 * Drives formatted text in a real browser page and compares what the author would see, or the
 * Markdown that comes out. Each test opens its own `TestPage` from Markdown in which `|` stands
 * for the caret, acts on it with keys, clicks or direct calls, and reads `shown` or
 * `getMarkdown()`. The page lives in a variable that the tests share, so each test has to assign
 * it: the hook after each test runs its checks on that page and closes it.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import { isImageToken } from '../../inline/token'
import { MarkdownToState } from '../../state/markdownToState'
import { TestPage } from '../../testing/press'
import { Format } from './formattedText'

let page: TestPage
afterEach(() => {
  page.expectTreeShowsDocument()
  page.expectAllCanBeUndone()
  page.close()
})

/** The text that holds the caret. */
function text(): Format {
  const content = page.kivo.editor.activeContentBlock
  if (content instanceof Format) return content
  throw new Error('The caret is in no formatted text')
}

/**
 * Without a match nothing is clicked and only a frame passes, so a wrong selector shows up in the
 * expectations of the caller.
 */
async function click(selector: string): Promise<void> {
  const element = page.kivo.domNode.querySelector(selector)
  if (element) await userEvent.click(element)
  await new Promise(requestAnimationFrame)
}

test('a click on a formula selects its source, also when text before it has moved it', async () => {
  page = new TestPage('|a $x^2$ b')
  await page.press('"bc"')
  // The two typed letters have moved the source of the formula from 3–6 to 5–8, so offsets from
  // before the typing would select the wrong text.
  await click('.pk-math-render')
  expect(page.shown).toBe('bca $|x^2|$ b')
})

test('a formula that others wrote over several lines takes no more than one', () => {
  page = new TestPage('|a\n\n$$\nx\n$$ (1)')
  const [above, formula] = [...page.kivo.domNode.querySelectorAll('p')].map(
    ({ clientHeight }) => clientHeight,
  )
  expect(formula).toBe(above)
})

test('a click above a heading leaves its marks alone', async () => {
  page = new TestPage('## a\n\nb|')
  const { top } = page.kivo.domNode.querySelector('.pk-atx-heading')?.getBoundingClientRect() ?? { top: 0 }
  await userEvent.click(page.kivo.domNode, { position: { x: 100, y: top - 3 } })
  await page.press('"x"')
  expect(page.shown).toBe('## ax|\n\nb')
})

test('a click on a reference shows the footnote', async () => {
  page = new TestPage('|a[^1]\n\n[^1]: b', { footnote: true })
  const shown: unknown[] = []
  page.kivo.on('kivo-footnote-tool', (tool) => shown.push(tool.identifier, ...tool.footnotes.keys()))
  await click('.pk-inline-footnote-identifier')
  // The first is the identifier that was clicked, the second the only key of the footnotes sent
  // with it.
  expect(shown).toEqual(['1', '1'])
})

test('the picker follows the name of an emoji, and completes it', async () => {
  page = new TestPage(':smil|:')
  const names: string[] = []
  page.kivo.on('kivo-emoji-picker', ({ emojiText }: { emojiText: string }) => names.push(emojiText))
  await page.press('"e" Backspace')
  expect(names).toEqual(['smile', 'smil'])
  text().setEmoji('cat')
  expect(page.shown).toBe(':cat:|')
  await page.press('ArrowLeft ArrowRight')
  expect(names.at(-1)).toBe('')
})

test('an image keeps what an edit does not set', () => {
  page = new TestPage('|![its width here](b.png) <img src="c.png" data-x="a width b">')
  const content = text()
  const images = content.parse().filter((token) => isImageToken(token))
  // The last image goes first, because the ranges were parsed before any edit: the first image
  // grows from 24 to 50 characters, which would move the one behind it.
  for (const token of images.toReversed()) content.updateImage({ token, imageId: '' }, 'width', '9')
  page.kivo.flush()
  expect(page.kivo.getMarkdown()).toBe(
    '<img src="b.png" alt="its width here" width="9" /> ' +
      '<img src="c.png" data-x="a width b" width="9">\n',
  )
})

// A new width scales a height in plain numbers, 400×200 to 100×50, and drops other heights. Above
// a caption the tag breaks after `<img`, since a complete tag alone on its line would begin an
// HTML block in Markdown.
test.each([
  ['<img src="b.png" width="400" HEIGHT="200">', '<img src="b.png" width="100" height="50">'],
  ['<img height="50%" src="b.png">', '<img src="b.png" width="100">'],
  ['<img src="b.png" style="width:4in;height:2in" />', '<img src="b.png" width="100" />'],
  [
    '<img style="max-width: 9em; height: 2in" src="b.png">',
    '<img style="max-width: 9em;" src="b.png" width="100">',
  ],
  ['![a](b.png)\n*Figure*', '<img\nsrc="b.png" alt="a" width="100" />\n*Figure*'],
  ['- ![a](b.png)\n  *Figure*', '- <img\n  src="b.png" alt="a" width="100" />\n  *Figure*'],
])('%j is as wide as it is made, and read back as it was shown', (before, after) => {
  // Puts the caret before the first image, behind a list marker if there is one.
  page = new TestPage(before.replace(/(?=!?[<[])/, '|'))
  const content = text()
  const token = content.parse().find(isImageToken)
  if (token) content.updateImage({ token, imageId: '' }, 'width', '100')
  page.kivo.flush()
  expect(page.kivo.getMarkdown()).toBe(`${after}\n`)
  expect(new MarkdownToState().generate(after)).toEqual(page.kivo.getState())
})

test('references follow their definition while it is typed', async () => {
  page = new TestPage('see [a]\n\n|')
  const target = () => page.kivo.domNode.querySelector('a')?.getAttribute('href') ?? null
  await page.press('"[a]: b"')
  expect(target()).toBe('b')
  await page.press('"c"')
  expect(target()).toBe('bc')
  // This deletes the word `bc`, and a label without a destination defines nothing.
  await page.press('Control+Backspace')
  expect(target()).toBe(null)
})

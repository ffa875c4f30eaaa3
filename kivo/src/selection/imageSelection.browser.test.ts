/*
 * Checks in a real browser how a picture in the text is selected, and what keys, clicks and
 * commands then do with it. Each test begins with the same two paragraphs: a picture between two
 * letters, then an empty image and a picture within a link. Most click a picture, act, and compare
 * the text with its caret or the events that the editor has sent. The helpers read the shared
 * editor when they are called, so they work with the one that was opened last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Format } from '../block/content/formattedText'
import type { EngineEvent } from '../event/engineEvents'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret } from '../testing/editor'
import { take } from '../testing/paste'

/**
 * The picture is held in its own address, so loading it needs no network.
 */
const SOURCE = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>')}`
const PICTURE = `![p](${SOURCE})`

// Gives a click some area to hit. It is added once for all tests, and stays because the cleanup
// empties the body only, not the head.
document.head.appendChild(document.createElement('style')).textContent =
  '.pk-inline-image { display: inline-block; min-width: 60px; min-height: 30px }'

let kivo: Kivo
beforeEach(async () => {
  kivo = openEditor(`a${PICTURE}b\n\n![]() [${PICTURE}](http://a.b)`)
  // The empty image has no img element, so two are all there will be. They have to be there before
  // a test looks for them.
  await expect.poll(() => kivo.domNode.querySelectorAll('img').length).toBe(2)
})
afterEach(() => {
  kivo.destroy()
  document.body.replaceChildren()
})

const element = (selector: string): Element => {
  const found = kivo.domNode.querySelector(selector)
  if (!found) throw new Error(`Nothing matches ${selector}`)
  return found
}
const heard = (event: EngineEvent) => {
  const listener = vi.fn()
  kivo.on(event, listener)
  return listener
}

test('a click selects the picture, and again when its tools are gone', async () => {
  const changes = heard('selection-change')
  await userEvent.click(element('img'))
  const state = {
    kind: 'image',
    path: [0, 'text'],
    range: { start: 1, end: 1 + PICTURE.length },
    raw: PICTURE,
  }
  expect(kivo.getSelectionState()).toEqual(state)
  expect(element('.pk-inline-image').classList).toContain('pk-inline-image-selected')
  // The second click changes nothing in the state, but must still be announced, or tools that were
  // closed would not come back.
  const count = changes.mock.calls.length
  await userEvent.click(element('img'))
  expect(changes.mock.calls.length).toBeGreaterThan(count)
  expect(changes.mock.lastCall?.[0]).toMatchObject({ selection: state })
})

// An x behind a key shows where typing goes on. In the last row it replaces "a" and the picture,
// so a selection extended from a picture includes it.
test.each([
  ['{ArrowLeft}', `a|${PICTURE}b`],
  ['{ArrowRight}', `a${PICTURE}|b`],
  ['{Backspace}', 'a|b'],
  ['{Delete}x', 'ax|b'],
  ['{Enter}', 'a|b'],
  ['{Escape}x', `a${PICTURE}x|b`],
  ['{ArrowDown}x', `x|![]() [${PICTURE}](http://a.b)`],
  ['{Control>}{End}{/Control}x', `![]() [${PICTURE}](http://a.b)x|`],
  ['{Control>}{Shift>}{Home}{/Shift}{/Control}x', 'x|b'],
])('with a selected picture, %s gives %j', async (keys, expected) => {
  await userEvent.click(element('img'))
  await userEvent.keyboard(keys)
  expect(textWithCaret(kivo)).toBe(expected)
  expect(kivo.domNode.querySelector('.pk-inline-image-selected')).toBe(null)
})

// Both must remove the whole link; without its picture, an empty one would be left in the text.
test.each<[string, () => unknown]>([
  ['Backspace', () => userEvent.keyboard('{Backspace}')],
  ['a cut', () => take('cut')],
])('%s takes the link of a picture along', async (_, remove) => {
  await userEvent.click(element('a img, .pk-link img'))
  await remove()
  expect(textWithCaret(kivo)).toBe('![]() |')
})

test('a deleted picture comes back selected', async () => {
  await userEvent.click(element('img'))
  await userEvent.keyboard('{Backspace}')
  kivo.undo()
  expect(kivo.getSelectionState()).toMatchObject({ kind: 'image', raw: PICTURE })
  // Undoing draws the picture anew, so the mark of the selection is looked for in the page again.
  expect(element('.pk-inline-image-selected')).toBe(element('.pk-inline-image'))
})

test('Space shows the picture to the host, a click with Ctrl follows the link around it', async () => {
  const [preview, clicked] = [heard('preview-image'), heard('format-click')]
  await userEvent.click(element('img'))
  await userEvent.keyboard(' ')
  expect(preview).toHaveBeenCalledExactlyOnceWith({ data: SOURCE })
  // Typed as a letter, the space would have replaced the selected picture.
  expect(kivo.getMarkdown()).toContain(PICTURE)
  // The key is held down until it is let go below, so both clicks are made with it.
  await userEvent.keyboard('{Control>}')
  await userEvent.click(element('img'))
  await userEvent.click(element('.pk-link img'))
  await userEvent.keyboard('{/Control}')
  // Data without an href is compared as it is. The list has to match as a whole: the picture
  // within a link reports the link alone, and the plain click before reported nothing.
  expect(clicked.mock.calls.map(([{ formatType, data }]) => [formatType, data.href ?? data])).toEqual([
    ['image', SOURCE],
    ['link', 'http://a.b'],
  ])
})

test('a click on an empty image opens the tool for it', async () => {
  const opened = heard('kivo-image-selector')
  await userEvent.click(element('.pk-empty-image'))
  expect(opened.mock.lastCall?.[0]).toMatchObject({
    block: { text: expect.stringMatching(/^!\[\]/) },
    imageInfo: { token: { raw: '![]()', range: { start: 0, end: 5 } } },
  })
})

test('a click on an image that cannot be shown opens the tool beside it', async () => {
  const opened = heard('kivo-image-selector')
  kivo.replaceContent('a ![](data:image/png;base64,x)')
  kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(0, 0, true)
  // That the data is no picture turns out only once the browser has tried to load it.
  await expect.poll(() => kivo.domNode.querySelector('.pk-image-fail')).not.toBeNull()
  // Measured before the click, which may change what is drawn there.
  const { left, top } = element('.pk-image-fail').getBoundingClientRect()
  await userEvent.click(element('.pk-image-fail'))
  const { reference } = opened.mock.lastCall?.[0] ?? {}
  expect(reference.getBoundingClientRect()).toMatchObject({ left, top })
})

test('an image made of selected text opens it, too', async () => {
  const opened = heard('kivo-image-selector')
  const content = kivo.editor.scrollPage?.firstContentInDescendant()
  content?.setCursor(0, 1)
  if (content instanceof Format) content.format('image')
  await expect.poll(() => opened.mock.lastCall?.[0].imageInfo.token.raw).toBe('![a]()')
  // Nothing is clicked in between: the new image must have left the caret between its parentheses,
  // where the address is typed.
  await userEvent.keyboard('x.png')
  expect(content?.text).toMatch(/^!\[a\]\(x\.png\)/)
})

test('the picture stays selected for its tools, and for no click elsewhere', async () => {
  const tool = document.body.appendChild(document.createElement('div'))
  // With this class the input counts as one of the picture's tools; the button below has none, and
  // so is elsewhere.
  tool.className = 'pk-float-wrapper'
  const input = tool.appendChild(document.createElement('input'))
  const outside = document.body.appendChild(document.createElement('button'))
  outside.textContent = 'outside'
  await userEvent.click(element('img'))
  await userEvent.click(input)
  // In the text, these keys would replace the picture, show it or delete it. Here they belong to
  // the input.
  await userEvent.keyboard('x {Backspace}')
  expect(kivo.getSelectionState()?.kind).toBe('image')
  await userEvent.click(outside)
  expect(textWithCaret(kivo)).toBe(`a${PICTURE}|b`)
})

// Each row takes the editor out of use in another way. Afterwards the picture must not be selected
// any more, or the letter would replace it: the caret goes to the end of its range.
test.each([
  ['a dialog', () => kivo.blur(false, true)],
  ['the palette', () => kivo.blur(true, true)],
  [
    'reading mode',
    () => {
      kivo.setReadOnly(true)
      kivo.setReadOnly(false)
    },
  ],
])('after %s the next letter lands behind the picture that was selected', async (_, comeAndGo) => {
  await userEvent.click(element('img'))
  comeAndGo()
  kivo.focus()
  await userEvent.keyboard('x')
  expect(textWithCaret(kivo)).toBe(`a${PICTURE}x|b`)
})

test('a reader can select a picture, but no key changes it', async () => {
  const { length } = kivo.getMarkdown()
  kivo.setReadOnly(true)
  await userEvent.click(element('img'))
  await userEvent.keyboard('{Backspace}')
  expect(kivo.getMarkdown().length).toBe(length)
})

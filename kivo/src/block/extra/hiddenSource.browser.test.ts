/*
 * Checks in a real browser how the caret and selections move through blocks whose source is hidden
 * until the caret enters it. Each test opens an editor or a TestPage, sends real keys and compares
 * either the editor's selection or the page's text with the caret marked in it. Several tests type
 * a character at the end, because the place where it lands shows where the caret really is. Timing
 * matters here: some tests pause between the keys, others leave the page no time to be drawn.
 */
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import { openEditor } from '../../testing/editor'
import { frames } from '../../testing/mouse'
import { press, TestPage } from '../../testing/press'

test('up and down keep their column on the way through a source that shows itself only then', async () => {
  const kivo = openEditor('abcdefgh\n\n$$\nabcdefgh\nabcdefgh\n$$\n\nabcdefgh')
  const column = () => document.getSelection()?.getRangeAt(0).getBoundingClientRect().x ?? 0
  // Gives the index of the top-level block and the line within its text, counted from 1. Column 5
  // of the formula's second line is offset 14, which has one line break before it, so the result
  // is `[1, 2]`.
  const line = () => {
    const { block, offset } = kivo.editor.selection.getTextSelection()?.anchor ?? {}
    return [block?.outMostBlock?.path[0], block?.text.slice(0, offset).split('\n').length]
  }
  kivo.editor.scrollPage?.lastChild?.content?.setCursor(5, 5)
  const start = column()
  for (const [key, expected] of [
    ['ArrowUp', [1, 2]],
    ['ArrowUp', [1, 1]],
    ['ArrowUp', [0, 1]],
    ['ArrowDown', [1, 1]],
  ] as const) {
    await userEvent.keyboard(`{${key}}`)
    expect(line()).toEqual(expected)
    // A few pixels of tolerance are needed, since the caret can stand only between characters and
    // the source need not share the paragraph's font or indentation.
    expect(Math.abs(column() - start)).toBeLessThan(10)
  }
  kivo.destroy()
})

test('a selection grows line by line from a source that hides itself meanwhile', async () => {
  const kivo = openEditor('one\n\ntwo\n\nthree\n\n```sequence\na->b: four\n```')
  const source = kivo.editor.scrollPage?.lastChild?.content
  source?.setCursor(2, 2)
  // The focus climbs over the three paragraphs, from index 2 to 0, while the anchor must stay at
  // offset 2 of the source in which the selection began.
  for (const expected of [2, 1, 0]) {
    await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
    const { anchor, focus } = kivo.editor.selection.getTextSelection() ?? {}
    expect([focus?.path[0], anchor?.block, anchor?.offset]).toEqual([expected, source, 2])
  }
  kivo.destroy()
})

describe('a selection shrinks to a caret where it began, in a hidden source and beside one', () => {
  // Each row has the keys, the page before them and the page after them. The keys grow a selection
  // and take it back, so the typed character must stand exactly where the caret was at first.
  test.each([
    [
      'Shift+ArrowUp Shift+ArrowDown',
      '```js\nab\ncd\n```\n\n$$\nef¦\n$$\n\ng',
      '```js\nab\ncd\n```\n\n$$\nefに¦\n$$\n\ng',
    ],
    ['Shift+ArrowDown Shift+ArrowUp', '<p>\n¦ef</p>\n\ng', '<p>\nに¦ef</p>\n\ng'],
    [
      'Shift+ArrowDown Shift+ArrowUp',
      '```sequence\na->b: c\n¦b->a: d\n```\n\ng',
      '```sequence\na->b: c\nに¦b->a: d\n```\n\ng',
    ],
    [
      'Shift+ArrowUp Shift+ArrowDown',
      '```js\na->b: c\n```\n\n```sequence\na->b: c¦\n```',
      '```js\na->b: c\n```\n\n```sequence\na->b: cに¦\n```',
    ],
    ['Shift+ArrowDown Shift+ArrowUp', 'a¦\n\n$$\nef\n$$\n\ng', 'aに¦\n\n$$\nef\n$$\n\ng'],
    ['Shift+ArrowLeft Shift+ArrowRight', 'a\n\n$$\nef\n$$\n\n¦g', 'a\n\n$$\nef\n$$\n\nに¦g'],
    [
      'Shift+ArrowRight Shift+ArrowRight Shift+ArrowLeft Shift+ArrowLeft',
      'a¦\n\n<p>\nef</p>\n\ng',
      'aに¦\n\n<p>\nef</p>\n\ng',
    ],
  ])('%s in %j', async (keys, before, after) => {
    const page = new TestPage(before)
    // The input comes last, after a selection that has shrunk to nothing: if any of it were still
    // selected, the character would replace text and the result would differ.
    for (const key of [...keys.split(' '), '<n に>']) {
      // The page is drawn between the keys, as it is for everybody who types.
      await new Promise((resolve) => setTimeout(resolve, 100))
      await page.press(key)
    }
    expect(page.shown).toBe(after)
    page.close()
  })
})

test('an input method writes over a selection that begins in a hidden source', async () => {
  // The selection runs from offset 2 of the source into the paragraph below, so `c` and `d` both
  // go and only `ab` stays in front of the new character.
  expect(await press('Shift+ArrowDown <n に>', '$$\nab|c\n$$\n\nd')).toBe('$$\nabに|\n$$')
  expect(await press('Shift+ArrowDown <n に>', '```sequence\na|b\n```\n\nc')).toBe('```sequence\naに|\n```')
})

test('a letter lands at the caret that came from a selected source', async () => {
  const page = new TestPage('abc|\n\n<p>\nd\n</p>\n\ne')
  await page.press('Shift+ArrowRight ArrowUp')
  // The browser leads it to another line when it has laid out the source by then.
  const { shown } = page
  await page.press('"x"')
  // The expected text is made from the caret just read, so either line is accepted, as long as the
  // letter appears right there.
  expect(page.shown).toBe(shown.replace('|', 'x|'))
  page.close()
})

test.each([
  ['{Shift>}{ArrowDown}{/Shift}{ArrowUp}', '|abc\n\n<p>\nd\n</p>\n\ne', 'abc\n\n<p>\nd\n|</p>\n\ne'],
  ['{Shift>}{ArrowUp}{/Shift}{ArrowDown}', 'a\n\n$$\nb\ncd\n$$\n\n|e', 'a\n\n$$\n|b\ncd\n$$\n\ne'],
])('%s leads from a selection beyond a hidden source into it, however fast', async (keys, before, after) => {
  const page = new TestPage(before)
  // Both moves go out in one call, without the pauses used above, so the arrow has to work even if
  // the source has not been laid out yet.
  await userEvent.keyboard(keys)
  expect(page.shown).toBe(after)
  page.close()
})

test('a selection goes past a long hidden source about as fast as past a line', async () => {
  const html = `<div>\n${'<p>b</p>\n'.repeat(290)}</div>`
  // The focus is at the end of `d`. The first key takes it to `c`, past a plain line, and the
  // second takes it over the whole HTML block to `a`.
  const page = new TestPage(`¦a\n\n${html}\n\nc\n\nd¦`)
  const timeOfKey = async (): Promise<number> => {
    const start = performance.now()
    await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
    return performance.now() - start
  }
  await frames()
  const pastLine = await timeOfKey()
  await frames()
  // The limit is relative, so it suits slow machines too: if the plain line took 5 ms, the long
  // source may take up to 50 ms.
  expect(await timeOfKey()).toBeLessThan(10 * pastLine)
  expect(page.shown).toBe(`¦a¦\n\n${html}\n\nc\n\nd`)
  page.close()
})

/*
 * Types, composes and clicks in a real browser page and compares the resulting text, caret mark
 * included where it matters, with what is expected. The tests mostly build a page from a marked
 * text, act on it through key presses or the browser's debugging protocol, and close it again.
 * Compositions are left open on purpose, so that a shortcut, a click or a moved caret can
 * interrupt them.
 */
import { describe, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import '../assets/style.css'
import { press, TestPage } from '../testing/press'

test.each([
  ['"x"', '| x¦  | b   |'],
  // Like an emoji from a panel, this comes without the press of a key.
  ['"é"', '| é¦  | b   |'],
  ['Enter', '| a   | b   |'],
  ['<n に 日>', '| 日¦ | b   |'],
  ['Delete', '|     | b   |'],
])('%s over selected cells writes nowhere else', async (keys, row) => {
  const page = new TestPage('first¦\n\n| a | b |\n|--|--|\n| c | d |')
  const cell = { row: 0, column: 0 }
  page.kivo.setSelection({ kind: 'table', tablePath: [1], anchor: cell, focus: cell })
  await page.press(keys)
  // The first line is compared as well, since a letter that followed the browser's own caret would
  // land outside the table.
  expect(page.shown.split('\n').slice(0, 3)).toEqual(['first', '', row])
  page.close()
})

/**
 * Leaves the composition open with the caret behind both letters; the caller has to end it.
 */
const compose = () =>
  cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })

test("the browser's own shortcut for a format leaves what is composed where it is", async () => {
  const page = new TestPage('a|d')
  await compose()
  await userEvent.keyboard('{Control>}b{/Control}')
  // Accepting the composition replaces "ni". Had the shortcut ended it, those letters would still
  // stand beside the new one.
  await cdp().send('Input.insertText', { text: '你' })
  expect(page.shown).toBe('a你|d')
  page.close()
})

describe('a click elsewhere while an input method composes', () => {
  test.each(['other', '```\nother\n```'])('leaves what is composed in its text, above %j', async (below) => {
    const page = new TestPage(`one |\n\n${below}`)
    await compose()
    await userEvent.click([...page.kivo.domNode.querySelectorAll('.pk-content')].at(-1) ?? document.body)
    // The end of the composition may reach the editor later than the click returns, and x must not
    // be typed before it.
    await expect.poll(() => page.kivo.editor.isComposing).toBe(false)
    await userEvent.keyboard('x')
    expect(page.shown.replace('|', '')).toBe(`one ni\n\n${below.replace('other', 'otherx')}`)
    page.expectTreeShowsDocument()
    page.expectAllCanBeUndone()
    page.close()
  })

  test('leaves it in the language of a code block', async () => {
    const page = new TestPage('one|\n\n```a\n```')
    // Offset 1 is behind the "a" of the language, which is the first text of the code block, so
    // composing gives "ani".
    page.kivo.editor.scrollPage?.find(1)?.firstContentInDescendant()?.setCursor(1, 1, true)
    await compose()
    await userEvent.click(page.kivo.domNode.querySelector('.pk-content') ?? document.body)
    await expect.poll(() => page.kivo.getMarkdown()).toContain('```ani')
    page.close()
  })

  test('does not bring the end of the composition to the text that was clicked', async () => {
    const page = new TestPage('one |\n\nother')
    await compose()
    const [composed, clicked] = [0, 1].map((index) => page.kivo.editor.scrollPage?.find(index)?.content)
    document.getSelection()?.collapse(clicked?.domNode ?? null, 0)
    const heard: string[] = []
    // Records instead of handling: the list stays empty only if the event is kept from the text
    // that now has the caret.
    if (clicked) clicked.composeHandler = ({ type }) => heard.push(type)
    page.kivo.domNode.dispatchEvent(new CompositionEvent('compositionend', { data: 'ni', bubbles: true }))
    expect([composed?.text, clicked?.text, heard]).toEqual(['one ni', 'other', []])
    page.close()
  })
})

test('what is typed before the next frame goes where the caret has come, into a hidden source and out of it', async () => {
  for (const letter of 'éàüñø') {
    const page = new TestPage('<p>\na {} b</p>\n\n¦end')
    await new Promise(requestAnimationFrame)
    // Offset 7 lies between the braces: three characters of tag, the line break, "a", a space and
    // "{" come before it. No frame is awaited before typing, so the source may still be hidden.
    page.kivo.editor.scrollPage?.firstContentInDescendant()?.setCursor(7, 7)
    await userEvent.keyboard(letter)
    expect(page.shown).toBe(`<p>\na {${letter}¦} b</p>\n\nend`)
    await new Promise(requestAnimationFrame)
    page.kivo.editor.scrollPage?.lastContentInDescendant()?.setCursor(2, 2)
    await userEvent.keyboard(letter)
    expect(page.shown).toBe(`<p>\na {${letter}} b</p>\n\nen${letter}¦d`)
    page.close()
  }
})

test('the caret stays in view when Enter moves it below the window', async () => {
  const page = new TestPage(`${'a\n\n'.repeat(60)}b|`)
  // The letter gives the caret's range a box to measure; in an empty paragraph its rectangle could
  // be all zeros.
  await page.press('Enter Enter "c"')
  const caret = document.getSelection()?.getRangeAt(0).getBoundingClientRect()
  expect(caret?.top).toBeGreaterThan(0)
  expect(caret?.bottom).toBeLessThanOrEqual(window.innerHeight)
  page.close()
})

test('a long list is split at its empty item, and joined again by undoing it', async () => {
  const items = Array.from({ length: 120 }, (_, index) => `- ${index}`)
  const [before, after] = [items.slice(0, 60).join('\n'), items.slice(60).join('\n')]
  // Items 0 to 59 stay above and 60 to 119 below, with the empty item turned into a paragraph
  // between two lists.
  expect(await press('Enter', `${before}\n- |\n${after}`)).toBe(`${before}\n\n|\n\n${after}`)
})

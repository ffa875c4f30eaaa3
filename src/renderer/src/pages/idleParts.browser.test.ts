/*
 * Clicks on a heading while a text area has the focus: the focus stays only if the heading's text
 * cannot be selected and it takes no focus itself. The third case differs from the first by its
 * tabindex alone.
 */
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { keepFocusFromIdleParts } from './idleParts'

test.each([
  ['a title', '<h2 style="user-select: none">Title</h2>', true],
  ['a message that can be copied', '<h2>Title</h2>', false],
  ['a list', '<h2 tabindex="0" style="user-select: none">Title</h2>', false],
])('the keyboard is where it belongs after a click on %s', async (_, html, stays) => {
  onTestFinished(keepFocusFromIdleParts())
  const text = document.createElement('textarea')
  const part = document.createElement('div')
  part.innerHTML = html
  document.body.append(text, part)
  onTestFinished(() => document.body.replaceChildren())
  text.focus()
  await userEvent.click(part.querySelector('h2') ?? part)
  expect(document.activeElement === text).toBe(stays)
})

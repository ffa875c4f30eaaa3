/*
 * Opens message boxes in a real browser, presses keys and compares the answer with the expected
 * button index and checkbox state. The clock is a variable that the tests move themselves, so the
 * time between opening a box and a key press doesn't depend on the machine. A last group checks
 * the text colour that the base styles derive from an accent colour.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { DrawnMessage } from '../../overlay/drawn'
import { showMessageBox } from './messageBox'
import { followTyping } from './runningText'
import { baseStyles } from './theme'

const BOX: DrawnMessage = {
  type: 'warning',
  title: '',
  message: 'Save <b>changes</b>?',
  detail: '',
  buttons: ['Save', 'Discard', 'Cancel'],
  defaultButton: 0,
  cancelButton: 2,
  checkbox: { label: 'Do not ask again', checked: false },
  isAlone: false,
}

/** A hand types the next key sooner than a busy machine: only what is read lets time pass. */
let now = 0
vi.spyOn(performance, 'now').mockImplementation(() => now)

// On screen the buttons stand as Cancel, Discard, Save, with the focus on Save. Tab therefore
// wraps to the checkbox, the blank ticks it, and the next Tab reaches Cancel, which is index 2.
test.each([
  ['Enter chooses the default button', '{Enter}', { button: 0, checked: false }],
  ['Escape cancels', '{Escape}', { button: 2, checked: false }],
  ['arrows go from button to button', '{ArrowLeft}{Enter}', { button: 1, checked: false }],
  ['Tab stays in the box and goes from left to right', '{Tab} {Tab}{Enter}', { button: 2, checked: true }],
  ['Shift+Tab goes to the neighbour', '{Shift>}{Tab}{/Shift}{Enter}', { button: 1, checked: false }],
])('%s', async (_, keys, answer) => {
  const answered = showMessageBox(BOX, vi.fn())
  now += 600
  await userEvent.keyboard(keys)
  expect(await answered).toEqual(answer)
})

// The clock stands still here. A result of 2 shows that the Enter or blank before Escape has not
// pressed the focused Save button.
test.each([
  ['running text', 'e {Enter}{Tab} x{Enter}{Escape}', 2],
  ['a blank behind a command', '{Control>}w{/Control} {Escape}', 2],
  ['Enter behind a command', '{Control>}w{/Control}{Enter}', 0],
])('%s chooses button %s', async (_, keys, button) => {
  followTyping(window)
  const answered = showMessageBox(BOX, vi.fn())
  await userEvent.keyboard(keys)
  expect(await answered).toMatchObject({ button })
})

test.each([
  ['rgb(33, 181, 111)', 'lab(0 0 0)'],
  ['#ffe082', 'lab(0 0 0)'],
  ['#2563d9', 'lab(100 0 0)'],
])('the text on a button of the accent colour %s stands out', (accent, text) => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(baseStyles)
  document.adoptedStyleSheets = [sheet]
  const root = document.documentElement
  root.style.cssText = `--accent: ${accent}; color: var(--accent-text)`
  // Reading `color` gives the resolved value of `--accent-text`: black on the two light accents,
  // white on the dark blue.
  expect(getComputedStyle(root).color).toBe(text)
  root.removeAttribute('style')
  document.adoptedStyleSheets = []
})

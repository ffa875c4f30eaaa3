/*
 * Checks that Keys goes by a key's place when its character is Greek: Ctrl+π is prevented like
 * Ctrl+P, while Ctrl+ω passes like Ctrl+V.
 */
import { expect, test } from 'vitest'
import { Keys } from './keys'

test.each([
  ['v', 'KeyV', false],
  ['ω', 'KeyV', false],
  ['p', 'KeyP', true],
  ['π', 'KeyP', true],
])('Ctrl+%s is left to the page or kept from the browser', (key, code, isKept) => {
  new Keys(() => {})
  const field = document.body.appendChild(document.createElement('input'))
  const event = new KeyboardEvent('keydown', { key, code, ctrlKey: true, bubbles: true, cancelable: true })
  field.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(isKept)
  field.remove()
})

/*
 * Checks accelerator labels on Linux and on a Mac, including letter case, modifier order, the plus
 * key and empty input.
 */
import { expect, test } from 'vitest'
import { acceleratorLabel } from './accelerators'

test.each([
  ['CmdOrCtrl+Shift+P', 'Ctrl+Shift+P', '⇧⌘P'],
  ['shift+ctrl+plus', 'Ctrl+Shift++', '⌃⇧+'],
  ['Alt+F12', 'Alt+F12', '⌥F12'],
  ['', '', ''],
])('%s is shown as %s, and as %s on a Mac', (accelerator, elsewhere, mac) => {
  expect(acceleratorLabel(accelerator, 'linux')).toBe(elsewhere)
  expect(acceleratorLabel(accelerator, 'darwin')).toBe(mac)
})

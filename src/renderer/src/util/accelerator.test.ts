import { expect, test } from 'vitest'
import { acceleratorToLabel, createKivoShortcutResolvers } from './accelerator'

test.each([
  ['cmd+ctrl+shift+alt+c', '⌃⌥⇧⌘C', 'Ctrl+Alt+Shift+C'],
  ['Shift + CmdOrCtrl + p', '⇧⌘P', 'Ctrl+Shift+P'],
  ['Super+Alt+F12', '⌥⌘F12', 'Alt+Win+F12'],
  ['Command+Option+-', '⌥⌘-', 'Ctrl+Alt+-'],
  ['ctrl++', '⌃+', 'Ctrl++'],
  ['ctrl+Plus', '⌃+', 'Ctrl++'],
  ['+', '+', '+'],
  ['', '', ''],
])('"%s" reads %s on macOS and %s elsewhere', (accelerator, mac, other) => {
  expect([acceleratorToLabel(accelerator, true), acceleratorToLabel(accelerator, false)]).toEqual([
    mac,
    other,
  ])
})

test("the engine's hints follow the keybindings, and have no default", () => {
  const keys = new Map([['paragraph.heading-2', 'Ctrl+2']])
  const { format, front, paragraph } = createKivoShortcutResolvers((id) => keys.get(id), false)
  expect([paragraph('atx-heading 2'), front('atx-heading 2'), format('color')]).toEqual([
    'Ctrl+2',
    'Ctrl+2',
    '',
  ])
  keys.clear()
  expect(paragraph('atx-heading 2')).toBe('')
})

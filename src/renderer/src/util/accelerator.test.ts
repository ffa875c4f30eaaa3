/*
 * Checks how accelerators are written out on macOS and elsewhere, and that the engine's hints are
 * looked up in the current keybindings at each call.
 */
import { expect, test } from 'vitest'
import { acceleratorToLabel, createKivoShortcutResolvers } from './accelerator'

// The rows cover aliases in any case, spaces around the parts, a fixed order of modifiers, and the
// plus key, which is also the separator.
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
  const keys = new Map([
    ['paragraph.heading-2', 'Ctrl+2'],
    ['paragraph.code-fence', 'Ctrl+K'],
    ['format.highlight', 'Ctrl+H'],
    ['edit.duplicate', 'Ctrl+D'],
  ])
  const { format, front, paragraph } = createKivoShortcutResolvers((id) => keys.get(id), false)
  expect([paragraph('atx-heading 2'), paragraph('code-block')]).toEqual(['Ctrl+2', 'Ctrl+K'])
  expect([front('atx-heading 2'), front('duplicate')]).toEqual(['Ctrl+2', 'Ctrl+D'])
  expect([format('mark'), format('color')]).toEqual(['Ctrl+H', ''])
  // The resolvers were made before this, so an empty hint now proves that they keep no copy of the
  // bindings.
  keys.clear()
  expect(paragraph('atx-heading 2')).toBe('')
})

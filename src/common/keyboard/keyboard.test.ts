/*
 * Checks that written accelerators and simulated key presses meet in the same key event. Most
 * cases build a mapper with a fixed keymap, normalize a made-up press and compare the result with
 * a parsed accelerator through equalKeyEvents. The last test adds KeyboardLayout, which reads a
 * stubbed browser keymap and hands what it learns to the mapper.
 */
import { describe, expect, test, vi } from 'vitest'
import { acceleratorFromKeyEvent, type Platform, toKeyEvent } from './accelerator'
import { KeyboardLayout } from './keyboardLayout'
import { type KeyboardInput, KeyboardMapper } from './keyboardMapper'
import { equalKeyEvents, isValidKeyBinding } from './keyEvent'
import { type Keymap, US_KEYMAP } from './keymap'

const GERMAN: Keymap = {
  ...US_KEYMAP,
  Minus: { value: 'ß', withShift: '?', withAltGr: '\\' },
  KeyQ: { value: 'q', withShift: 'Q', withAltGr: '@' },
}
/**
 * The letters of KeyC are Cyrillic, though they look Latin, so a match with Ctrl+C cannot come
 * from comparing characters.
 */
const RUSSIAN: Keymap = { KeyA: { value: 'ф', withShift: 'Ф' }, KeyC: { value: 'с', withShift: 'С' } }

function press(code: string, key: string, modifiers = ''): KeyboardInput {
  // Modifiers are found as substrings, so their order is free. "graph" sets no flag of its own and
  // shows only through getModifierState, as AltGr does beside ctrl and alt in the Windows case.
  return {
    type: 'keydown',
    code,
    key,
    ctrlKey: modifiers.includes('ctrl'),
    altKey: modifiers.includes('alt'),
    shiftKey: modifiers.includes('shift'),
    metaKey: modifiers.includes('meta'),
    getModifierState: (name) => name === 'AltGraph' && modifiers.includes('graph'),
  }
}

function mapperFor(platform: Platform, keymap: Keymap = US_KEYMAP, name?: string): KeyboardMapper {
  const mapper = new KeyboardMapper(platform)
  mapper.setKeyboardLayout({ name }, keymap)
  return mapper
}

describe('accelerators', () => {
  // "Ctrl++" splits into "Ctrl" and two empty parts, and an empty text into one empty part; an
  // empty part is no key name, so both are invalid rather than without a key.
  test.each([
    ['Ctrl+Ctrl+A', 'linux', 'Duplicate modifier: Ctrl'],
    ['CmdOrCtrl+Ctrl+A', 'linux', 'Duplicate modifier: Ctrl'],
    ['Ctrl', 'linux', 'Missing key: Ctrl'],
    ['Ctrl++', 'linux', 'Invalid accelerator: Ctrl++'],
    ['A+B', 'linux', 'Invalid accelerator: A+B'],
    ['', 'linux', 'Invalid accelerator: '],
    ['Command+S', 'win32', 'Command requires macOS'],
    ['Option+S', 'linux', 'Option requires macOS'],
    ['Meta+A', 'darwin', 'Invalid accelerator: Meta+A'],
    ['constructor+A', 'linux', 'Invalid accelerator: constructor+A'],
  ] as const)('%s is refused on %s', (accelerator, platform, message) => {
    // An Error object makes the whole message count; a plain string would also match as a part of
    // a longer one.
    expect(() => toKeyEvent(accelerator, platform)).toThrow(new Error(message))
  })

  // "Command+A" does not parse on Linux and still has to equal "A+Command", so the comparison must
  // fall back on the words.
  test.each([
    ['Ctrl+Return', 'Ctrl+Enter', true],
    ['Ctrl+A', 'A+Ctrl', true],
    ['Ctrl+Plus', 'Ctrl+Shift+=', true],
    ['Ctrl+&', 'Ctrl+Shift+7', true],
    ['Ctrl+=', 'Ctrl+Shift+=', false],
    ['F2', 'Ctrl+F2', false],
    ['Ctrl++', 'Ctrl+Plus', false],
    ['', 'Ctrl+A', false],
    ['Command+A', 'A+Command', true],
  ])('%s and %s: %s', (a, b, equal) => {
    expect(mapperFor('linux').isEqualAccelerator(a, b)).toBe(equal)
  })

  test('are written so that they can be read again', () => {
    const event = toKeyEvent('Super+Shift+Plus', 'win32')
    expect(acceleratorFromKeyEvent(event, 'win32')).toBe('shift+super+plus')
  })
})

describe('a key press', () => {
  // Each row has a name, a mapper, a press, an accelerator and whether the two are equal.
  // Ctrl+Shift+7 matches "Ctrl+&" through its shifted key "&", but not "Ctrl+7", which has neither
  // Shift nor that character.
  test.each<[string, KeyboardMapper, KeyboardInput, string, boolean]>([
    ['Shift and a digit', mapperFor('linux'), press('Digit7', '&', 'ctrl shift'), 'Ctrl+Shift+7', true],
    ['its symbol', mapperFor('linux'), press('Digit7', '&', 'ctrl shift'), 'Ctrl+&', true],
    ['not the digit alone', mapperFor('linux'), press('Digit7', '7', 'ctrl shift'), 'Ctrl+7', false],
    ['German ?', mapperFor('linux', GERMAN), press('Minus', 'ß', 'ctrl shift'), 'Ctrl+?', true],
    ['Cyrillic beside a Latin keymap', mapperFor('linux'), press('KeyS', 'ы', 'ctrl'), 'Ctrl+S', true],
    ['Cyrillic', mapperFor('linux', RUSSIAN), press('KeyC', 'с', 'ctrl'), 'Ctrl+C', true],
    ['Option on macOS', mapperFor('darwin'), press('KeyP', 'π', 'meta alt'), 'Command+Option+P', true],
    [
      'QWERTY while Command is held',
      mapperFor('darwin', { KeyC: { value: 'j' } }, 'com.apple.keylayout.DVORAK-QWERTYCMD'),
      press('KeyC', 'j', 'meta'),
      'Command+C',
      true,
    ],
    [
      'a dead key',
      mapperFor('win32', { KeyX: { value: '^' } }),
      press('KeyX', 'Dead', 'ctrl'),
      'Ctrl+^',
      true,
    ],
    ['Turkish without a dot', mapperFor('linux'), press('KeyI', 'ı', 'ctrl'), 'Ctrl+I', true],
    ['and with one', mapperFor('linux'), press('Quote', 'İ', 'ctrl shift'), 'Ctrl+Shift+I', true],
    ['a named key', mapperFor('linux'), press('PageDown', 'PageDown', 'ctrl'), 'Ctrl+PageDown', true],
  ])('%s', (_, mapper, input, accelerator, equal) => {
    const event = mapper.normalize(input)
    // A press that normalizes to null fails even a row that expects false, because null is not
    // false. Such a row therefore needs a real event that differs.
    expect(event && equalKeyEvents(toKeyEvent(accelerator, mapper.platform), event)).toBe(equal)
  })

  test.each([
    ['AltGr on Windows', mapperFor('win32', GERMAN), press('KeyQ', '@', 'ctrl alt graph')],
    ['Option on macOS', mapperFor('darwin', GERMAN), press('KeyL', '@', 'alt')],
    ['Shift alone', mapperFor('linux'), press('Digit7', '&', 'shift')],
    ['a modifier alone', mapperFor('linux'), press('ControlLeft', 'Control', 'ctrl')],
  ])('that only types a character is no shortcut: %s', (_, mapper, input) => {
    // isValidKeyBinding accepts a character with any modifier flag, so for the first three presses
    // the mapper must drop the flags that only helped to type it, or return no usable key.
    expect(isValidKeyBinding(mapper.normalize(input))).toBe(false)
  })
})

test('a digit that needs Shift is known from the press itself', async () => {
  // The browser reports only the unshifted "é"; that Shift gives "2" on this key is what the press
  // has to teach.
  const french = async () => new Map([['Digit2', 'é']])
  vi.stubGlobal('navigator', { keyboard: { getLayoutMap: french } })
  const mapper = mapperFor('linux')
  const use = vi.fn((_, keymap: Keymap) => mapper.setKeyboardLayout(null, keymap))
  const layout = new KeyboardLayout('linux', use)
  // The constructor starts the reading but does not wait for it. Before "é" arrives, the key still
  // counts as a US "2", and learn would ignore the press as one whose character leaves Shift out.
  // The minute is a limit, not a delay.
  await vi.waitFor(() => expect(use).toHaveBeenCalled(), 60_000)
  vi.unstubAllGlobals()
  const input = press('Digit2', '2', 'ctrl alt shift')
  // Has to come before normalize: it stores "2" as the shifted character and passes the new keymap
  // to the mapper through the callback. The press then equals "Ctrl+Alt+2", although that names no
  // Shift.
  layout.learn(input)
  const pressed = mapper.normalize(input)
  expect(pressed && equalKeyEvents(toKeyEvent('Ctrl+Alt+2', 'linux'), pressed)).toBe(true)
})

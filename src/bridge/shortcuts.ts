import type { PageShortcut } from '#common/channels/keyboard'
import type { Platform } from '#common/keyboard/accelerator'
import { KeyboardLayout } from '#common/keyboard/keyboardLayout'
import { isCompositionEvent, KeyboardMapper } from '#common/keyboard/keyboardMapper'
import { equalKeyEvents, isValidKeyBinding, type KeyEvent } from '#common/keyboard/keyEvent'
import type { ShellConnection } from './connection'

/**
 * Takes the window's shortcuts from its page. The listener stands before any of the page's own, and a match never reaches
 * them or the browser. Keys that follow a shortcut wait until it has acted.
 */
export function watchShortcuts(shell: ShellConnection, platform: Platform): void {
  const mapper = new KeyboardMapper(platform)
  const layout = new KeyboardLayout(platform, (info, keymap) => {
    mapper.setKeyboardLayout(info, keymap)
    shell.send('lv::shortcuts::keyboard-layout', info, keymap)
  })
  let shortcuts: readonly PageShortcut[] = []
  shell.on('lv::shortcuts::changed', (changed: readonly PageShortcut[]) => {
    shortcuts = changed
  })

  window.addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted || isTyping(event)) return
      layout.learn(event)
      const pressed = mapper.normalize(event)
      if (!isValidKeyBinding(pressed)) return
      const shortcutOf = (keys: KeyEvent) =>
        shortcuts.find((candidate) => equalKeyEvents(candidate.event, keys))
      // On some keyboards a digit needs Shift, but its key is known by it.
      const [, digit = pressed.key] = /^Digit(\d)$/.exec(event.code) ?? []
      const shortcut = shortcutOf(pressed) ?? shortcutOf({ ...pressed, key: digit })
      if (!shortcut) return
      event.preventDefault()
      event.stopImmediatePropagation()
      shell.holdKeys(shell.request('lv::shortcuts::pressed', shortcut.id))
    },
    { capture: true },
  )
  shell.send('lv::shortcuts::request')
}

/** Keys of an input method, letters without a modifier, and keys that the system has no name for. */
function isTyping(event: KeyboardEvent): boolean {
  if (isCompositionEvent(event)) return true
  const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event
  const isLetter = key.length === 1 && code.startsWith('Key')
  if (isLetter && !ctrlKey && !altKey && !shiftKey && !metaKey) return true
  return key === 'Unidentified' && code !== 'Dead' && code !== 'IntlRo'
}

import type { Platform } from '../common/keyboard/accelerator'
import { KeyboardMapper } from '../common/keyboard/keyboardMapper'
import { equalKeyEvents, isValidKeyBinding } from '../common/keyboard/keyEvent'
import { type PageShortcut, SHORTCUT_CHANNELS } from '../common/keyboard/pageShortcuts'
import type { ShellConnection } from './connection'
import { KeyboardLayout } from './keyboardLayout'

/**
 * Takes the window's shortcuts from its page. The listener stands before any of the page's own, and a match never reaches
 * them or the browser.
 */
export function watchShortcuts(shell: ShellConnection, platform: Platform): void {
  const mapper = new KeyboardMapper(platform)
  const layout = new KeyboardLayout((info, keymap) => {
    mapper.setKeyboardLayout(info, keymap)
    shell.send(SHORTCUT_CHANNELS.layout, info, keymap)
  })
  let shortcuts: readonly PageShortcut[] = []
  shell.on(SHORTCUT_CHANNELS.changed, (changed: readonly PageShortcut[]) => {
    shortcuts = changed
  })

  window.addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted || isTyping(event)) return
      layout.learn(event)
      const pressed = mapper.normalize(event)
      if (!isValidKeyBinding(pressed)) return
      const shortcut = shortcuts.find((candidate) => equalKeyEvents(candidate.event, pressed))
      if (!shortcut) return
      event.preventDefault()
      event.stopImmediatePropagation()
      shell.send(SHORTCUT_CHANNELS.pressed, shortcut.id)
    },
    { capture: true },
  )
  shell.send(SHORTCUT_CHANNELS.request)
}

/** Keys of an input method, and keys that the system has no name for. */
function isTyping({ isComposing, key, code, keyCode }: KeyboardEvent): boolean {
  if (isComposing || (keyCode === 229 && key !== 'Dead')) return true
  return key === 'Unidentified' && code !== 'Dead' && code !== 'IntlRo'
}

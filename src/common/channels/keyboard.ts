import type { CommandId } from '../commands'
import type { LayoutInfo } from '../keyboard/keyboardMapper'
import type { KeyEvent } from '../keyboard/keyEvent'
import type { Keymap } from '../keyboard/keymap'

export interface Requests {
  /** The reply follows whatever the shortcut pushes to the page. */
  'lv::shortcuts::pressed'(id: number): void
  'lv::keybinding-get-keyboard-info'(): KeyboardInfo
  'lv::keybinding-get-pref-keybindings'(): {
    readonly defaultKeybindings: KeybindingMap
    readonly userKeybindings: KeybindingMap
    /** The user's file could not be taken over; the next save keeps a copy of it. */
    readonly isFileDamaged: boolean
  }
  /** False when they could not be written. */
  'lv::keybinding-save-user-keybindings'(userKeybindings: KeybindingMap): boolean
}

export interface Messages {
  /** The reply is the push "lv::keybindings-response". */
  'lv::request-keybindings'(): void
  'lv::open-keybindings-config'(): void
  'lv::keybinding-debug-dump-keyboard-info'(): void
  /** A bridge has started and needs its window's shortcuts. */
  'lv::shortcuts::request'(): void
  /** The keyboard's layout, as far as the page can tell. */
  'lv::shortcuts::keyboard-layout'(layout: LayoutInfo, keymap: Keymap): void
}

export interface Pushes {
  /** The accelerators in force, by command id. */
  'lv::keybindings-response'(keys: Readonly<Record<string, string>>): void
  /** All shortcuts of the window, in the order in which they are tried. */
  'lv::shortcuts::changed'(shortcuts: readonly PageShortcut[]): void
}

/** Command id to accelerator, in the order of the platform's table; the empty text means no key. */
export type KeybindingMap = ReadonlyMap<CommandId, string>

export interface KeyboardInfo {
  readonly layout: LayoutInfo
  readonly keymap: Keymap
}

/** Shortcuts are matched in the page, since only there can a key be withheld in time. It reports the `id`. */
export interface PageShortcut {
  readonly id: number
  readonly event: KeyEvent
}

import type { PageSettings, ShortcutKeys } from '../transport/pageReports'
import type { KeyPress } from '../windows'
import { afterPage } from './afterPage'
import type { Report } from './index'

const IS_WINDOWS = navigator.platform.startsWith('Win')
const IS_MAC = navigator.platform.startsWith('Mac')

/** What a key does to text while Ctrl (Command on macOS) is held; everything else with it is a command of the browser. */
const EDITING = /^([acvx]|arrow\w+|home|end|backspace|delete|insert|enter| )$/i
const EDITING_WITH_SHIFT = /^(v|arrow\w+|home|end|backspace|enter| )$/i

/** Takes the application's shortcuts out of the key presses, and keeps the browser's own from doing anything. */
export class Keys {
  readonly #report: Report
  #shortcuts: readonly ShortcutKeys[] = []
  #revision = 0
  #reportsKeys = false
  #suspensions = 0

  constructor(report: Report) {
    this.#report = report
    window.addEventListener('keydown', (event) => this.#press(event), true)
    afterPage('keydown', (event) => event.preventDefault(), isBrowserCommand)
    // The release of Alt alone would open the browser's menu.
    window.addEventListener('keyup', (event) => event.key === 'Alt' && event.preventDefault(), true)
  }

  use({ shortcuts, revision, reportsKeys }: PageSettings): void {
    this.#shortcuts = shortcuts
    this.#revision = revision
    this.#reportsKeys = reportsKeys
  }

  suspend(): () => void {
    this.#suspensions++
    let ended = false
    return () => {
      if (!ended) this.#suspensions--
      ended = true
    }
  }

  #press(event: KeyboardEvent): void {
    // A key event without a key carries an editing command of the main side.
    if (event.isTrusted && !event.key && !event.code) {
      event.stopImmediatePropagation()
      return
    }
    if (event.isComposing || event.keyCode === 229) return
    const index = this.#suspensions > 0 ? -1 : this.#shortcuts.findIndex((keys) => matches(keys, event))
    const shortcut = this.#shortcuts[index]
    if (shortcut) {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!event.repeat || shortcut.repeat !== false) {
        this.#report('shortcut', this.#revision, index, describe(event))
      }
      return
    }
    if (this.#reportsKeys) this.#report('keyPress', describe(event))
  }
}

function describe(event: KeyboardEvent): KeyPress {
  const { key, code, ctrlKey, altKey, shiftKey, metaKey, repeat, isComposing } = event
  return {
    type: 'keydown',
    key,
    code,
    ctrlKey,
    altKey,
    shiftKey,
    metaKey,
    repeat,
    isComposing,
    altGraph: event.getModifierState('AltGraph'),
    numLock: event.getModifierState('NumLock'),
  }
}

function matches(shortcut: ShortcutKeys, event: KeyboardEvent): boolean {
  const { ctrl, alt } = modifiersOf(event)
  return (
    (shortcut.ctrl ?? false) === ctrl &&
    (shortcut.alt ?? false) === alt &&
    (shortcut.shift ?? false) === event.shiftKey &&
    (shortcut.meta ?? false) === event.metaKey &&
    (shortcut.key !== undefined || shortcut.code !== undefined) &&
    (shortcut.key === undefined || shortcut.key.toLowerCase() === event.key.toLowerCase()) &&
    (shortcut.code === undefined || shortcut.code === event.code)
  )
}

/**
 * AltGr alone types characters. Windows reports it as Ctrl with Alt; elsewhere it stands for Alt once another modifier
 * makes the press a shortcut.
 */
function modifiersOf(event: KeyboardEvent): { ctrl: boolean; alt: boolean } {
  if (!event.getModifierState('AltGraph')) return { ctrl: event.ctrlKey, alt: event.altKey }
  if (IS_WINDOWS) return { ctrl: false, alt: false }
  return { ctrl: event.ctrlKey, alt: event.ctrlKey || event.metaKey || event.altKey }
}

/** A key without a Latin letter, as on a Greek keyboard, stands for that of its place. */
const letterOf = ({ key, code }: KeyboardEvent): string => (key > '~' ? code.replace('Key', '') : key)

function isBrowserCommand(event: KeyboardEvent): boolean {
  const { shiftKey } = event
  const key = letterOf(event)
  const { ctrl, alt } = modifiersOf(event)
  // It opens the context menu.
  if (key === 'F10' && shiftKey) return false
  if (/^F\d+$/.test(key) || key.startsWith('Browser') || (key === 'Escape' && shiftKey)) return true
  if (IS_MAC ? event.metaKey : ctrl) {
    if (alt) return true
    // A form field has no other undo than the browser's; everything else belongs to the application.
    if (/^[zy]$/i.test(key) && isFormField(event.composedPath()[0])) return false
    return !(shiftKey ? EDITING_WITH_SHIFT : EDITING).test(key)
  }
  return alt && !IS_MAC && !/^\d$/.test(key)
}

function isFormField(target: EventTarget | undefined): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
}

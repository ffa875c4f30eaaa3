import { acceleratorFromKeyEvent, haveSameWords, type Platform, parse } from './accelerator'
import { equalKeyEvents, isValidKeyBinding, type KeyEvent } from './keyEvent'
import { type Keymap, type KeymapEntry, US_KEYMAP } from './keymap'

/** What the mapper reads of a key press. A page's own key events fit. */
export interface KeyboardInput {
  readonly type: string
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
  getModifierState(name: string): boolean
}

export interface LayoutInfo {
  readonly name?: string
  readonly layout?: string
  readonly id?: string
}

const KEY_NAMES: Readonly<Record<string, string>> = { Space: 'space', Backspace: 'backspace' }

const NAMES_OF_KEYS: Readonly<Record<string, string>> = {
  Control: 'ctrl',
  Meta: 'cmd',
  ArrowDown: 'down',
  ArrowUp: 'up',
  ArrowLeft: 'left',
  ArrowRight: 'right',
}

const MODIFIER_KEYS = new Set(['ctrl', 'alt', 'shift', 'cmd', 'super'])

const isAscii = (text: string) => text.length === 1 && text.charCodeAt(0) <= 127
const isLatin = (text: string) => text.length === 1 && text.charCodeAt(0) <= 591
const isUncased = (text: string) => text.length === 1 && text.toUpperCase() === text.toLowerCase()
const symbolShortcutKey = (base: string, shifted: string) => (isUncased(base) ? base : shifted)

/** Turns key presses on any keyboard layout into the combinations that accelerators name. */
export class KeyboardMapper {
  keymap: Keymap = US_KEYMAP
  layoutName = 'us-default'

  constructor(readonly platform: Platform) {}

  setKeyboardLayout(layout: LayoutInfo | null, keymap: Keymap | null): void {
    this.keymap = keymap && Object.keys(keymap).length > 0 ? keymap : US_KEYMAP
    this.layoutName = layout?.name || layout?.layout || layout?.id || 'us-default'
  }

  /** The combination of a key press; null for any other input. */
  normalize(input: KeyboardInput): KeyEvent | null {
    if (input.type !== 'keydown') return null
    const { code, shiftKey, metaKey } = input
    let entry = this.keymap[code]
    let key = this.#keyOf(input, entry)
    let ctrl = input.ctrlKey
    let alt = input.altKey

    const isNamed = key.length > 1
    if (isNamed) {
      key = NAMES_OF_KEYS[key] ?? key.toLowerCase()
      if (this.platform === 'win32' && key === 'altgraph') key = 'alt'
    } else {
      key = shiftKey ? key.toUpperCase() : key.toLowerCase()
      ;({ key, ctrl, alt } = this.#withoutTypingModifiers(input, entry, { key, ctrl, alt }))
    }

    // Where a Latin layout is installed beside the active one, the browser reports that one's keymap.
    const isOtherScript = (ctrl || alt || metaKey) && /^\p{L}$/u.test(key) && !isLatin(key)
    if (
      (!isNamed && !this.#isLatinLayout()) ||
      isOtherScript ||
      (metaKey && this.#switchesToQwertyWithCommand())
    ) {
      entry = US_KEYMAP[code]
      key = (shiftKey ? entry?.withShift : entry?.value) ?? key
    }

    let shiftedKey: string | undefined
    const { value: base, withShift: shifted } = entry ?? {}
    if (shiftKey && (ctrl || metaKey) && base && shifted && base !== shifted && isUncased(shifted)) {
      if (key === base || key === shifted || input.key === base) {
        key = symbolShortcutKey(base, shifted)
        shiftedKey = shifted
      }
    }

    const isShiftedLetter = isLatin(key) && !isUncased(key) && key === key.toUpperCase()
    return {
      key: MODIFIER_KEYS.has(key) ? null : key,
      ...(shiftedKey === undefined ? {} : { shiftedKey }),
      ctrl: ctrl || key === 'ctrl',
      alt: alt || key === 'alt',
      meta: metaKey || key === 'cmd' || key === 'super',
      shift: key === 'shift' || (shiftKey && (isNamed || ctrl || metaKey || isShiftedLetter)),
    }
  }

  /**
   * An accelerator may name a symbol that needs Shift, such as "Ctrl+?": the combination that the user really presses
   * on the active layout.
   */
  normalizeBinding(event: KeyEvent): KeyEvent {
    if (!event.key || event.shift || !(event.ctrl || event.meta)) return event
    for (const { value, withShift } of Object.values(this.keymap).map((entry) => entry ?? {})) {
      if (value && withShift === event.key && withShift !== value && isUncased(withShift)) {
        return { ...event, key: symbolShortcutKey(value, withShift), shift: true }
      }
    }
    return event
  }

  /** Whether two accelerators name the same combination here. Never fails. */
  isEqualAccelerator(a: string, b: string): boolean {
    const [first, second] = [parse(a, this.platform), parse(b, this.platform)]
    if (!first || !second) return haveSameWords(a, b, this.platform)
    return equalKeyEvents(this.normalizeBinding(first), this.normalizeBinding(second))
  }

  /** A key press as the accelerator that names it, and whether a command may be bound to it. */
  getAcceleratorFromKeyboardEvent(input: KeyboardInput): { accelerator: string; isValid: boolean } {
    const event = this.normalize(input)
    return { accelerator: acceleratorFromKeyEvent(event, this.platform), isValid: isValidKeyBinding(event) }
  }

  /** The key's own name, whatever the layout made of the press. */
  #keyOf(input: KeyboardInput, entry: KeymapEntry | undefined): string {
    const { code, ctrlKey } = input
    const numpadDigit = /^Numpad(\d)$/.exec(code)
    if (numpadDigit) return `num${numpadDigit[1]}`
    const name = KEY_NAMES[code]
    if (name) return name
    if (this.platform === 'linux') {
      if (code === 'NumpadDecimal' && !input.getModifierState('NumLock')) return 'delete'
      if (code === 'IntlRo' && input.key === 'Unidentified' && ctrlKey) return '/'
    } else if (input.key === 'Dead' && entry) {
      return livingKey(input, entry) ?? input.key
    }
    return input.key
  }

  /** Takes out the modifiers that only served to type the character: AltGr, or Option on macOS. */
  #withoutTypingModifiers(
    input: KeyboardInput,
    entry: KeymapEntry | undefined,
    typed: { key: string; ctrl: boolean; alt: boolean },
  ): { key: string; ctrl: boolean; alt: boolean } {
    const { key, ctrl, alt } = typed
    const { code, metaKey } = input
    const altGraph = input.getModifierState('AltGraph')
    if (!altGraph && !(this.platform === 'darwin' && alt)) return typed
    const base = input.shiftKey ? entry?.withShift : entry?.value
    if (this.platform === 'linux') {
      return base && (ctrl || alt || metaKey) ? { key: base, ctrl, alt: altGraph } : typed
    }
    if (!code) return typed
    const isShortcut = metaKey || (this.platform === 'darwin' && ctrl)
    if (base && (isShortcut || !isAscii(key))) return { key: base, ctrl, alt }
    if (key === base) return typed
    return this.platform === 'darwin' ? { key, ctrl, alt: false } : { key, ctrl: false, alt: false }
  }

  #isLatinLayout(): boolean {
    return ['KeyA', 'KeyS', 'KeyD', 'KeyF'].every((code) => {
      const value = this.keymap[code]?.value
      return value === undefined || value === null || isLatin(value)
    })
  }

  #switchesToQwertyWithCommand(): boolean {
    return this.layoutName.toUpperCase().includes('DVORAK-QWERTYCMD')
  }
}

/** Whether a key press belongs to an input method. */
export function isCompositionEvent(event: { isComposing: boolean; key: string; keyCode: number }): boolean {
  return event.isComposing || (event.keyCode === 229 && event.key !== 'Dead')
}

function livingKey({ altKey, shiftKey }: KeyboardInput, entry: KeymapEntry): string | null | undefined {
  const { value, withShift, withAltGr, withShiftAltGr } = entry
  return (
    (altKey && shiftKey ? withShiftAltGr : null) ??
    (altKey ? withAltGr : null) ??
    (shiftKey ? withShift : null) ??
    value
  )
}

import type { Platform } from './accelerator'
import type { KeyboardInput, LayoutInfo } from './keyboardMapper'
import { type Keymap, type KeymapEntry, US_KEYMAP } from './keymap'

declare const navigator: { readonly keyboard?: { getLayoutMap(): Promise<Iterable<[string, string]>> } }

/** What changes a key's character beside Shift. */
const OTHER_MODIFIERS = ['AltGraph', 'CapsLock', 'Meta']

/**
 * The keyboard's layout as a page can know it: the browser reports the unshifted characters, and a key's shifted one is
 * learned when it is pressed with Shift.
 */
export class KeyboardLayout {
  #keymap: Record<string, KeymapEntry | undefined> = { ...US_KEYMAP }

  constructor(
    private readonly platform: Platform,
    private readonly onChange: (info: LayoutInfo, keymap: Keymap) => void,
  ) {
    this.#read()
  }

  learn(event: KeyboardInput): void {
    const { code, key, shiftKey, ctrlKey, altKey } = event
    // No event reports a change of layout, so it is read again at each of these modifiers: the result arrives before
    // the shortcut's other key.
    if (key === 'Control' || key === 'Meta') this.#read()
    const entry = this.#keymap[code]
    if (!shiftKey || [...key].length !== 1 || entry?.withShift === key) return
    if (OTHER_MODIFIERS.some((name) => event.getModifierState(name))) return
    // On Linux only AltGr types other characters.
    if (altKey && this.platform !== 'linux') return
    // Some systems leave Shift out of the character while Control is held.
    if (ctrlKey && key.toLowerCase() === entry?.value) return
    this.#keymap = { ...this.#keymap, [code]: { ...entry, withShift: key } }
    this.#reportChange()
  }

  async #read(): Promise<void> {
    const plain = await navigator.keyboard?.getLayoutMap().catch(() => null)
    if (!plain) return
    const next = { ...this.#keymap }
    let hasChanged = false
    for (const [code, value] of plain) {
      if (next[code]?.value === value) continue
      hasChanged = true
      next[code] = {
        value,
        withShift: US_KEYMAP[code]?.value === value ? US_KEYMAP[code]?.withShift : capital(value),
      }
    }
    if (!hasChanged) return
    this.#keymap = next
    this.#reportChange()
  }

  #reportChange(): void {
    const isUs = this.#keymap.KeyQ?.value === 'q' && this.#keymap.Minus?.value === '-'
    this.onChange({ name: isUs ? 'us-default' : 'system' }, this.#keymap)
  }
}

/** A letter's other form is known; that of a sign is not. */
function capital(value: string): string | undefined {
  return value.toUpperCase() === value ? undefined : value.toUpperCase()
}

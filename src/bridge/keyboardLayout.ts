import type { LayoutInfo } from '../common/keyboard/keyboardMapper'
import { type Keymap, type KeymapEntry, US_KEYMAP } from '../common/keyboard/keymap'

declare global {
  interface Navigator {
    readonly keyboard?: { getLayoutMap(): Promise<Iterable<[string, string]>> }
  }
}

/**
 * The keyboard's layout as a page can know it: the browser tells the plain characters, and each key pressed with Shift
 * tells its other one.
 */
export class KeyboardLayout {
  private keymap: Record<string, KeymapEntry | undefined> = { ...US_KEYMAP }

  constructor(private readonly onChange: (info: LayoutInfo, keymap: Keymap) => void) {
    this.read()
    // The layout changes while another window has the keyboard, or by a key of the system that takes it for a moment.
    window.addEventListener('focus', () => this.read())
  }

  learn({ code, key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
    const entry = this.keymap[code]
    if (!shiftKey || ctrlKey || altKey || metaKey || [...key].length !== 1 || entry?.withShift === key) return
    this.keymap = { ...this.keymap, [code]: { ...entry, withShift: key } }
    this.tell()
  }

  private async read(): Promise<void> {
    const plain = await navigator.keyboard?.getLayoutMap().catch(() => null)
    if (!plain) return
    const next = { ...this.keymap }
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
    this.keymap = next
    this.tell()
  }

  private tell(): void {
    const isUs = this.keymap.KeyQ?.value === 'q' && this.keymap.Minus?.value === '-'
    this.onChange({ name: isUs ? 'us-default' : 'system' }, this.keymap)
  }
}

/** A letter's other form is known; that of a sign is not. */
function capital(value: string): string | undefined {
  return value.toUpperCase() === value ? undefined : value.toUpperCase()
}

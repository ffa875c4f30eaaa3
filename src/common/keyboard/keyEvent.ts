/**
 * A key combination, the same whether it was read from an accelerator or comes from a key press, so that both can be
 * compared field by field.
 */
export interface KeyEvent {
  /** A character, or a key's name in lower case; null for a modifier pressed alone. */
  key: string | null
  /** What the key gives with Shift; only for a press with Shift and Ctrl or Meta. */
  shiftedKey?: string
  ctrl: boolean
  alt: boolean
  shift: boolean
  meta: boolean
}

const TYPING_KEYS = new Set(['°', '´', 'altgraph', 'capslock', 'dead', 'unidentified'])

/** Turkish keyboards have two of them, one without a dot. */
const letterOf = ({ key }: KeyEvent): string | undefined => key?.toLowerCase().replace(/^(?:ı|i\u0307)$/, 'i')

/** Whether two records name the same combination: Ctrl+Shift+7 is also Ctrl+& where the 7 key gives "&". */
export function equalKeyEvents(a: KeyEvent, b: KeyEvent): boolean {
  if (a.ctrl !== b.ctrl || a.alt !== b.alt || a.meta !== b.meta) return false
  if (letterOf(a) === letterOf(b) && a.shift === b.shift) return true
  return isShiftedForm(a, b) || isShiftedForm(b, a)
}

function isShiftedForm(pressed: KeyEvent, named: KeyEvent): boolean {
  return pressed.shiftedKey !== undefined && pressed.shift && !named.shift && pressed.shiftedKey === named.key
}

/** Whether the combination may be bound at all: a character without any modifier is ordinary typing. */
export function isValidKeyBinding(event: KeyEvent | null | undefined): event is KeyEvent {
  if (!event?.key || TYPING_KEYS.has(event.key.toLowerCase())) return false
  return event.key.length > 1 || event.ctrl || event.alt || event.shift || event.meta
}

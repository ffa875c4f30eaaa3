/** The characters that a physical key gives on a keyboard's layout. */
export interface KeymapEntry {
  readonly value?: string | null
  readonly withShift?: string | null
  readonly withAltGr?: string | null
  readonly withShiftAltGr?: string | null
}

/** Physical key code to characters. The order of the entries counts where several keys give the same character. */
export type Keymap = Readonly<Record<string, KeymapEntry | undefined>>

const LETTERS = [...'abcdefghijklmnopqrstuvwxyz']
const SHIFTED_DIGITS = [...'!@#$%^&*()']
const NUMPAD_SIGNS = { Divide: '/', Multiply: '*', Subtract: '-', Add: '+' }

/** The layout that accelerators are written for. */
export const US_KEYMAP: Keymap = Object.fromEntries([
  ...LETTERS.map((letter) => entry(`Key${letter.toUpperCase()}`, letter, letter.toUpperCase())),
  ...[...'1234567890'].map((digit, index) => entry(`Digit${digit}`, digit, SHIFTED_DIGITS[index])),
  entry('Space', ' '),
  entry('Minus', '-', '_'),
  entry('Equal', '=', '+'),
  entry('BracketLeft', '[', '{'),
  entry('BracketRight', ']', '}'),
  entry('Backslash', '\\', '|'),
  entry('Semicolon', ';', ':'),
  entry('Quote', "'", '"'),
  entry('Backquote', '`', '~'),
  entry('Comma', ',', '<'),
  entry('Period', '.', '>'),
  entry('Slash', '/', '?'),
  ...Object.entries(NUMPAD_SIGNS).map(([name, sign]) => entry(`Numpad${name}`, sign)),
  ...[...'1234567890'].map((digit) => entry(`Numpad${digit}`, digit)),
  entry('NumpadDecimal', '.'),
  entry('IntlBackslash', '§', '±'),
  entry('NumpadEqual', '='),
  entry('AudioVolumeUp', null, '='),
])

function entry(code: string, value: string | null, withShift = value): [string, KeymapEntry] {
  return [code, { value, withShift }]
}

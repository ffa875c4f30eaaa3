/**
 * Turns an accelerator into the label a menu shows. Its parts are looked up in lower case in the
 * table of the platform: those found are modifiers, the others are keys, which come last.
 */
const MAC_SYMBOLS: Readonly<Record<string, string>> = {
  ctrl: '⌃',
  control: '⌃',
  alt: '⌥',
  altgr: '⌥',
  option: '⌥',
  shift: '⇧',
  cmd: '⌘',
  command: '⌘',
  super: '⌘',
  meta: '⌘',
  cmdorctrl: '⌘',
  commandorcontrol: '⌘',
}

const WORDS: Readonly<Record<string, string>> = {
  ctrl: 'Ctrl',
  control: 'Ctrl',
  cmd: 'Ctrl',
  command: 'Ctrl',
  cmdorctrl: 'Ctrl',
  commandorcontrol: 'Ctrl',
  alt: 'Alt',
  altgr: 'AltGr',
  option: 'Alt',
  shift: 'Shift',
  super: 'Super',
  meta: 'Super',
}

/**
 * Both tables share this order; a new symbol or word missing here would sort before the others.
 */
const ORDER = ['⌃', '⌥', '⇧', '⌘', 'Ctrl', 'Alt', 'AltGr', 'Shift', 'Super']

/** An accelerator as menus show it: "CmdOrCtrl+Shift+plus" is "Ctrl+Shift++", and "⇧⌘+" on a Mac. */
export function acceleratorLabel(accelerator: string, platform: NodeJS.Platform): string {
  const names = platform === 'darwin' ? MAC_SYMBOLS : WORDS
  const parts = accelerator.split('+').filter(Boolean)
  // Splitting loses a key that is itself a plus: Ctrl++ leaves only Ctrl, so the key is added
  // again.
  if (/(^|\+)\+$/.test(accelerator)) parts.push('+')
  const modifiers = new Set(parts.flatMap((part) => names[part.toLowerCase()] ?? []))
  const keys = parts.filter((part) => !(part.toLowerCase() in names)).map(keyLabel)
  const ordered = [...modifiers].sort((a, b) => ORDER.indexOf(a) - ORDER.indexOf(b))
  return [...ordered, ...keys].join(platform === 'darwin' ? '' : '+')
}

function keyLabel(key: string): string {
  if (key.toLowerCase() === 'plus') return '+'
  return key.charAt(0).toUpperCase() + key.slice(1)
}

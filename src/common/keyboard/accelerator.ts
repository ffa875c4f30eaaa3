/*
 * Turns written shortcuts into key events and back, under the rules of one platform. Reading goes
 * through toKeyEvent, which throws at the first part it cannot place; parse gives null instead,
 * and isValidAccelerator only asks whether parse succeeded. Writing uses modifier names that
 * toKeyEvent accepts on the same platform. Text that does not parse can still be compared word by
 * word with haveSameWords.
 */
import type { KeyEvent } from './keyEvent'

export type Platform = 'darwin' | 'win32' | 'linux'

/** The rules of Windows hold on every system that has none of its own. */
export function toPlatform(name: string): Platform {
  return name === 'darwin' || name === 'linux' ? name : 'win32'
}

type Modifier = 'ctrl' | 'alt' | 'shift' | 'meta'

/**
 * "primary" is no flag of a key event: toKeyEvent resolves it to meta on macOS and to ctrl
 * elsewhere.
 */
const MODIFIERS: Readonly<Record<string, Modifier | 'primary'>> = {
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  control: 'ctrl',
  ctrl: 'ctrl',
  commandorcontrol: 'primary',
  cmdorctrl: 'primary',
  option: 'alt',
  alt: 'alt',
  altgr: 'alt',
  shift: 'shift',
}

const MAC_ONLY: Readonly<Record<string, string>> = { command: 'Command', cmd: 'Command', option: 'Option' }

const NAMED_KEYS = new Set(
  (
    'plus space tab backspace delete insert return enter up down left right home end pageup pagedown escape esc ' +
    'volumeup volumedown volumemute medianexttrack mediaprevioustrack mediastop mediaplaypause printscreen'
  ).split(' '),
)

const SAME_KEY: Readonly<Record<string, string>> = { plus: '+', esc: 'escape', return: 'enter' }

function isKeyName(name: string): boolean {
  // Expects lower case. The last range is printable ASCII without the blank, which has to be
  // written as "space"; F keys go from f1 to f24.
  return NAMED_KEYS.has(name) || /^(num\d|f([1-9]|1\d|2[0-4])|[!-~])$/.test(name)
}

/**
 * Reads an accelerator such as "Ctrl+Shift+S". Throws an error that names the first fault.
 */
export function toKeyEvent(accelerator: string, platform: Platform): KeyEvent {
  const event: KeyEvent = { key: null, ctrl: false, alt: false, shift: false, meta: false }
  for (const part of accelerator.split('+')) {
    const name = part.toLowerCase()
    // Without the check for own names, "constructor" would find a member that every object
    // inherits and pass for a modifier.
    const modifier = Object.hasOwn(MODIFIERS, name) ? MODIFIERS[name] : undefined
    if (modifier) {
      const macName = MAC_ONLY[name]
      if (macName && platform !== 'darwin') throw new Error(`${macName} requires macOS`)
      const flag = modifier === 'primary' ? (platform === 'darwin' ? 'meta' : 'ctrl') : modifier
      // Compares flags, not spellings: "CmdOrCtrl+Ctrl+A" is a duplicate on Linux, but sets meta
      // and ctrl on macOS.
      if (event[flag]) throw new Error(`Duplicate modifier: ${part}`)
      event[flag] = true
    } else if (event.key === null && isKeyName(name)) {
      event.key = SAME_KEY[name] ?? name
    } else {
      throw new Error(`Invalid accelerator: ${accelerator}`)
    }
  }
  if (event.key === null) throw new Error(`Missing key: ${accelerator}`)
  return event
}

export function isValidAccelerator(accelerator: string, platform: Platform): boolean {
  return parse(accelerator, platform) !== null
}

/** The accelerator of a recorded combination; empty when there is none. */
export function acceleratorFromKeyEvent(event: KeyEvent | null | undefined, platform: Platform): string {
  if (!event) return ''
  // The order is fixed, whatever the order of recording. "+" becomes "plus" because toKeyEvent
  // splits at each plus sign.
  const parts = [
    event.ctrl && 'ctrl',
    event.alt && 'alt',
    event.shift && 'shift',
    event.meta && (platform === 'darwin' ? 'cmd' : 'super'),
    event.key === '+' ? 'plus' : event.key,
  ]
  return parts.filter(Boolean).join('+')
}

export function parse(accelerator: string, platform: Platform): KeyEvent | null {
  try {
    return toKeyEvent(accelerator, platform)
  } catch {
    return null
  }
}

/** Compares accelerators that do not parse here, such as those of another platform, by their words. */
export function haveSameWords(a: string, b: string, platform: Platform): boolean {
  const [wordsOfA, wordsOfB] = [a, b].map((accelerator) => plainWords(accelerator, platform))
  if (!wordsOfA || !wordsOfB || wordsOfA.length !== wordsOfB.length) return false
  // "Ctrl+A" and "A+Ctrl" have 2 words together, as many as each alone; "Ctrl+A" and "Ctrl+B" have
  // 3.
  return new Set([...wordsOfA, ...wordsOfB]).size === wordsOfB.length
}

function plainWords(accelerator: string, platform: Platform): string[] {
  const primary = platform === 'darwin' ? 'cmd' : 'ctrl'
  // The combined names go first: once "control" was shortened, "commandorcontrol" would no longer
  // be found.
  return accelerator
    .toLowerCase()
    .replace('commandorcontrol', primary)
    .replace('cmdorctrl', primary)
    .replace('control', 'ctrl')
    .replace('meta', 'cmd')
    .replace('command', 'cmd')
    .replace('option', 'alt')
    .split('+')
}

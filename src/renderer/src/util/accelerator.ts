/*
 * Turns accelerator strings into the text shown on key caps, and resolves the engine's action
 * names to such text. Accelerators are split into parts, modifiers are mapped through a table for
 * the platform, and the tokens are joined into a label. For the hints, maps built once from the
 * command table lead from an action to a command id, whose accelerator is asked for at each call.
 */
import { BLOCK_LABELS } from 'kivo/actions'
import { COMMAND_TABLE } from '#common/commands'

type Modifiers = ReadonlyMap<string, string>

/** In the order in which a label shows them. */
const MAC_SYMBOLS = modifiers({
  '⌃': ['control', 'ctrl'],
  '⌥': ['option', 'alt'],
  '⇧': ['shift'],
  '⌘': ['cmdorctrl', 'commandorcontrol', 'command', 'cmd', 'meta', 'super'],
})
/**
 * Here "cmd" and "ctrl" share one token, so an accelerator with both shows a single Ctrl.
 */
const OTHER_WORDS = modifiers({
  Ctrl: ['cmdorctrl', 'commandorcontrol', 'command', 'cmd', 'control', 'ctrl'],
  Alt: ['option', 'alt'],
  Shift: ['shift'],
  Win: ['meta', 'super'],
})

/**
 * Inverts the table to word → token. The map keeps the order of insertion, from which
 * `acceleratorToTokens` takes the order of the modifiers.
 */
function modifiers(wordsByToken: Readonly<Record<string, readonly string[]>>): Modifiers {
  return new Map(Object.entries(wordsByToken).flatMap(([token, words]) => words.map((word) => [word, token])))
}

/** What stands on the key caps of an accelerator such as "CmdOrCtrl+Shift+P", modifiers first. */
export function acceleratorToTokens(accelerator: string, isMacOS: boolean): string[] {
  if (!accelerator) return []
  const known = isMacOS ? MAC_SYMBOLS : OTHER_WORDS
  const parts = accelerator
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean)
  // Splitting removes a plus that is itself the key: "ctrl++" leaves only "ctrl". A final plus
  // counts as a key when it stands alone or follows another, so "ctrl+" adds nothing.
  if (/(^|\+)\+$/.test(accelerator.trim())) parts.push('Plus')
  // Keys that are no modifiers give undefined here, which matches no token below.
  const held = new Set(parts.map((part) => known.get(part.toLowerCase())))
  return [
    ...[...new Set(known.values())].filter((token) => held.has(token)),
    ...parts.filter((part) => !known.has(part.toLowerCase())).map(keyToken),
  ]
}

function keyToken(key: string): string {
  if (key.toLowerCase() === 'plus') return '+'
  // Only a single lower-case letter changes; "F12" and "-" stay as they are.
  return /^[a-z]$/.test(key) ? key.toUpperCase() : key
}

export function acceleratorToLabel(accelerator: string, isMacOS: boolean): string {
  return acceleratorToTokens(accelerator, isMacOS).join(isMacOS ? '' : '+')
}

type CommandsByAction = ReadonlyMap<string, string>

const FORMAT_COMMANDS: CommandsByAction = new Map(
  Object.entries(COMMAND_TABLE).flatMap(([id, { push }]) =>
    push?.[0] === 'lv::editor-format-action' ? [[push[1].type, id] as const] : [],
  ),
)

const PARAGRAPH_COMMANDS: CommandsByAction = new Map(
  Object.entries(COMMAND_TABLE).flatMap(([id, { push }]) => {
    // False or undefined for a command that is no paragraph action or whose type has no label;
    // such a command is left out.
    const label = push?.[0] === 'lv::editor-paragraph-action' && BLOCK_LABELS.get(push[1].type)
    return label ? [[label, id] as const] : []
  }),
)

/**
 * Later entries replace earlier ones with the same key, so the three below win over a paragraph
 * label.
 */
const FRONT_COMMANDS: CommandsByAction = new Map([
  ...PARAGRAPH_COMMANDS,
  ['duplicate', 'edit.duplicate'],
  ['new', 'edit.create-paragraph'],
  ['delete', 'edit.delete-paragraph'],
])

/** The shortcut hints of the engine's floating tools. They ask at every call, so they follow the user's keybindings. */
export function createKivoShortcutResolvers(
  getAccelerator: (id: string) => string | undefined,
  isMacOS: boolean,
) {
  const resolver = (commands: CommandsByAction) => (action: string) => {
    // An unknown action and a command without a key both end as an empty accelerator, whose label
    // is empty.
    const id = commands.get(action)
    return acceleratorToLabel((id && getAccelerator(id)) || '', isMacOS)
  }
  return {
    format: resolver(FORMAT_COMMANDS),
    paragraph: resolver(PARAGRAPH_COMMANDS),
    front: resolver(FRONT_COMMANDS),
  }
}

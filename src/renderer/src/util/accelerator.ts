import type { CommandId } from '#common/commands'

type Modifiers = ReadonlyMap<string, string>

/** In the order in which a label shows them. */
const MAC_SYMBOLS = modifiers({
  '⌃': ['control', 'ctrl'],
  '⌥': ['option', 'alt'],
  '⇧': ['shift'],
  '⌘': ['cmdorctrl', 'commandorcontrol', 'command', 'cmd', 'meta', 'super'],
})
const OTHER_WORDS = modifiers({
  Ctrl: ['cmdorctrl', 'commandorcontrol', 'command', 'cmd', 'control', 'ctrl'],
  Alt: ['option', 'alt'],
  Shift: ['shift'],
  Win: ['meta', 'super'],
})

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
  if (/(^|\+)\+$/.test(accelerator.trim())) parts.push('Plus')
  const held = new Set(parts.map((part) => known.get(part.toLowerCase())))
  return [
    ...[...new Set(known.values())].filter((token) => held.has(token)),
    ...parts.filter((part) => !known.has(part.toLowerCase())).map(keyToken),
  ]
}

function keyToken(key: string): string {
  if (key.toLowerCase() === 'plus') return '+'
  return /^[a-z]$/.test(key) ? key.toUpperCase() : key
}

export function acceleratorToLabel(accelerator: string, isMacOS: boolean): string {
  return acceleratorToTokens(accelerator, isMacOS).join(isMacOS ? '' : '+')
}

type CommandsByAction = Readonly<Record<string, CommandId>>

const FORMAT_COMMANDS: CommandsByAction = {
  strong: 'format.strong',
  em: 'format.emphasis',
  u: 'format.underline',
  del: 'format.strike',
  mark: 'format.highlight',
  inline_code: 'format.inline-code',
  inline_math: 'format.inline-math',
  link: 'format.hyperlink',
  image: 'format.image',
  clear: 'format.clear-format',
}

const PARAGRAPH_COMMANDS: CommandsByAction = {
  paragraph: 'paragraph.paragraph',
  ...Object.fromEntries(
    ([1, 2, 3, 4, 5, 6] as const).map((level) => [`atx-heading ${level}`, `paragraph.heading-${level}`]),
  ),
  'thematic-break': 'paragraph.horizontal-line',
  frontmatter: 'paragraph.front-matter',
  table: 'paragraph.table',
  'math-block': 'paragraph.math-formula',
  'html-block': 'paragraph.html-block',
  'code-block': 'paragraph.code-fence',
  'block-quote': 'paragraph.quote-block',
  'order-list': 'paragraph.order-list',
  'bullet-list': 'paragraph.bullet-list',
  'task-list': 'paragraph.task-list',
}

const FRONT_COMMANDS: CommandsByAction = {
  ...PARAGRAPH_COMMANDS,
  duplicate: 'edit.duplicate',
  new: 'edit.create-paragraph',
  delete: 'edit.delete-paragraph',
}

/** The shortcut hints of the engine's floating tools. They ask at every call, so they follow the user's keybindings. */
export function createKivoShortcutResolvers(
  getAccelerator: (id: string) => string | undefined,
  isMacOS: boolean,
) {
  const resolver = (commands: CommandsByAction) => (action: string) => {
    const id = commands[action]
    return acceleratorToLabel((id && getAccelerator(id)) || '', isMacOS)
  }
  return {
    format: resolver(FORMAT_COMMANDS),
    paragraph: resolver(PARAGRAPH_COMMANDS),
    front: resolver(FRONT_COMMANDS),
  }
}

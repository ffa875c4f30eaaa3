import type { MessageKey } from '#common/i18n'
import { t } from '../../i18n'

export const commandGroups = ['file', 'edit', 'format', 'paragraph', 'view', 'window'] as const

type CommandGroup = (typeof commandGroups)[number]

/** The message key of each group's heading. */
const HEADINGS: Readonly<Record<CommandGroup, MessageKey>> = {
  file: 'menu.file.file',
  edit: 'menu.edit.edit',
  format: 'menu.format.format',
  paragraph: 'menu.paragraph.title',
  view: 'menu.view.view',
  window: 'preferences.keybindings.windowAndNavigation',
}

/** A heading is a menu's title, without the access key that some languages append to it: "ファイル(&F)". */
export function commandGroupName(group: CommandGroup): string {
  return t(HEADINGS[group]).replace(/\(&\w\)$/, '')
}

/** Commands that are looked for in another group than the one that their id names. */
const MOVED: Readonly<Record<string, CommandGroup>> = {
  'file.new-window': 'window',
  'file.close-window': 'window',
  'file.quit': 'window',
  'edit.create-paragraph': 'paragraph',
  'edit.delete-paragraph': 'paragraph',
}

export function getCommandGroup(id: string): CommandGroup {
  const [area] = id.split('.')
  if (area === 'spellchecker') return 'edit'
  return MOVED[id] ?? commandGroups.find((group) => group === area) ?? 'window'
}

/** The key under which the search and the route know a command's shortcut. */
export function keybindingKey(id: string): string {
  return `keybinding-${id}`
}

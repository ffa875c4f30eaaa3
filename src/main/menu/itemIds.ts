import type { CommandId } from '#common/commands'

/** Items that are not named for the last part of their command. */
const OWN_NAMES: { readonly [Id in CommandId]?: string } = {
  'file.save': 'fileSaveMenuItem',
  'file.save-as': 'fileSaveAsMenuItem',
  'file.export-file': 'exportMenuItem',
  'edit.paste-as-plaintext': 'pasteAsPlainTextMenuItem',
  'edit.screenshot': 'screenshot',
  'paragraph.code-fence': 'codeFencesMenuItem',
  'paragraph.math-formula': 'mathBlockMenuItem',
  'window.toggle-always-on-top': 'alwaysOnTopMenuItem',
  'view.toggle-sidebar': 'sideBarMenuItem',
  'view.toggle-tabbar': 'tabBarMenuItem',
  'view.toggle-toc': 'tocMenuItem',
}

/** The id of the item that stands for a command. */
export function itemIdOf(command: CommandId): string {
  const name = command.slice(command.indexOf('.') + 1)
  return OWN_NAMES[command] ?? `${name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())}MenuItem`
}

/** What stands for no command, but changes with the state of its window. */
export type MenuEntryId =
  | 'convertWithPandocMenuItem'
  | 'crlfLineEndingMenuEntry'
  | 'lfLineEndingMenuEntry'
  | 'paragraphMenuEntry'
  | 'githubAlertsMenuItem'
  | 'formatMenuItem'

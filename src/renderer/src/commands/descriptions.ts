import { COMMAND_TABLE } from '#common/commands'
import { isMessageKey, t } from '../i18n'

const regularKey = (id: string) =>
  `commands.${id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())}`

/** The message key of each command's description. */
export const COMMAND_KEY_MAP: ReadonlyMap<string, string> = new Map([
  ...Object.keys(COMMAND_TABLE).map((id) => [id, regularKey(id)] as const),
  ['view.read-only-mode', 'readingMode.title'],
  ['file.reveal-in-sidebar', 'commands.file.revealInSideBar'],
  ['file.export-file.pdf', 'commands.file.exportFilePdf'],
  ['file.line-ending', 'commands.file.changeLineEnding'],
  ['file.close', 'commands.file.closeTab'],
  ['window.resetZoom', 'menu.window.resetZoom'],
])

/** The id itself for one without a key. */
export function commandLabelKey(id: string): string {
  return COMMAND_KEY_MAP.get(id) ?? id
}

/** In the current language; the id itself for one without a key. */
export function commandDescription(id: string): string {
  const key = COMMAND_KEY_MAP.get(id)
  return key && isMessageKey(key) ? t(key) : id
}

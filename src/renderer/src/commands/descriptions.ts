import { COMMANDS } from '#common/commands'
import { isMessageKey, t } from '../i18n'

/** Ids that have a description without being in the main process's table. */
const FURTHER_IDS = `file.reveal-in-sidebar file.toggle-auto-save file.change-encoding file.line-ending
  file.trailing-newline file.zoom file.close paragraph.math-block paragraph.reset-paragraph paragraph.horizontal-rule
  window.close window.change-theme view.toggle-source-code-mode view.toggle-typewriter-mode view.toggle-focus-mode
  view.actual-size view.text-direction view.dev-toggle-developer-tools docs.user-guide docs.markdown-syntax
  spellchecker.switch-language`.split(/\s+/)

const regularKey = (id: string) =>
  `commands.${id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())}`

/** The message key of each command's description. */
export const COMMAND_KEY_MAP: ReadonlyMap<string, string> = new Map([
  ...[...Object.values(COMMANDS), ...FURTHER_IDS].map((id) => [id, regularKey(id)] as const),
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

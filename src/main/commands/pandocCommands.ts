/*
 * Imports files of other formats through pandoc and starts exports with it. The import dialog and
 * a drop on a window both end in `openForeign`, which sorts the paths into those to open, to
 * import and to refuse. `hasPandoc` comes before the work and shows the notice itself, so its
 * callers only have to stop.
 */
import { basename, extname } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { COMMANDS } from '#common/commands'
import type { MessageKey } from '#common/i18n'
import { PANDOC_EXTENSIONS } from '#common/pandocFormats'
import { disk } from '../filesystem'
import { t } from '../i18n'
import { pandocExists } from '../ipc/pandoc'
import { noticePandocNotFound, openPandocFile } from '../ipc/pandoc/import'
import type { CommandManager } from './commandManager'
import { openFileOrFolder, startingIn } from './fileCommands'

/** Files of other formats come in through pandoc: chosen in a dialog, or dropped on a window. */
export function loadImportCommands(
  commands: CommandManager,
  { dialogs, messages }: Pick<Desktop, 'dialogs' | 'messages'>,
  imageFolder: () => string,
  lastFolder: () => string | undefined,
): void {
  const importFile = async (window?: DesktopWindow) => {
    // Asked before the dialog opens, so that nobody chooses a file that then cannot be imported.
    if (!window || !(await hasPandoc(window))) return
    const paths = await dialogs.showOpen(window, {
      choose: 'file',
      filters: [{ name: 'All Files', extensions: ['*'] }],
      ...startingIn(lastFolder()),
    })
    // A cancelled dialog gives no paths, and then nothing happens. A Markdown file chosen here is
    // opened without pandoc.
    await openForeign(window, paths, imageFolder())
  }
  commands.add(COMMANDS.FILE_IMPORT_FILE, importFile)
  messages.on('lv::cmd-import-file', ({ window }) => importFile(window))
  messages.on('lv::window::drop', ({ window }, paths) => openForeign(window, paths, imageFolder()))
}

/** The page replies with its text, in "lv::response-pandoc-export". */
export async function exportWithPandoc(window: DesktopWindow, formatId: string): Promise<void> {
  if (await hasPandoc(window, 'dialog.exportWarning')) window.page.push('lv::export-with-pandoc', formatId)
}

/** Opens folders and Markdown files, and imports the others. Names what it cannot take. */
async function openForeign(
  window: DesktopWindow,
  paths: readonly string[],
  imageFolder: string,
): Promise<void> {
  const refused: string[] = []
  // Undefined until a file needs pandoc; a drop of Markdown files alone never searches for it.
  let canImport: boolean | undefined
  for (const path of paths) {
    if ((await disk.isMarkdownFile(path)) || (await disk.isDirectory2(path))) {
      // Each path is awaited before the next, which keeps the order of the drop.
      await openFileOrFolder(window, path)
    } else if (PANDOC_EXTENSIONS.includes(extname(path).slice(1).toLowerCase())) {
      // For "LETTER.DOCX" the extension compared is "docx". `??=` keeps a false as well, so later
      // files neither search again nor repeat the notice.
      canImport ??= await hasPandoc(window)
      if (canImport) await openPandocFile(window, path, imageFolder)
    } else {
      refused.push(basename(path))
    }
  }
  // Refused names are gathered into one notification at the end instead of one for each file.
  if (refused.length === 0) return
  const message = t('import.refused', { names: refused.join(', ') })
  window.page.push('lv::show-notification', { title: t('import.title'), type: 'warning', message })
}

/** Shows a notice when pandoc is missing. */
async function hasPandoc(window: DesktopWindow, titleKey?: MessageKey): Promise<boolean> {
  const search = pandocExists()
  // Keys are held while the search runs, so it must be started but not yet awaited here.
  window.page.holdKeys(search)
  const exists = await search
  if (!exists) noticePandocNotFound(window, titleKey)
  return exists
}

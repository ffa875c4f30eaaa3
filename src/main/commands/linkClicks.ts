import { basename, resolve } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import type { LinkClick } from '#common/channels/commands'
import { isDangerousExecutableFile, isInstallingFile } from '#common/filesystem/paths'
import { disk } from '../filesystem'
import { t } from '../i18n'
import { log } from '../utils/logger'
import { openFileOrFolder } from './fileCommands'

const WEB_ADDRESS =
  /^https?:\/\/(?:[\p{L}\p{M}\p{N}_.~-]+\.[\p{L}\p{M}]{2,}|[\d.]+|localhost|\[[\da-f.:]+\])/iu
const OTHER_ADDRESS = /^[a-z\d]+:\/\//i

export function registerLinkClicks(desktop: Pick<Desktop, 'dialogs' | 'messages' | 'system'>): void {
  desktop.messages.on('lv::format-link-click', ({ window }, click: LinkClick) =>
    followLink(desktop, window, click).catch((error) => log.error('The link could not be opened:', error)),
  )
}

/** Opens web pages in the browser, Markdown here, and every other file with the system's program for it. */
async function followLink(
  { dialogs, system }: Pick<Desktop, 'dialogs' | 'system'>,
  window: DesktopWindow,
  { data, dirname = '', readOnly }: LinkClick,
): Promise<void> {
  const written = data?.href || data?.text
  if (!written) return
  const bracketed = /^<(.+)>$/.exec(written)?.[1]
  if (!bracketed && /\s/.test(written)) {
    window.page.push('lv::show-notification', {
      title: 'Links cannot contain spaces',
      type: 'error',
      message:
        'Either URI encode: My%20Link.md\nor wrap it in brackets: <./My Link.md>.\nSee CommonMark #488 for details.',
    })
    return
  }
  const target = bracketed ?? written
  if (WEB_ADDRESS.test(target)) return system.openAddress(target)
  if (OTHER_ADDRESS.test(target)) return
  const { pathname, anchor } = await disk.resolveLocalLinkTarget(target, dirname)
  if (await disk.isMarkdownFile(pathname)) {
    await openFileOrFolder(window, pathname, { anchor, ...(readOnly ? { readOnly } : {}) })
    return
  }
  const { canonicalPath: realPath } = await disk.locate(pathname)
  if (!(await disk.isDirectory2(realPath))) await disk.requireOrdinaryFile(realPath)
  const harm = await harmOf(pathname, realPath)
  if (!harm || (await isTrusted(dialogs, window, realPath, harm))) await system.openPath(resolve(pathname))
}

/** What opening a file may do, as the keys of the question say it. */
type Harm = 'unsafeFile' | 'installingFile'

/** The system goes by the name of a link, by that of its file, or by what the file holds. */
async function harmOf(link: string, file: string): Promise<Harm | null> {
  const names = [link, file]
  const kind = await disk.readHarmfulKind(file)
  // On Windows every file counts as executable; there the name decides.
  const isExecutable = process.platform !== 'win32' && (await disk.isExecutableFile(file))
  if (isExecutable || kind === 'program' || names.some(isDangerousExecutableFile)) return 'unsafeFile'
  return kind === 'package' || names.some(isInstallingFile) ? 'installingFile' : null
}

async function isTrusted(
  dialogs: Desktop['dialogs'],
  window: DesktopWindow,
  pathname: string,
  harm: Harm,
): Promise<boolean> {
  const { button } = await dialogs.showMessage(window, {
    type: 'warning',
    title: t('dialog.unsafeFileTitle'),
    message: t(`dialog.${harm}Message`),
    detail: t(`dialog.${harm}Detail`, { name: basename(pathname) }),
    buttons: [t('dialog.cancel'), t('dialog.openAnyway')],
    defaultButton: 0,
    cancelButton: 0,
  })
  return button === 1
}

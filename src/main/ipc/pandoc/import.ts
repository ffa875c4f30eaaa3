import type { DesktopWindow } from 'shell'
import { mainEvents } from '../../events'
import { errorMessage } from '../../filesystem/errors'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { pandoc } from '.'

/** Opens a file of another format as a new document. When pandoc fails, the user reads what it said. */
export async function openPandocFile(window: DesktopWindow, path: string): Promise<void> {
  try {
    mainEvents.emit('app-open-markdown-by-id', window.id, await pandoc(path, 'markdown'))
  } catch (error) {
    log.error('Error while converting file:', error)
    window.page.push('lv::show-notification', {
      title: t('dialog.importWarning'),
      type: 'error',
      message: errorMessage(error),
    })
  }
}

/** Tells the user how to get pandoc. The page offers to open its web site. */
export function noticePandocNotFound(window: DesktopWindow, titleKey = 'dialog.importWarning'): void {
  window.page.push('lv::pandoc-not-exists', {
    title: t(titleKey),
    type: 'warning',
    message: t('dialog.installPandoc'),
    time: 10_000,
  })
}

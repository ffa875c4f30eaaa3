import type { Desktop } from 'shell'
import type { SaveRequest } from '#common/bridge/pageGlobals'
import { t } from '../i18n'
import { log } from '../utils/logger'

export function registerDialogHandlers({ dialogs, messages }: Pick<Desktop, 'dialogs' | 'messages'>): void {
  messages.handle(
    'lv::dialog::show-save',
    async ({ window }, { title, defaultPath, filters }: SaveRequest) => {
      try {
        return await dialogs.showSave(window, { title, defaultPath, filters })
      } catch (error) {
        log.error('dialog.showSave failed:', error)
        return null
      }
    },
  )
  messages.handle('lv::dialog::save-before-image', async ({ window }) => {
    const { button } = await dialogs.showMessage(window, {
      type: 'question',
      message: t('editor.imageDrop.saveTitle'),
      detail: t('editor.imageDrop.saveMessage'),
      buttons: [t('dialog.save'), t('dialog.cancel')],
    })
    return button === 0
  })
}

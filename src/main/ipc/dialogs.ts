import type { Desktop } from 'shell'
import type { SaveRequest } from '#common/bridge/pageGlobals'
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
}

import type { Messages } from 'shell'
import { log } from '../utils/logger'

/** The names of the installed font families, or none when the system does not list them. */
export function registerFontsHandlers(messages: Messages): void {
  messages.handle('lv::fonts::list', async () => {
    try {
      const { default: fontList } = await import('font-list')
      return await fontList.getFonts({ disableQuoting: true })
    } catch (error) {
      log.error('The fonts could not be listed:', error)
      return []
    }
  })
}

import type { Messages } from 'shell'
import { disk } from '../disk'
import { log } from '../utils/logger'

/** The returned function stops watching the folders that were offered. */
export function registerImagePathHandler(messages: Messages): () => void {
  messages.on('lv::ask-for-image-auto-path', async (page, { pathname, src, id }) => {
    const found = src
      ? await disk.completeImagePath(pathname, src).catch((error) => {
          log.error('The image paths could not be listed:', error)
          return []
        })
      : []
    page.push(`lv::response-of-image-path-${id}`, found)
  })
  return () => void disk.forgetImagePaths().catch(() => {})
}

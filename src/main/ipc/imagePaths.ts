/*
 * Answers a page's request for image paths that complete what the user has typed: `disk` lists the
 * entries and, where there is a key to compare them with, WorkApart searches them.
 */
import type { Messages } from 'shell'
import { WorkApart } from '../apart/workApart'
import { disk } from '../filesystem'
import { log } from '../utils/logger'

/** In milliseconds. By then the user has typed on. */
const SEARCH_LIMIT = 2000

/** The returned function stops watching the folders that were offered. */
export function registerImagePathHandler(messages: Messages): () => void {
  const search = new WorkApart(SEARCH_LIMIT)
  const complete = async (pathname: string, src: string) => {
    const { entries, key } = await disk.completeImagePath(pathname, src)
    return key && entries.length > 0 ? search.run('similarNames', entries, key) : entries
  }
  messages.on('lv::ask-for-image-auto-path', async (page, { pathname, src, id }) => {
    const found = src
      ? await complete(pathname, src).catch((error) => {
          log.error('The image paths could not be listed:', error)
          return []
        })
      : []
    // The id is part of the channel's name, so an answer, even an empty one after a failure,
    // reaches the request that carried it.
    page.push(`lv::response-of-image-path-${id}`, found)
  })
  return () => {
    search.end()
    disk.forgetImagePaths().catch(() => {})
  }
}

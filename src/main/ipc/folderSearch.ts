import type { Messages, Page } from 'shell'
import type { SearchRequest } from '#common/filesystem/search'
import type { FileOperations } from './files'
import { Search } from './search/search'

/** Searches run until they end, their page cancels them, or their page is gone. */
export function registerRipgrepHandlers(
  messages: Messages,
  { trapsIn }: Pick<FileOperations, 'trapsIn'>,
): void {
  const active = new Map<string, Search>()
  // Two pages may choose the same id.
  const keyOf = (page: Page, searchId: string) => `${page.window.id} ${searchId}`

  messages.handle('lv::rg::start', (page, request: SearchRequest) => {
    const { searchId } = request
    const key = keyOf(page, searchId)
    let count = 0
    const search = new Search(
      request,
      {
        onResult: (payload) => {
          count += 1
          page.push('lv::rg::progress', { searchId, num: count })
          page.push('lv::rg::match', { searchId, payload })
        },
        onEnd: (end) => {
          endWatch()
          if (active.get(key) === search) active.delete(key)
          if (end.outcome === 'error') page.push('lv::rg::error', { searchId, error: end.error })
          else page.push(`lv::rg::${end.outcome}`, { searchId })
        },
      },
      trapsIn,
    )
    const endWatch = page.once('destroyed', () => search.cancel())
    active.set(key, search)
    // The page first learns that the search has begun.
    setImmediate(() => search.start())
    return true
  })
  messages.on('lv::rg::cancel', (page, searchId: string) => active.get(keyOf(page, searchId))?.cancel())
}

import type { FileMatches, SearchOptions, SearchRequest } from '#common/filesystem/search'
import { log } from '../log'
import { deepClone, together } from '../util'

interface SearchCallbacks<Result> {
  didMatch?(result: Result): void
  /** The number of results so far. It comes just before the result that it counts. */
  didSearchPaths?(count: number): void
}

/** Resolves when the search has ended or was cancelled, and rejects with the search program's error. */
export type RunningSearch = Promise<void> & { cancel(): void }

interface Results {
  files: string
  text: FileMatches
}

interface Search<Mode extends SearchRequest['mode']> {
  readonly mode: Mode
  readonly directories: readonly string[]
  readonly pattern: string
  readonly options: SearchOptions & SearchCallbacks<Results[Mode]>
}

let searchCount = 0

/** Has the main process search in folders. Any number of searches can run side by side. */
function startSearch<Mode extends SearchRequest['mode']>(search: Search<Mode>): RunningSearch {
  const { mode, directories, pattern } = search
  const { didMatch, didSearchPaths, ...options } = search.options
  searchCount += 1
  const searchId = `rg-${Date.now()}-${searchCount}`
  const own =
    <Push extends { readonly searchId: string }>(listener: (push: Push) => void) =>
    (push: Push) => {
      if (push.searchId !== searchId) return
      try {
        listener(push)
      } catch (error) {
        log.error('A search listener failed', error)
      }
    }

  const ended = new Promise<void>((resolve, reject) => {
    const finish = () => {
      stop()
      resolve()
    }
    const fail = (error: unknown) => {
      stop()
      reject(error)
    }
    const stop = together([
      // The mode of the request decides what a result is.
      ripgrep.onMatch(own(({ payload }) => didMatch?.(payload as Results[Mode]))),
      ripgrep.onProgress(own(({ num }) => didSearchPaths?.(num))),
      ripgrep.onDone(own(finish)),
      ripgrep.onCancelled(own(finish)),
      ripgrep.onError(own(({ error }) => fail(new Error(error || 'Ripgrep search failed')))),
    ])
    // The lists may be a store's proxies, which cannot be sent.
    ripgrep.start(deepClone({ searchId, mode, directories, pattern, options })).catch(fail)
  })

  let isCancelled = false
  return Object.assign(ended, {
    cancel() {
      if (!isCancelled) ripgrep.cancel(searchId)
      isCancelled = true
    },
  })
}

/** Lists the paths of files. */
export const FileSearcher = {
  search: (directories: readonly string[], _pattern: string, options: Search<'files'>['options']) =>
    startSearch({ mode: 'files', directories, pattern: '', options }),
}

/** Finds a text in files. */
export const RipgrepDirectorySearcher = {
  search: (directories: readonly string[], pattern: string, options: Search<'text'>['options']) =>
    startSearch({ mode: 'text', directories, pattern, options }),
}

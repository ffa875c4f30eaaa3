/*
 * Searches the folders of a project with ripgrep and holds what is shown of it: results, state and
 * error text. A run abandons the one before, then collects files in `found`, which a throttle
 * copies to `results`. Its callbacks compare `running` with their own search, so a late answer to
 * an abandoned run is dropped. A change of options or roots starts a run by itself, but a change
 * of the query does not: the caller has to call `run`.
 */
import { errorMessage } from '@quirelle/primitives'
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { FileMatches } from '#common/filesystem/search'
import { throttle } from '#common/pacing'
import { t } from '../../i18n'
import { log } from '../../log'
import { RipgrepDirectorySearcher, type RunningSearch } from '../../node/ripgrepSearcher'
import { usePreferencesStore } from '../../store/preferences'
import { useProjectStore } from '../../store/project'

const MOST_FILES = 100
/** Of each file, until somebody asks for more. */
const FIRST_MATCHES = 10
const CANCEL_OFFER_MS = 500
/** The first file shows at once, the others in batches. */
const SHOW_INTERVAL_MS = 60

/** Finds the query in the Markdown files of the ready roots. Only the newest run changes anything. */
export function useFolderSearch() {
  const preferences = usePreferencesStore()
  const project = useProjectStore()
  const query = ref('')
  const toggles = reactive({ isCaseSensitive: false, isWholeWord: false, isRegexp: false })
  const results = shallowRef<readonly FileMatches[]>([])
  const state = ref<'idle' | 'running' | 'slow' | 'ended'>('idle')
  const errorText = ref('')
  let found: FileMatches[] = []
  /** The query that they answer. */
  let foundQuery = ''
  let running: RunningSearch | null = null
  let slowTimer: ReturnType<typeof setTimeout> | undefined

  const options = computed(() => ({
    ...toggles,
    exclusions: preferences.searchExclusions,
    maxFileSize: preferences.searchMaxFileSize || undefined,
    includeHidden: preferences.searchIncludeHidden,
    noIgnore: preferences.searchNoIgnore,
    followSymlinks: preferences.searchFollowSymlinks,
    inclusions: fileUtils.MARKDOWN_INCLUSIONS,
  }))

  const show = throttle(() => {
    // A new array each time, since a shallow ref does not notice a change inside the one it holds.
    results.value = [...found]
  }, SHOW_INTERVAL_MS)

  function abandon(): void {
    running?.cancel()
    running = null
    // Otherwise a batch that still waits could show after the results have been cleared.
    show.cancel()
    clearTimeout(slowTimer)
  }

  async function run(): Promise<void> {
    abandon()
    found = []
    results.value = []
    errorText.value = ''
    const directories = project.availableRoots.map(({ pathname }) => pathname)
    state.value = query.value && directories.length > 0 ? 'running' : 'idle'
    if (state.value === 'idle') return
    slowTimer = setTimeout(() => {
      state.value = 'slow'
    }, CANCEL_OFFER_MS)

    // Kept apart from `query`, which may be edited while the results stand. `findMore` must ask
    // for the text that they answer.
    foundQuery = query.value
    let isLimited = false
    const search: RunningSearch = RipgrepDirectorySearcher.search(directories, foundQuery, {
      ...options.value,
      mostMatches: FIRST_MATCHES,
      didMatch(file) {
        if (running !== search || isLimited) return
        // A file may be reported twice when one root lies inside another.
        if (found.some(({ filePath }) => fileUtils.isSamePathSync(filePath, file.filePath))) return
        found.push(file)
        show()
      },
      didSearchPaths(count) {
        if (running !== search || count <= MOST_FILES) return
        isLimited = true
        errorText.value = t('search.searchLimited', { count: MOST_FILES })
        // Unlike `abandon`, this leaves `running` in place, so the run still counts as the newest
        // and reaches its regular end below.
        search.cancel()
      },
    })
    running = search
    try {
      await search
    } catch (error) {
      if (running !== search) return
      log.error('Error while searching in directory:', error)
      errorText.value = found.length > 0 ? t('sideBar.search.partialSearch') : errorMessage(error)
    }
    if (running !== search) return
    running = null
    clearTimeout(slowTimer)
    // The last batch must be out before the state says that the run has ended.
    show.flush()
    state.value = 'ended'
  }

  /** Looks into a file again, for more of its matches. */
  async function findMore(file: FileMatches, mostMatches: number): Promise<void> {
    const { filePath } = file
    const search = RipgrepDirectorySearcher.search([path.dirname(filePath)], foundQuery, {
      ...options.value,
      file: filePath,
      mostMatches,
      didMatch(more) {
        // Looked up only when the answer comes: after a new run the file is no longer in `found`,
        // and the answer is dropped.
        const index = found.indexOf(file)
        if (index < 0) return
        found[index] = more
        show()
      },
    })
    await search.catch((error) => log.error('Error while searching in file:', error))
  }

  // Compared as text, so that new objects with the same content do not start another run.
  watch(() => JSON.stringify([options.value, project.roots.map(({ key, status }) => [key, status])]), run)
  onScopeDispose(abandon)

  return { query, toggles, results, state, errorText, run, findMore, cancel: () => running?.cancel() }
}

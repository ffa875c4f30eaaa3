import { computed, nextTick, onScopeDispose, reactive, ref } from 'vue'
import { debounce } from '#common/pacing'
import { emitter, subscribe } from '../../bus'
import { t } from '../../i18n'
import { useEditorStore } from '../../store/editor'

/** How long typing must pause before what was typed is searched, in milliseconds. */
const TYPING_PAUSE = 150

interface FindOptions {
  isCaseSensitive: boolean
  isWholeWord: boolean
  isRegexp: boolean
}

/** What the find bar asks for. It reaches the document over the bus only, and reads the outcome from the tab. */
export function useFindState() {
  const store = useEditorStore()
  const isShown = ref(false)
  const query = ref('')
  const replacement = ref('')
  const options = reactive<FindOptions>({ isCaseSensitive: false, isWholeWord: false, isRegexp: false })
  const error = ref('')
  const isReading = computed(() => store.currentFile?.readOnly ?? false)
  const found = computed(() => store.currentFile?.searchMatches ?? { index: -1, count: 0, isCutShort: false })
  const canNavigate = computed(() => !error.value && found.value.count > 0)
  /** An accent or a syllable has been begun in the field. Selecting a match in the document would end it. */
  let isBeginning = false
  const searchSoon = debounce(() => {
    search(false)
    selectSoon()
  }, TYPING_PAUSE)
  /** A book takes a while to search. What was typed meanwhile comes before this. */
  const selectSoon = debounce(() => search(!isBeginning), 0)
  const settle = () => {
    searchSoon.flush()
    selectSoon.flush()
  }
  /** The document has not been searched for the query: a hidden bar does not search. */
  let isBehind = true

  function cancel(): void {
    searchSoon.cancel()
    selectSoon.cancel()
  }

  /** With `selectHighlight` the match is selected; without, the caret stays where it is. */
  function search(selectHighlight: boolean): void {
    cancel()
    isBehind = false
    error.value = options.isRegexp ? patternError(query.value) : ''
    if (error.value) emitter.emit('searchValue', { value: '', opt: { selectHighlight: false } })
    else emitter.emit('searchValue', { value: query.value, opt: { ...options, selectHighlight } })
  }

  function setShown(value: boolean): void {
    settle()
    isShown.value = value
    emitter.emit('search-visibility', value)
  }

  subscribe('file-changed', async ({ markdown }) => {
    if (markdown === undefined) return
    cancel()
    isBehind = true
    await nextTick()
    if (isShown.value && isBehind && store.currentFile) search(false)
  })
  onScopeDispose(cancel)

  return {
    isShown,
    /** What is typed into it is searched after a pause. */
    query: computed({
      get: () => query.value,
      set(text) {
        query.value = text
        searchSoon()
      },
    }),
    replacement,
    options,
    error,
    isReading,
    found,
    canNavigate,
    setBeginning(value: boolean) {
      isBeginning = value
    },
    /** Runs the search that waits for a pause in the typing. */
    settle,

    /** `selected` takes the place of the query, unless it is empty. */
    open(selected: string) {
      setShown(true)
      if (selected)
        query.value = options.isRegexp ? selected.replace(/[\^$\\.*+?()[\]{}|]/g, '\\$&') : selected
      search(false)
    },

    hide() {
      if (isShown.value) setShown(false)
    },

    find(direction: 'next' | 'previous') {
      if (!isShown.value) setShown(true)
      settle()
      if (isBehind) search(false)
      if (query.value && !error.value) emitter.emit('find-action', direction)
    },

    toggle(name: keyof FindOptions) {
      options[name] = !options[name]
      search(true)
    },

    replace(isSingle: boolean) {
      if (isReading.value) return
      settle()
      if (canNavigate.value && (isSingle || !found.value.isCutShort))
        emitter.emit('replaceValue', { value: replacement.value, opt: { ...options, isSingle } })
    },
  }
}

function patternError(pattern: string): string {
  try {
    return pattern && new RegExp(pattern).test('') ? t('search.regexMatchEmpty', { pattern }) : ''
  } catch {
    return t('search.invalidRegex', { pattern })
  }
}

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
  const searchSoon = debounce(() => search(true), TYPING_PAUSE)
  /** What was asked for is in sight, but not selected: that would end an accent or a syllable which is just being typed. */
  let isUnselected = false
  /** The document has not been searched for the query: a hidden bar does not search. */
  let isBehind = true

  /** Marks the matches. The next one comes into view if it was asked for, and the caret stays where it is. */
  function search(isAsked: boolean): void {
    searchSoon.cancel()
    isBehind = false
    isUnselected = isAsked
    error.value = options.isRegexp ? patternError(query.value) : ''
    emitter.emit('searchValue', {
      value: error.value ? '' : query.value,
      opt: options,
      isShown: isAsked && !error.value,
    })
  }

  /** What comes now goes on from the match: it is selected, also that of a search which waits for a pause in the typing. */
  function settle(): void {
    searchSoon.flush()
    if (isUnselected && !error.value) {
      const opt = { ...options, selectHighlight: true }
      emitter.emit('searchValue', { value: query.value, opt, isShown: false })
    }
    isUnselected = false
  }

  function setShown(value: boolean): void {
    settle()
    isShown.value = value
    emitter.emit('search-visibility', value)
  }

  subscribe('file-changed', async ({ markdown }) => {
    if (markdown === undefined) return
    searchSoon.cancel()
    isBehind = true
    await nextTick()
    if (isShown.value && isBehind && store.currentFile) search(false)
  })
  onScopeDispose(searchSoon.cancel)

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
    settle,
    /** The caret has been set in the document. */
    leave() {
      isUnselected = false
    },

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

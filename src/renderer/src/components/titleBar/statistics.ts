import type { KivoOptions } from 'kivo'
import { computed, onWatcherCleanup, shallowRef, watch } from 'vue'
import type { DocumentText } from '../../documentText/textPieces'
import { type IFileState, useEditorStore } from '../../store/editor'
import {
  countInPieces,
  type KnownCounts,
  METRIC_KEYS,
  readingOptions,
  type StatMetric,
  type WordCount,
} from '../../store/editor/countWords'
import { usePreferencesStore } from '../../store/preferences'

const METRIC_CYCLE: readonly StatMetric[] = ['word', 'paragraph', 'character', 'all']
const DEFAULT_STAT_METRIC = 'word'
const DOCUMENT_STATISTICS_METRIC_STORAGE_KEY = 'document-statistics-metric'

/** So many characters are counted in some milliseconds. */
const SHORT = 8000
/** A key that is pressed meanwhile waits no longer than this. */
const IDLE_SLICE_MS = 3
/** On a page that is never idle. */
const LONGEST_WAIT_MS = 200
/** While somebody types, the count follows once in so many milliseconds. */
const INTERVAL_MS = 1000
/** What takes longer than a slice is counted only when nobody has typed for so long. */
const PAUSE_MS = 1000
/**
 * A new count comes with what the next key changes: in a frame of its own it would cost as much as a key. Most people press
 * that within this time.
 */
const NEXT_KEY_MS = 500

export function nextStatMetric(metric: StatMetric): StatMetric {
  return METRIC_CYCLE[METRIC_CYCLE.indexOf(metric) + 1] ?? DEFAULT_STAT_METRIC
}

export function loadStatMetric(): StatMetric {
  try {
    const stored = localStorage.getItem(DOCUMENT_STATISTICS_METRIC_STORAGE_KEY)
    return METRIC_KEYS.find((metric) => metric === stored) ?? DEFAULT_STAT_METRIC
  } catch {
    return DEFAULT_STAT_METRIC
  }
}

export function saveStatMetric(metric: StatMetric): void {
  try {
    localStorage.setItem(DOCUMENT_STATISTICS_METRIC_STORAGE_KEY, metric)
  } catch {
    // The choice then holds for this window only.
  }
}

function inLanguage(locale: string, format: (locale: string) => string): string {
  try {
    return format(locale)
  } catch {
    return format('en')
  }
}

/** Making one takes the browser longer than some keys, and the count changes while somebody types. */
const countFormats = new Map<string, Intl.NumberFormat>()

function countFormat(locale: string): Intl.NumberFormat {
  const format = countFormats.get(locale) ?? new Intl.NumberFormat(locale)
  countFormats.set(locale, format)
  return format
}

/** Short numbers are written alike in all our languages, so a start need not wait for a format. */
function formatCount(value: number, locale: string): string {
  const count = Number.isFinite(value) ? value : 0
  return count < 1000 ? String(count) : inLanguage(locale, (language) => countFormat(language).format(count))
}

/** "3 / 5" while something is selected. */
export function formatCountPair(total: number, selection: number | null | undefined, locale: string): string {
  return [selection ?? [], total]
    .flat()
    .map((count) => formatCount(count, locale))
    .join(' / ')
}

/** Null for a time that the file system does not know. */
export function formatTimestamp(value: number | null | undefined, locale: string): string | null {
  if (!value || !Number.isFinite(value) || value < 0) return null
  return inLanguage(locale, (language) =>
    new Date(value).toLocaleString(language, { dateStyle: 'medium', timeStyle: 'short' }),
  )
}

/** The counts of the current document; null until it has been counted once. Each text is counted once, when idle. */
export function useWordCount() {
  const editor = useEditorStore()
  const preferences = usePreferencesStore()
  const counted = new WeakMap<
    IFileState,
    { readonly text: DocumentText; readonly options: KivoOptions; readonly count: WordCount }
  >()
  const options = computed(() => readingOptions(preferences))
  let countsOfPieces: KnownCounts = new Map()
  const current = shallowRef<WordCount | null>(null)
  /** Somebody is typing in a text that takes longer to count than a slice. */
  let isLong = false
  /** When a text was counted last. */
  let lastTime = -INTERVAL_MS
  let showing = 0

  // With the frame of the key: what changes before its letter is typed has the browser lay out the window once more.
  const showWithFrame = (): void => {
    requestAnimationFrame(show)
  }
  const show = (): void => {
    clearTimeout(showing)
    window.removeEventListener('keydown', showWithFrame, true)
    current.value = (editor.currentFile && counted.get(editor.currentFile)?.count) ?? null
  }
  const showWithNextKey = (): void => {
    clearTimeout(showing)
    showing = window.setTimeout(show, NEXT_KEY_MS)
    window.addEventListener('keydown', showWithFrame, true)
  }

  watch(
    [() => editor.currentFile, () => editor.currentFile?.text, options],
    ([tab, text, options], [lastTab, , lastOptions]) => {
      if (tab !== lastTab) show()
      if (options !== lastOptions) countsOfPieces = new Map()
      const known = tab && counted.get(tab)
      if (!tab || !text || (known?.text === text && known.options === options)) return
      const counting = countInPieces(text.pieces, options, countsOfPieces)
      let [request, pause] = [0, 0]
      const countWhile = (hasTime: () => boolean): boolean => {
        let step = counting.next()
        while (!step.done && hasTime()) step = counting.next()
        if (!step.done) return false
        counted.set(tab, { text, options, count: step.value })
        lastTime = performance.now()
        if (current.value === null) show()
        else showWithNextKey()
        return true
      }
      const countWhenIdle = (): void => {
        const countSome = (deadline: IdleDeadline) => {
          isLong = false
          const time = deadline.didTimeout ? IDLE_SLICE_MS : Math.min(IDLE_SLICE_MS, deadline.timeRemaining())
          const end = performance.now() + time
          if (countWhile(() => performance.now() < end)) return
          isLong = time === IDLE_SLICE_MS
          if (!isLong || pause || current.value === null) countWhenIdle()
          else pause = window.setTimeout(countWhenIdle, PAUSE_MS)
        }
        request = requestIdleCallback(countSome, { timeout: LONGEST_WAIT_MS })
      }
      const rest = isLong ? PAUSE_MS : lastTime + INTERVAL_MS - performance.now()
      // A short document appears with its count.
      if (!known && text.markdown.length <= SHORT) countWhile(() => true)
      else if (known && rest > 0) pause = window.setTimeout(countWhenIdle, rest)
      else countWhenIdle()
      onWatcherCleanup(() => {
        cancelIdleCallback(request)
        clearTimeout(pause)
      })
    },
    { immediate: true },
  )
  return current
}

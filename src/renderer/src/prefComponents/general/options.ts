/*
 * Supplies the options of the general settings' choices, as values with translated labels. The
 * labels are looked up on each call, so a list must be fetched again after a change of language.
 * Zoom and sort order also take a current value, since it decides what they offer or how it is
 * called.
 */
import type { KeyIn, Language } from '#common/i18n'
import { t } from '../../i18n'
import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

/**
 * Thirteen steps from 0.5 to 0.5 + 12 × 0.125 = 2. Multiples of an eighth are exact in binary, so
 * a current zoom of 1.25 equals its step.
 */
const ZOOM_STEPS = Array.from({ length: 13 }, (_, step) => 0.5 + step * 0.125)

/** A zoom between the steps, as a gesture leaves it, stands among them. */
export function getZoomOptions(current: number): SelectOption<number>[] {
  // The set drops a current zoom that is a step already. The comparison is needed because `sort`
  // would otherwise order the numbers as text.
  const factors = [...new Set([...ZOOM_STEPS, current])].sort((a, b) => a - b)
  // One decimal suits the steps, as in 62.5%; a zoom of 1.1 reads 110.0%.
  return factors.map((value) => ({ value, label: `${(value * 100).toFixed(1)}%` }))
}

/** In the order in which they are offered. */
const LANGUAGES: Readonly<Record<Language, KeyIn<'preferences.general.language'>>> = {
  en: 'english',
  'zh-CN': 'chinese',
  'zh-TW': 'traditionalChinese',
  es: 'spanish',
  fr: 'french',
  de: 'german',
  ja: 'japanese',
  ko: 'korean',
  nl: 'dutch',
  pt: 'portuguese',
  tr: 'turkish',
  ru: 'russian',
  it: 'italian',
  pl: 'polish',
}

export const getLanguageOptions = (): SelectOption<string>[] =>
  Object.entries(LANGUAGES).map(([value, name]) => ({
    value,
    label: t(`preferences.general.language.${name}`),
  }))

/**
 * The value `read` takes its label from the message `title`, so value and message name must not be
 * merged.
 */
export const getOpenModeOptions = () =>
  translatedOptions((name) => t(`readingMode.${name}`), ['edit', 'edit'], ['read', 'title'])

export const getTitleBarStyleOptions = () =>
  translatedOptions(
    (name) => t(`preferences.general.window.titleBarStyle.${name}`),
    ['custom', 'custom'],
    ['native', 'native'],
  )

export const getTocPositionOptions = () =>
  translatedOptions(
    (name) => t(`preferences.general.sidebar.${name}`),
    ['left', 'tocLeft'],
    ['right', 'tocRight'],
  )

export const getFileSortByOptions = () =>
  translatedOptions(
    (name) => t(`preferences.general.sidebar.fileSortBy.${name}`),
    ['created', 'creationTime'],
    ['modified', 'modificationTime'],
    ['title', 'filename'],
  )

/**
 * Ascending means A to Z for titles; for either date it means the oldest first.
 */
export const getFileSortOrderOptions = (sortBy: string) =>
  translatedOptions(
    (name) => t(`preferences.general.sidebar.fileSortOrder.${name}`),
    ['asc', sortBy === 'title' ? 'aToZ' : 'oldestFirst'],
    ['desc', sortBy === 'title' ? 'zToA' : 'newestFirst'],
  )

/**
 * `folder` and `blank` have messages of other names; the first of each pair is the value.
 */
export const getStartUpActionOptions = () =>
  translatedOptions(
    (name) => t(`preferences.general.startup.${name}`),
    ['restoreAll', 'restoreAll'],
    ['restoreLastWindow', 'restoreLastWindow'],
    ['openLastFolder', 'openLastFolder'],
    ['folder', 'openDefaultDirectory'],
    ['blank', 'openBlankPage'],
  )

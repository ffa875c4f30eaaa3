import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

const ZOOM_STEPS = Array.from({ length: 13 }, (_, step) => 0.5 + step * 0.125)

/** A zoom between the steps, as a gesture leaves it, stands among them. */
export function getZoomOptions(current: number): SelectOption<number>[] {
  const factors = [...new Set([...ZOOM_STEPS, current])].sort((a, b) => a - b)
  return factors.map((value) => ({ value, label: `${(value * 100).toFixed(1)}%` }))
}

export const getLanguageOptions = () =>
  translatedOptions<string>(
    'preferences.general.language',
    ['en', 'english'],
    ['zh-CN', 'chinese'],
    ['zh-TW', 'traditionalChinese'],
    ['es', 'spanish'],
    ['fr', 'french'],
    ['de', 'german'],
    ['ja', 'japanese'],
    ['ko', 'korean'],
    ['nl', 'dutch'],
    ['pt', 'portuguese'],
    ['tr', 'turkish'],
    ['ru', 'russian'],
    ['it', 'italian'],
    ['pl', 'polish'],
  )

export const getOpenModeOptions = () => translatedOptions('readingMode', ['edit', 'edit'], ['read', 'title'])

export const getTitleBarStyleOptions = () =>
  translatedOptions('preferences.general.window.titleBarStyle', ['custom', 'custom'], ['native', 'native'])

export const getTocPositionOptions = () =>
  translatedOptions('preferences.general.sidebar', ['left', 'tocLeft'], ['right', 'tocRight'])

export const getFileSortByOptions = () =>
  translatedOptions(
    'preferences.general.sidebar.fileSortBy',
    ['created', 'creationTime'],
    ['modified', 'modificationTime'],
    ['title', 'filename'],
  )

export const getFileSortOrderOptions = (sortBy: string) =>
  translatedOptions(
    'preferences.general.sidebar.fileSortOrder',
    ['asc', sortBy === 'title' ? 'aToZ' : 'oldestFirst'],
    ['desc', sortBy === 'title' ? 'zToA' : 'newestFirst'],
  )

export const getStartUpActionOptions = () =>
  translatedOptions(
    'preferences.general.startup',
    ['restoreAll', 'restoreAll'],
    ['restoreLastWindow', 'restoreLastWindow'],
    ['openLastFolder', 'openLastFolder'],
    ['folder', 'openDefaultDirectory'],
    ['blank', 'openBlankPage'],
  )

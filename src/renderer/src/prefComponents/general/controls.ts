/*
 * Lists the general settings in named groups, each setting with the control that edits it and, for
 * a choice, the getter of its options.
 */
import { choice, slider, toggle } from '../plainControls'
import {
  getFileSortByOptions,
  getFileSortOrderOptions,
  getLanguageOptions,
  getOpenModeOptions,
  getTitleBarStyleOptions,
  getTocPositionOptions,
  getZoomOptions,
} from './options'

/**
 * Two choices depend on current values. `zoom` passes its own value so that it is among the
 * options, and `fileSortOrder` passes `fileSortBy`, as the same `asc` is labelled by alphabet for
 * titles and by age for dates.
 */
export const generalControls = {
  language: [choice('language', getLanguageOptions)],
  opening: [choice('defaultOpenMode', getOpenModeOptions)],
  save: [toggle('autoSave'), slider('autoSaveDelay', { min: 1000, max: 10000, step: 100, unit: 'ms' })],
  windowAppearance: [
    choice('titleBarStyle', getTitleBarStyleOptions),
    toggle('hideScrollbar'),
    toggle('smoothScrolling'),
  ],
  windowOpening: [toggle('openFilesInNewWindow'), toggle('openFolderInNewWindow')],
  zoom: [choice('zoom', ({ zoom }) => getZoomOptions(zoom))],
  navigation: [
    choice('tocPosition', getTocPositionOptions),
    toggle('wordWrapInToc'),
    toggle('openedFilesInSidebar'),
    toggle('autoRevealInSidebar'),
    toggle('openFilesInPreviewMode'),
  ],
  fileOrder: [
    choice('fileSortBy', getFileSortByOptions),
    choice('fileSortOrder', ({ fileSortBy }) => getFileSortOrderOptions(fileSortBy)),
  ],
}

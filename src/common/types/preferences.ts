/*
 * Picks from the preferences the five that decide what comes back after a start, with defaults
 * that restore everything, and describes how an attempt to store preferences ended.
 */
import type { Preferences } from '../preferences/schema'

/** What the first window shows after the start; stored in the preferences file. */
const StartupAction = {
  RESTORE_ALL: 'restoreAll',
  RESTORE_LAST_WINDOW: 'restoreLastWindow',
  OPEN_LAST_FOLDER: 'openLastFolder',
  FOLDER: 'folder',
  BLANK: 'blank',
} as const

export type RecoveryPreferences = Pick<
  Preferences,
  'startUpAction' | 'defaultDirectoryToOpen' | 'restoreLayoutState' | 'restoreEditors' | 'restoreViewState'
>

export const RECOVERY_DEFAULTS: RecoveryPreferences = {
  startUpAction: StartupAction.RESTORE_ALL,
  defaultDirectoryToOpen: '',
  restoreLayoutState: true,
  restoreEditors: true,
  restoreViewState: true,
}

/**
 * Check `status` first: only a persisted result carries `preferences`, and only a failed one a
 * `reason`.
 */
export type PreferenceUpdateResult =
  | { readonly status: 'persisted'; readonly preferences: Preferences }
  | { readonly status: 'failed'; readonly reason: 'invalid-data' | 'storage-unavailable' }

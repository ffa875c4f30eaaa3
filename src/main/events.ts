import { TypedEmitter } from '@quirelle/primitives'
import type { DesktopWindow } from 'shell'
import type { GuidePage } from '#common/addresses'
import type { OpenFileOptions } from '#common/applicationState/protocol'
import type { Preferences } from '#common/preferences/schema'
import type { UserData } from '#common/types/userData'

/** Which project root a folder watch belongs to, and the listener for its status. */
export interface RootWatch {
  readonly rootKey: string
  readonly watchToken: string
  readonly onStatus: (status: 'ready' | 'unavailable', error?: string) => void
  /** A folder that was gone is there again: to be watched anew. */
  readonly onReturn?: () => void
}

/**
 * The events that the parts of the main process exchange. No page receives or raises them. Window ids are those of the
 * native windows.
 */
interface MainEvents {
  'app-create-editor-window': []
  'app-create-settings-window': [category?: string]
  'app-open-file-by-id': [windowId: number, path: string, options?: OpenFileOptions]
  'app-open-files-by-id': [windowId: number, paths: readonly string[]]
  'app-open-markdown-by-id': [windowId: number, markdown: string]
  'app-open-directory-by-id': [windowId: number, path: string, inSameWindow?: boolean]
  'app-add-directory-by-id': [windowId: number, path: string]
  'app-open-guide': [page: GuidePage]
  'menu-clear-recently-used': []
  'screen-capture': [window: DesktopWindow]

  'watcher-watch-file': [window: DesktopWindow, path: string]
  'watcher-watch-directory': [window: DesktopWindow, path: string, watch: RootWatch]
  /** Reports a watched file as it is now, as if that were news. */
  'watcher-report-file': [window: DesktopWindow, path: string]
  'watcher-unwatch-file': [window: DesktopWindow, path: string]
  'watcher-unwatch-directory': [window: DesktopWindow, path: string]

  /** The window's own save, which the watcher must not report back to it, with the hash of what is written. */
  'window-saves-file': [windowId: number, path: string, rawSha256: string]
  'window-save-ended': [windowId: number, path: string, isWritten: boolean]
  'window-close-by-id': [windowId: number]
  'window-reload-by-id': [windowId: number]
  'window-toggle-always-on-top': [window: DesktopWindow]

  'set-user-preference': [patch: Partial<Preferences>]
  /** The persisted change, after the new values are in force. */
  'broadcast-preferences-changed': [changed: Partial<Preferences>]
  'broadcast-user-data-changed': [changed: Partial<UserData>]
  'language-changed': [language: string]
}

export const mainEvents = new TypedEmitter<MainEvents>()

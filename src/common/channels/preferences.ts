import type { Preferences } from '../preferences/schema'
import type { PreferenceUpdateResult } from '../types/preferences'
import type { UserData } from '../types/userData'

export interface Requests {
  'lv::preferences::get'(): Preferences
  'lv::preferences::update'(patch: Partial<Preferences>): PreferenceUpdateResult
  /** The chosen folder, or null. */
  'lv::preferences::choose-directory'(): string | null
}

/** What is asked for or stored here comes back as "lv::user-preference". */
export interface Messages {
  'lv::ask-for-user-preference'(): void
  'lv::set-user-preference'(patch: Partial<Preferences>): void
  'lv::ask-for-user-data'(): void
  'lv::set-user-data'(patch: Partial<UserData>): void
  /** Without a path the user is asked for one. */
  'lv::ask-for-modify-image-folder-path'(path?: string): void
  'lv::open-setting-window'(): void
  /** The reply to "settings::before-close": every edit has been sent. */
  'lv::settings-may-close'(): void
}

export interface Pushes {
  'lv::user-preference'(changed: Partial<Preferences & UserData>): void
  'lv::preferences::changed'(preferences: Preferences): void
  'settings::change-tab'(category?: string): void
  'settings::before-close'(): void
}

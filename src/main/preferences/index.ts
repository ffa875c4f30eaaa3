import { isPreferencePatch, type PreferenceKey, type Preferences } from '#common/preferences/schema'
import type { PreferenceUpdateResult } from '#common/types/preferences'
import { mainEvents } from '../events'
import { t } from '../i18n'
import { log } from '../utils/logger'
import { PreferenceFile, type PreferenceFileOptions } from './preferenceFile'

/** What the user has to know about a file of settings that cannot be used. */
export const describeProblem = (path: string, { message }: Error): string =>
  t('session.preferencesUnreadable', { path, reason: message })

/** The user's preferences. Every change that was stored is announced as "broadcast-preferences-changed". */
export class Preference {
  readonly #file: PreferenceFile

  constructor(folder: string, options?: PreferenceFileOptions) {
    this.#file = new PreferenceFile(folder, options)
    if (this.problem) log.warn('Preferences are unavailable; using read-only defaults', this.problem)
    mainEvents.on('set-user-preference', (patch) => this.setItems(patch))
  }

  /** What the user has to know about a file that cannot be used, or null. */
  get problem(): string | null {
    const { failure, path } = this.#file
    return failure && describeProblem(path, failure)
  }

  getAll(): Preferences {
    return this.#file.get()
  }

  getItem<Key extends PreferenceKey>(key: Key): Preferences[Key] {
    return this.#file.getItem(key)
  }

  /** Checks the patch, which may come from a page, and stores all of it or nothing. */
  update(patch: unknown): PreferenceUpdateResult {
    const result = this.#file.update(patch)
    if (result.status === 'persisted' && isPreferencePatch(patch)) {
      mainEvents.emit('broadcast-preferences-changed', { ...patch })
    }
    return result
  }

  /** `update` for callers who can do nothing about a failure. */
  setItems(patch: unknown): PreferenceUpdateResult {
    const result = this.update(patch)
    if (result.status === 'failed') log.warn(`Cannot persist preferences: ${result.reason}`)
    return result
  }

  setItem<Key extends PreferenceKey>(key: Key, value: Preferences[Key]): void {
    this.setItems({ [key]: value })
  }

  /** The line ending of new text. */
  getPreferredEol(): 'lf' | 'crlf' {
    const endOfLine = this.getItem('endOfLine')
    if (endOfLine !== 'default') return endOfLine
    return process.platform === 'win32' ? 'crlf' : 'lf'
  }
}

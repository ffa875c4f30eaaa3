import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  isCompletePreferences,
  isPreference,
  isPreferencePatch,
  type Preferences,
  preferenceRules,
} from '#common/preferences/schema'
import { isPlainObject } from '#common/rules'
import { type PreferenceUpdateResult, RECOVERY_DEFAULTS } from '#common/types/preferences'
import shippedDefaults from '../../../static/preference.json'
import { replaceFileSync } from '../diskProgram/replaceFile'
import { errorCode } from '../filesystem/errors'
import { toError } from '../utils/toError'

export interface PreferenceFileOptions {
  /** The system uses dark colours: so does a new installation. */
  readonly dark?: boolean
  readonly write?: (path: string, contents: string) => void
}

/**
 * The values of a new installation. The shipped file wins over the defaults of the rules, and differs from some on purpose:
 * those are what a page shows until it is sent the stored values. The language is left open: it is detected at the first start.
 */
export function preferenceDefaults(dark = false): Preferences {
  const schemaDefaults = Object.entries(preferenceRules).filter(([, rule]) => rule.default !== undefined)
  const defaults: unknown = structuredClone({
    ...Object.fromEntries(schemaDefaults.map(([key, rule]) => [key, rule.default])),
    ...shippedDefaults,
    ...RECOVERY_DEFAULTS,
    language: '',
    ...(dark ? { theme: 'dark' } : {}),
  })
  if (!isCompletePreferences(defaults)) throw new Error('The shipped preferences break their own schema')
  return defaults
}

/**
 * The user's preferences on disk. Read once. A file that cannot be used is never touched: the run goes on with the
 * defaults and stores nothing. Members that the schema does not know stay in the file and are never used.
 */
export class PreferenceFile {
  readonly exists: boolean
  readonly path: string
  /** Why the file cannot be used, or null. */
  readonly failure: Error | null = null
  readonly #folder: string
  readonly #write: (path: string, contents: string) => void
  #raw: Readonly<Record<string, unknown>> = {}
  #values: Preferences

  constructor(folder: string, { dark, write = replaceFileSync }: PreferenceFileOptions = {}) {
    this.#folder = folder
    this.path = join(folder, 'preferences.json')
    this.#write = write
    this.#values = preferenceDefaults(dark)
    this.exists = existsSync(this.path)
    try {
      this.#raw = readSettings(this.path)
      this.#values = { ...this.#values, ...validMembers(this.#raw) }
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') this.failure = toError(error)
    }
  }

  get readOnly(): boolean {
    return this.failure !== null
  }

  get(): Preferences {
    return structuredClone(this.#values)
  }

  getItem<Key extends keyof Preferences>(key: Key): Preferences[Key] {
    return structuredClone(this.#values[key])
  }

  update(patch: unknown): PreferenceUpdateResult {
    if (!isPreferencePatch(patch)) return { status: 'failed', reason: 'invalid-data' }
    if (this.readOnly) return { status: 'failed', reason: 'storage-unavailable' }
    const next = { ...this.#values, ...structuredClone(patch) }
    try {
      mkdirSync(this.#folder, { recursive: true })
      this.#write(this.path, JSON.stringify({ ...this.#raw, ...next }, null, 2))
    } catch {
      return { status: 'failed', reason: 'storage-unavailable' }
    }
    this.#values = next
    return { status: 'persisted', preferences: this.get() }
  }
}

/** The members of a file of settings. Throws for one that cannot be used. */
export function readSettings(path: string): Record<string, unknown> {
  // Some editors put a byte-order mark before the text; JSON knows none.
  const text = readFileSync(path, 'utf8').replace(/^\uFEFF/, '')
  // A power failure can leave a file empty, or full of zeros: nothing of it would be lost.
  if (!text.replaceAll('\0', '').trim()) return {}
  const parsed: unknown = JSON.parse(text)
  if (!isPlainObject(parsed)) throw new Error('The file holds no JSON object')
  return parsed
}

function validMembers(raw: Readonly<Record<string, unknown>>): Partial<Preferences> {
  const valid: unknown = Object.fromEntries(
    Object.entries(raw).filter(([key, value]) => isPreference(key, value)),
  )
  return isPreferencePatch(valid) ? valid : {}
}

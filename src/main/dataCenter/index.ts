import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { EnvPaths } from '#common/envPaths'
import { accepts, type Rule } from '#common/rules'
import type { UserData } from '#common/types/userData'
import { replaceFileSync } from '../diskProgram/replaceFile'
import { mainEvents } from '../events'
import { describeProblem } from '../preferences'
import { readSettings } from '../preferences/preferenceFile'
import { log } from '../utils/logger'
import { toError } from '../utils/toError'

const SCHEMA: Readonly<Record<string, Rule>> = {
  imageFolderPath: { type: 'string' },
  screenshotFolderPath: { type: 'string' },
  webImages: { type: 'array' },
  cloudImages: { type: 'array' },
  currentUploader: { type: 'string' },
}
const RETIRED_UPLOADERS = ['none', 'github']

/** The user's settings that are not preferences. A file that cannot be used is left alone, and nothing is stored. */
export class DataCenter {
  readonly #path: string
  #values: UserData
  #failure: Error | null = null
  /** True for the whole run when the file cannot be used. */
  readonly readOnly: boolean = false

  constructor({ dataCenterPath, userDataPath }: EnvPaths) {
    this.#path = join(dataCenterPath, 'dataCenter.json')
    const defaults: UserData = {
      imageFolderPath: join(userDataPath, 'images'),
      screenshotFolderPath: join(userDataPath, 'screenshot'),
      webImages: [],
      cloudImages: [],
      currentUploader: 'picgo',
    }
    this.#values = defaults
    try {
      const stored = this.#read()
      const values = { ...defaults, ...stored }
      if (RETIRED_UPLOADERS.includes(values.currentUploader))
        values.currentUploader = defaults.currentUploader
      if (!stored) mkdirSync(values.screenshotFolderPath, { recursive: true })
      if (JSON.stringify(values) !== JSON.stringify(stored)) this.#write(values)
      this.#values = values
    } catch (error) {
      log.error('DataCenter is unavailable; using read-only defaults', error)
      this.readOnly = true
    }
  }

  /** What the user has to know about a file that cannot be used, or null. */
  get problem(): string | null {
    return this.#failure && describeProblem(this.#path, this.#failure)
  }

  getAll(): UserData {
    return structuredClone(this.#values)
  }

  getItem<Key extends keyof UserData>(key: Key): UserData[Key] {
    return structuredClone(this.#values[key])
  }

  /** Stores and announces one value. Rejects when it is of the wrong type or cannot be written. */
  async setItem(key: string, value: unknown): Promise<void> {
    if (this.readOnly) {
      log.error('Cannot update read-only DataCenter storage')
      return
    }
    checkType(key, value)
    if (key === 'screenshotFolderPath') mkdirSync(String(value), { recursive: true })
    const values = { ...this.#values, [key]: value }
    this.#write(values)
    this.#values = values
    mainEvents.emit('broadcast-user-data-changed', { [key]: value })
  }

  /** Stores each member by itself, so that one that fails keeps none of the others. True when all were stored. */
  async setItems(patch: Readonly<Record<string, unknown>>): Promise<boolean> {
    const results = await Promise.allSettled(
      Object.entries(patch).map(([key, value]) => this.setItem(key, value)),
    )
    const failures = results.filter((result) => result.status === 'rejected')
    for (const { reason } of failures) log.error('Cannot update DataCenter', reason)
    return !this.readOnly && failures.length === 0
  }

  /** The stored members, or null when there is no file yet. Throws for a file that is not ours to use. */
  #read(): Partial<UserData> | null {
    if (!existsSync(this.#path)) return null
    try {
      const stored = readSettings(this.#path)
      for (const [key, value] of Object.entries(stored)) checkType(key, value)
      return stored
    } catch (error) {
      this.#failure = toError(error)
      throw error
    }
  }

  #write(values: UserData): void {
    replaceFileSync(this.#path, JSON.stringify(values, null, 2))
  }
}

/** Members that are not in the schema are kept as they are. */
function checkType(key: string, value: unknown): void {
  const rule = Object.hasOwn(SCHEMA, key) ? SCHEMA[key] : undefined
  if (rule && !accepts(value, rule))
    throw new Error(`Config schema violation: ${key} must be of type ${rule.type}`)
}

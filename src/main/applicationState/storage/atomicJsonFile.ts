import { readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { SerialQueue } from '@quirelle/primitives'
import { retryWhileInUse, writeAtomically } from '../../diskProgram/atomicWrite'
import { makeFolder } from '../../diskProgram/folders'
import { errorCode } from '../../filesystem/errors'
import { UnsupportedStateVersion } from '../records/codec'

/** Why a file must not be overwritten during this run. */
export type ProtectionReason = 'unreadable' | 'unsupported-version' | 'invalid-data'

export type LoadResult<T, Fallback = T> =
  | { readonly status: 'loaded'; readonly value: T }
  | { readonly status: 'defaulted'; readonly value: Fallback; readonly reason: 'missing' }
  | { readonly status: 'read-only-defaulted'; readonly value: Fallback; readonly reason: ProtectionReason }

const CODES = { 'unsupported-version': 'ENEWER', 'invalid-data': 'EDAMAGED' } as const

/** A file whose present content could not be read, so that it must not be overwritten during this run. */
export class ProtectedFileError extends Error {
  readonly code: string | undefined

  constructor(
    readonly pathname: string,
    readonly reason: ProtectionReason,
    cause: unknown,
  ) {
    super(`State file is read-only: ${reason}`, { cause })
    this.code = reason === 'unreadable' ? errorCode(cause) : CODES[reason]
  }
}

export interface StorageHooks {
  /** Awaited before each replacement. Its failure is the write's, and the file keeps its content. */
  beforeReplace?(pathname: string, text: string): Promise<void> | void
}

/**
 * A JSON file that is replaced as a whole, and never when its present content could not be read: a damaged file, or one
 * of a newer version, stays as it is while the application runs on defaults.
 */
export class AtomicJsonFile<T, Fallback = T> {
  readonly #fallback: Fallback
  readonly #queue = new SerialQueue()
  #hasBeenRead = false
  #protection: ProtectedFileError | null = null

  /** `parse` makes a checked copy of a value or throws; `encode` returns the compact JSON text in pieces. */
  constructor(
    readonly pathname: string,
    private readonly parse: (value: unknown) => T,
    defaults: () => Fallback,
    private readonly hooks: StorageHooks = {},
    private readonly encode = (value: T): readonly Uint8Array[] => [Buffer.from(JSON.stringify(value))],
  ) {
    this.#fallback = defaults()
  }

  get protection(): ProtectedFileError | null {
    return this.#protection
  }

  load(): Promise<LoadResult<T, Fallback>> {
    return this.#queue.run(() => this.#read())
  }

  /**
   * What reaches the file is the value as it is now, whatever the caller does with it afterwards. With
   * `isObsolete`, the old content goes first where there is no room for both, also when the value cannot be written even then.
   */
  async write(value: T, { isObsolete = false } = {}): Promise<void> {
    const content = this.encode(this.parse(value))
    await this.#queue.run(async () => {
      if (!this.#hasBeenRead) await this.#read()
      if (this.#protection) throw this.#protection
      await makeFolder(dirname(this.pathname), 0o700)
      await this.hooks.beforeReplace?.(this.pathname, Buffer.concat(content).toString())
      const replace = () => writeAtomically(this.pathname, content, { temporary: this.#temporary })
      await retryWhileInUse(replace).catch(async (error) => {
        if (!isObsolete) throw error
        await rm(this.pathname, { force: true })
        await replace()
      })
    })
  }

  /** Deletes the file, unless `validate` throws on its content. A missing file is no error. */
  remove(validate: (value: T) => void): Promise<void> {
    return this.#queue.run(async () => {
      const result = await this.#read()
      if (result.status === 'read-only-defaulted') throw new Error('State file is read-only')
      if (result.status === 'loaded') validate(result.value)
      await rm(this.pathname, { force: true })
      await rm(this.#temporary, { force: true })
    })
  }

  /** Always the same name, so that crashes leave no stray files. */
  get #temporary(): string {
    return `${this.pathname}.tmp`
  }

  async #read(): Promise<LoadResult<T, Fallback>> {
    this.#hasBeenRead = true
    if (this.#protection) return this.#readOnly(this.#protection)
    let text: string
    try {
      text = await readFile(this.pathname, 'utf8')
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') return this.#protect('unreadable', error)
      return { status: 'defaulted', value: structuredClone(this.#fallback), reason: 'missing' }
    }
    try {
      return { status: 'loaded', value: this.parse(JSON.parse(text)) }
    } catch (error) {
      return this.#protect(
        error instanceof UnsupportedStateVersion ? 'unsupported-version' : 'invalid-data',
        error,
      )
    }
  }

  /** From now on and for as long as this object lives, the file is not touched. */
  #protect(reason: ProtectionReason, cause: unknown): LoadResult<T, Fallback> {
    this.#protection = new ProtectedFileError(this.pathname, reason, cause)
    return this.#readOnly(this.#protection)
  }

  #readOnly({ reason }: ProtectedFileError): LoadResult<T, Fallback> {
    return { status: 'read-only-defaulted', value: structuredClone(this.#fallback), reason }
  }
}

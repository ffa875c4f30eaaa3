import { setTimeout as wait } from 'node:timers/promises'
import type { SessionNotification } from '#common/applicationState/protocol'
import { PATIENCE_MS, SilentDiskError } from '../../filesystem'
import { errorCode, isMissing } from '../../filesystem/errors'
import { failureInWords } from '../../filesystem/failureWords'
import { openingFailure, type ReadDocument } from '../documents/reading'

/** No folder reports that a disk was mounted over it. */
const RETURN_CHECK_MS = 2000

/** The disk is not connected, which says nothing about its files. */
const AWAY_CODES = ['ENODEV', 'ENOTCONN', 'ESTALE', 'EHOSTDOWN']

/** The file of a stored document. Its disk may respond late, or come back later. */
export class StoredFile {
  #failure: unknown = null
  readonly #firstReading: Promise<ReadDocument | null>

  constructor(
    private readonly title: string,
    private readonly read: () => Promise<ReadDocument | null>,
  ) {
    this.#firstReading = this.#tryToRead()
  }

  /** What can be had of it for a start. `awaited` says why the rest has to wait, in words for the user. */
  async readInTime(): Promise<{ readonly onDisk: ReadDocument | null; readonly awaited?: string }> {
    const late = wait(PATIENCE_MS, new SilentDiskError(), { ref: false })
    const found = await Promise.race([this.#firstReading, late])
    if (found instanceof SilentDiskError) return { onDisk: null, awaited: failureInWords(found) }
    return { onDisk: found, ...(this.#isAway && { awaited: failureInWords(this.#failure) }) }
  }

  /** Settles when the disk is back: with null when the file cannot be read even so, or is no longer wanted. */
  async readWhenBack(isWanted: () => boolean): Promise<ReadDocument | null> {
    let found = await this.#firstReading
    while (this.#isAway && isWanted()) {
      await wait(RETURN_CHECK_MS, undefined, { ref: false })
      found = await this.#tryToRead()
    }
    return found
  }

  /** Why it could not be read. Whoever has removed or renamed a file knows that. */
  get failureNotice(): SessionNotification | undefined {
    const isExpected = this.#failure === null || isMissing(this.#failure)
    return isExpected ? undefined : openingFailure(this.title, this.#failure)
  }

  get #isAway(): boolean {
    return AWAY_CODES.includes(errorCode(this.#failure) ?? '')
  }

  async #tryToRead(): Promise<ReadDocument | null> {
    try {
      const found = await this.read()
      this.#failure = null
      return found
    } catch (error) {
      this.#failure = error
      return null
    }
  }
}

import { failureInWords } from '../filesystem/failureWords'
import { t } from '../i18n'

/** A failure in words for the user: what could not be done, and why. */
export class SessionFailure extends Error {
  constructor(
    readonly title: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

/** Runs `operation`. What it throws becomes a `SessionFailure` with this title. */
export async function withFailureTitle<T>(title: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation()
  } catch (error) {
    if (error instanceof SessionFailure) throw error
    throw new SessionFailure(title, failureInWords(error), { cause: error })
  }
}

/** What is open cannot be stored. Nothing is lost while the window stays open. */
export function storageFailure(cause?: unknown): SessionFailure {
  return new SessionFailure(t('sideBar.tree.sessionSaveFailed'), t('session.keepWindowOpen'), { cause })
}

import { errorMessage } from '../filesystem/errors'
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

/** Whatever `operation` throws is told as the reason why `title` came true. */
export async function inWords<T>(title: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation()
  } catch (error) {
    if (error instanceof SessionFailure) throw error
    throw new SessionFailure(title, errorMessage(error), { cause: error })
  }
}

/** What is open cannot be stored. Nothing is lost while the window stays open. */
export function storageFailure(cause?: unknown): SessionFailure {
  const message = 'Keep this window open and save your documents before quitting.'
  return new SessionFailure(t('sideBar.tree.sessionSaveFailed'), message, { cause })
}

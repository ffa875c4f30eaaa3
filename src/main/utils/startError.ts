/** A failure that keeps Quirelle from starting and that the user can fix. The message is one line. */
export class StartError extends Error {}

/** A service of the main process could not be built. */
export class InitializationError extends Error {
  constructor(readonly reason: Error) {
    super(reason.message)
  }
}

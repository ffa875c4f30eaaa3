/** What keeps Quirelle from starting and the person at the terminal can mend, said in one line. */
export class StartError extends Error {}

/** A service of the main process could not be built. */
export class InitializationError extends Error {
  constructor(readonly reason: Error) {
    super(reason.message)
  }
}

/** A failure that keeps Quirelle from starting and that the user can fix. The message is one line. */
export class StartError extends Error {}

/** Nothing can be written into the folder of settings and unsaved text. Whoever starts from an icon sees no terminal. */
export class SettingsFolderError extends Error {
  constructor(
    readonly folder: string,
    readonly reason: unknown,
  ) {
    super(`The user data folder cannot be written: ${folder}`, { cause: reason })
  }
}

/** A service of the main process could not be built. */
export class InitializationError extends Error {
  constructor(readonly reason: Error) {
    super(reason.message)
  }
}

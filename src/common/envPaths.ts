/** Where the user's data lies. Fixed when it is made: a run that crosses a month's end keeps its log folder. */
export class EnvPaths {
  readonly userDataPath: string
  readonly logPath: string
  readonly preferencesPath: string
  readonly dataCenterPath: string

  /** @param join the platform's own, of the process or of the page */
  constructor(userDataPath: string, join: (...parts: string[]) => string, now = new Date()) {
    if (!userDataPath) throw new Error('"userDataPath" is not set.')
    this.userDataPath = userDataPath
    this.logPath = join(userDataPath, 'logs', `${now.getFullYear()}${now.getMonth() + 1}`)
    this.preferencesPath = userDataPath
    this.dataCenterPath = userDataPath
  }
}

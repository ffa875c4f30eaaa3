import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop } from 'shell'
import { EnvPaths } from '#common/envPaths'
import type { CommandLine } from '../cli'
import { patchEnvPath } from './envPath'
import { setProcessFlags } from './flags'
import { SettingsFolderError } from './startError'

/** The user's folders, which the shell uses from here on as well. */
export class AppPaths extends EnvPaths {
  constructor(desktop: Pick<Desktop, 'folder' | 'setUserDataFolder'>, userDataPath = '') {
    super(userDataPath || desktop.folder('userData'), join)
    desktop.setUserDataFolder(this.userDataPath)
  }
}

/** How this run was started. */
export interface AppEnvironment {
  readonly paths: AppPaths
  readonly debug: boolean
  /** Editor windows are created with spell checking off. */
  readonly disableSpellcheck: boolean
}

export function setupEnvironment(desktop: Desktop, args: CommandLine): AppEnvironment {
  patchEnvPath()
  forgetMissingTemporaryFolder()
  const verbosity = args['--verbose'] ?? 0
  const environment: AppEnvironment = {
    paths: new AppPaths(desktop, args['--user-data-dir']),
    debug: Boolean(args['--debug'] || process.env.QUIRELLE_DEBUG),
    disableSpellcheck: Boolean(args['--disable-spellcheck']),
  }
  ensureAppDirectories(environment.paths)
  setProcessFlags({ debug: environment.debug, verbosity, safeMode: Boolean(args['--safe']) })
  return environment
}

/** The system's own folder does as well. */
function forgetMissingTemporaryFolder(): void {
  if (existsSync(tmpdir())) return
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) delete process.env[name]
}

function ensureAppDirectories({ userDataPath, logPath }: AppPaths): void {
  try {
    // It holds unsaved text, and the socket that opens files in the running application.
    mkdirSync(userDataPath, { recursive: true, mode: 0o700 })
    tryToWrite(userDataPath)
    mkdirSync(logPath, { recursive: true })
  } catch (error) {
    throw new SettingsFolderError(userDataPath, error)
  }
}

/** Only a write shows that there is room, too. */
function tryToWrite(folder: string): void {
  const probe = join(folder, '.probe')
  try {
    writeFileSync(probe, '?')
  } finally {
    rmSync(probe, { force: true })
  }
}

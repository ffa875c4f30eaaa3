import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop } from 'shell'
import { EnvPaths } from '#common/envPaths'
import type { CommandLine } from '../cli'
import { PATIENCE_MS } from '../filesystem'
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

/**
 * Settles once the folder of settings can be used. `fallSilent` is called when its disk does not respond for some seconds; the
 * function that it returns, when it does after all.
 */
export async function setupEnvironment(
  desktop: Desktop,
  args: CommandLine,
  fallSilent: (folder: string) => () => void,
): Promise<AppEnvironment> {
  patchEnvPath()
  forgetMissingTemporaryFolder()
  const verbosity = args['--verbose'] ?? 0
  const environment: AppEnvironment = {
    paths: new AppPaths(desktop, args['--user-data-dir']),
    debug: Boolean(args['--debug'] || process.env.QUIRELLE_DEBUG),
    disableSpellcheck: Boolean(args['--disable-spellcheck']),
  }
  const { userDataPath } = environment.paths
  let respond = () => {}
  const silence = setTimeout(() => {
    respond = fallSilent(userDataPath)
  }, PATIENCE_MS)
  try {
    // Whatever follows waits for this disk with the whole process.
    await ensureAppDirectories(environment.paths)
  } finally {
    clearTimeout(silence)
    respond()
  }
  setProcessFlags({ debug: environment.debug, verbosity, safeMode: Boolean(args['--safe']) })
  return environment
}

/** The system's own folder does as well. */
function forgetMissingTemporaryFolder(): void {
  if (existsSync(tmpdir())) return
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) delete process.env[name]
}

async function ensureAppDirectories({ userDataPath, logPath }: AppPaths): Promise<void> {
  try {
    // It holds unsaved text, and the socket that opens files in the running application.
    await mkdir(userDataPath, { recursive: true, mode: 0o700 })
    await tryToWrite(userDataPath)
    await mkdir(logPath, { recursive: true })
  } catch (error) {
    throw new SettingsFolderError(userDataPath, error)
  }
}

/** Only a write shows that there is room, too. */
async function tryToWrite(folder: string): Promise<void> {
  const probe = join(folder, '.probe')
  try {
    await writeFile(probe, '?')
  } finally {
    await rm(probe, { force: true })
  }
}

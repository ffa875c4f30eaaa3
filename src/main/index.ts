/*
 * Brings the main process up: it settles the command line, the environment and the log, claims the
 * running instance, then starts the desktop while the application module loads beside it. The
 * `desktop` and `errorHandler` constants are shared by the start, the end on a signal and the
 * handling of failures. What `start` throws and what the desktop reports as `startFailed` both
 * arrive in `endStart`, which chooses an ending by the class of the error.
 */
import { createDesktop, DesktopError } from 'shell'
import type { App } from './app/app'
import { cli } from './cli'
import { disk, startDisk } from './filesystem'
import { t } from './i18n'
import { bridgeFile, shellResources } from './places'
import { Preference } from './preferences'
import { setupEnvironment } from './utils/environment'
import { ErrorHandler } from './utils/errorHandler'
import { initializeLogger, log } from './utils/logger'
import { writeToOutput } from './utils/output'
import { InitializationError, SettingsFolderError, StartError } from './utils/startError'
import { toError } from './utils/toError'
import { VERSION, VERSION_STRING } from './version'

// Child processes and pages read these.
process.env.QUIRELLE_VERSION = VERSION
process.env.QUIRELLE_VERSION_STRING = VERSION_STRING

const desktop = createDesktop({
  name: 'Quirelle',
  resources: shellResources,
  bridgeFile,
  argv: process.argv,
  diskTasks: disk,
})
const errorHandler = new ErrorHandler(desktop)
desktop.on('startFailed', endStart)

try {
  await start()
} catch (error) {
  await endStart(error)
}

/** The order matters: each step relies on what those before it have settled. */
async function start(): Promise<void> {
  const args = await cli(desktop.versions)
  const env = await setupEnvironment(desktop, args, (folder) => errorHandler.showSilence(folder))
  initializeLogger(env.paths.logPath)
  // With these two listeners Node no longer ends the process on such an error; it is logged and
  // the process goes on. They follow `initializeLogger` because they write to the log.
  process.on('uncaughtException', (error) => log.error('Main uncaughtException:', error.stack))
  process.on('unhandledRejection', (reason) => log.error('Main unhandledRejection:', reason))
  if (args['--disable-gpu']) desktop.addSwitch('disable-gpu')
  // A second instance leaves here, before it reads the preferences or loads the application.
  if (!(await desktop.claim())) {
    await writeToOutput(t('error.otherInstanceDetected'))
    return desktop.exit(0)
  }

  const preferences = new Preference(env.paths.preferencesPath)
  if (!preferences.getItem('smoothScrolling')) desktop.addSwitch('disable-smooth-scrolling')
  // While the desktop starts, which takes longest, everything else is loaded and built, and the first documents are read.
  log.verbose('Starting the desktop')
  const starting = desktop.start()
  const loading = import('./app').then(({ buildApplication }) => {
    startDisk(env.paths.userDataPath, env.paths.logPath)
    return buildApplication(desktop, env, preferences, args)
  })
  // Somebody may start Quirelle again, or open a file, before the application is there.
  desktop.on('launchedAgain', async (request) => (await loading).launchedAgain(request))
  desktop.on('openFile', async (path) => (await loading).openFromSystem(path))
  // The signals are handled only once both halves are there. `application.start` is called as soon
  // as loading ends, perhaps before the desktop is up, and so gets `started` as a promise to wait
  // for.
  const started = Promise.all([loading, starting]).then(([application]) => endWithSystem(application))
  await Promise.all([started, loading.then((application) => application.start(started))])
}

/** Logging out, a terminal that closes, Ctrl+C in it. */
function endWithSystem(application: App): void {
  for (const signal of ['SIGTERM', 'SIGHUP', 'SIGINT']) {
    // A listener takes away Node's own exit on the signal. `finally` makes sure that the process
    // still ends when the preparation rejects.
    process.on(signal, () => application.prepareForEnd().finally(() => desktop.exit(0)))
  }
}

async function endStart(error: unknown): Promise<void> {
  if (error instanceof StartError) {
    log.error(error.message)
    desktop.exit(1)
  } else if (error instanceof DesktopError) {
    await errorHandler.endStart(error.message)
  } else if (error instanceof SettingsFolderError) {
    await errorHandler.endWithoutSettings(error)
  } else if (error instanceof InitializationError) {
    await errorHandler.endWithStartupError(error.reason)
  } else {
    await errorHandler.handle(t('error.unexpectedMainProcess'), toError(error), 'main')
  }
}

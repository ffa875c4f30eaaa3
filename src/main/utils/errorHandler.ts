import { arch, release, type } from 'node:os'
import type { Desktop } from 'shell'
import type { ErrorReport } from '#common/channels/application'
import { matchSupportedLanguage } from '#common/i18n'
import { failureInWords } from '../filesystem/failureWords'
import { setLanguage, t } from '../i18n'
import { PreferenceFile } from '../preferences/preferenceFile'
import { VERSION_STRING } from '../version'
import { log } from './logger'
import { writeToOutput } from './output'
import { withSourceNames } from './sourceNames'
import type { SettingsFolderError } from './startError'

/** For unattended runs: end at the first unexpected error, or show no dialogs. */
const EXIT_ON_ERROR = Boolean(process.env.QUIRELLE_EXIT_ON_ERROR)
const SHOW_ERROR_DIALOG = !process.env.QUIRELLE_ERROR_INTERACTION

/** Takes every error that nobody has caught, in the main process or in a page. */
export class ErrorHandler {
  readonly #desktop: Desktop
  #isReady = false
  #isShowing = false

  constructor(desktop: Desktop) {
    this.#desktop = desktop
    desktop.on('ready', () => {
      this.#isReady = true
    })
    for (const stream of [process.stdout, process.stderr]) stream.on('error', ignoreClosedReader)
    process.on('uncaughtException', (error) => {
      void this.handle(t('error.unexpectedMainProcess'), error, 'main')
    })
    desktop.messages.on('lv::handle-renderer-error', (_sender, error: ErrorReport) => {
      void this.handle(t('error.unexpectedRendererProcess'), error, 'renderer')
    })
  }

  /** Settles when the dialog, if there is one, is closed. A page has logged its errors itself. */
  async handle(title: string, error: ErrorReport, origin: 'main' | 'renderer'): Promise<void> {
    const stack = withSourceNames(error.stack ?? '')
    if (origin === 'main') log.error(exceptionToString(error.message, stack, origin))
    if (EXIT_ON_ERROR) {
      await writeToOutput(`${t('error.terminatedDueToError')}\n`)
      this.#desktop.exit(1)
    } else if (!this.#isReady) {
      if (SHOW_ERROR_DIALOG) await this.#desktop.dialogs.showError(title, stack)
      this.#desktop.exit(1)
    } else if (SHOW_ERROR_DIALOG && !this.#isShowing) {
      this.#isShowing = true
      await this.#show(title, stack).finally(() => {
        this.#isShowing = false
      })
    }
  }

  /** Preferences were not read yet, but may be readable: they say in which language to speak. */
  async endWithoutSettings({ folder, reason }: SettingsFolderError): Promise<void> {
    const chosen = new PreferenceFile(folder).getItem('language')
    setLanguage(chosen || matchSupportedLanguage(this.#desktop.locale) || 'en')
    await this.endStart(`${failureInWords(reason)}\n${t('error.settingsFolder', { path: folder })}`)
  }

  /** The start goes on when the disk of the settings responds. Returns what takes the message away then. */
  showSilence(folder: string): () => void {
    setLanguage(matchSupportedLanguage(this.#desktop.locale) || 'en')
    const title = t('fileFailure.diskSilent')
    const text = t('error.settingsSilent', { path: folder })
    const answer = new AbortController()
    if (EXIT_ON_ERROR || !SHOW_ERROR_DIALOG) log.error(`${title}\n${text}`)
    else void this.#desktop.dialogs.showError(title, text, answer.signal)
    return () => answer.abort()
  }

  /** For what the user can put right. Whoever starts from an icon sees no terminal. */
  async endStart(reason: string): Promise<void> {
    const title = t('error.startupError')
    if (EXIT_ON_ERROR || !SHOW_ERROR_DIALOG) log.error(`${title}\n${reason}`)
    else await this.#desktop.dialogs.showError(title, reason)
    this.#desktop.exit(1)
  }

  /** For a service that could not be built: nothing works without it. */
  async endWithStartupError(error: Error): Promise<void> {
    const hint = error.message.includes('Config schema violation') ? t('error.configSchemaViolation') : ''
    log.error(t('error.initializationFailed', { hint }), error)
    if (!EXIT_ON_ERROR && SHOW_ERROR_DIALOG) {
      const text = `${hint}${error.message}\n\n${withSourceNames(error.stack ?? '')}`
      await this.#desktop.dialogs.showError(t('error.startupError'), text)
    }
    this.#desktop.exit(1)
  }

  async #show(title: string, stack: string): Promise<void> {
    const { button } = await this.#desktop.dialogs.showMessage(null, {
      type: 'error',
      message: title,
      detail: stack,
      buttons: [t('common.ok'), t('error.copyError')],
      defaultButton: 0,
      cancelButton: 0,
    })
    if (button === 1) await this.#desktop.clipboard.writeText(`${title}\n${stack}`)
  }
}

function ignoreClosedReader(error: NodeJS.ErrnoException): void {
  if (error.code !== 'EPIPE' && error.code !== 'EIO') throw error
}

function exceptionToString(message: string, stack: string, origin: string): string {
  return [
    `Version: ${VERSION_STRING}`,
    `OS: ${type()} ${arch()} ${release()} (${process.platform})`,
    `Type: ${origin}`,
    `Date: ${new Date().toUTCString()}`,
    `Message: ${message}`,
    `Stack: ${stack}`,
    '',
  ].join('\n')
}

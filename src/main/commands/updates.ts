/*
 * Runs update checks on behalf of a window: a command or a page message starts one, the updater's
 * events report the outcome to that window's page, and the page's answer starts the download. The
 * handlers share the running flag and the window that asked last.
 */
import type { Desktop, DesktopWindow } from 'shell'
import type { Push } from '#common/channels'
import { COMMANDS } from '#common/commands'
import { pushTo } from '../channels'
import type { CommandManager } from './commandManager'

/** One check at a time. Its outcome goes to the window that asked, and only there can the user agree to a download. */
export function loadUpdateCommands(
  commands: CommandManager,
  { messages, updates }: Pick<Desktop, 'messages' | 'updates'>,
): void {
  let runningUpdate = false
  let notified: DesktopWindow | undefined

  const checkUpdates = (window?: DesktopWindow) => {
    if (runningUpdate) return
    runningUpdate = true
    // Kept after the check has ended, because the 'downloaded' handler still needs the window.
    notified = window
    updates.check()
  }
  const end = (...outcome: Push) => {
    runningUpdate = false
    pushTo(notified?.page, ...outcome)
  }

  updates.on('available', () =>
    end('lv::UPDATE_AVAILABLE', 'Found an update, do you want download and install now?'),
  )
  updates.on('notAvailable', () => end('lv::UPDATE_NOT_AVAILABLE', 'Current version is up-to-date.'))
  // An error without a message falls back to its string form: `new Error('')` is shown as "Error".
  updates.on('error', (error) => end('lv::UPDATE_ERROR', error.message || String(error)))
  updates.on('downloaded', () => {
    notified?.page.push('lv::UPDATE_DOWNLOADED', 'Update downloaded, application will be quit for update...')
    // Quitting waits for a later turn of the event loop, so the push above is made first.
    setImmediate(() => updates.quitAndInstall())
  })

  commands.add(COMMANDS.FILE_CHECK_UPDATE, checkUpdates)
  messages.on('lv::check-for-update', ({ window }) => checkUpdates(window))
  messages.on('lv::NEED_UPDATE', (_sender, { needUpdate }) => {
    if (needUpdate) updates.download()
    else runningUpdate = false
  })
}

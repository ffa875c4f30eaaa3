/*
 * Tells pages whether a program can be found and which command runs pandoc; a failed lookup
 * becomes an answer, `false` or a null command, so the page's request does not reject.
 */
import type { Messages } from 'shell'
import { log } from '../utils/logger'
import { resolvePandocCommand } from './pandoc'
import { resolveCommand } from './resolveCommand'

/** Which of the user's programs are installed. */
export function registerCmdHandlers(messages: Messages): void {
  messages.handle('lv::cmd::exists', async (_, name: string) => {
    return (await resolveCommand(name).catch(() => null)) !== null
  })
  messages.handle('lv::pandoc::command', async () => {
    try {
      return await resolvePandocCommand()
    } catch (error) {
      log.error('Failed to resolve the pandoc command:', error)
      return { command: null }
    }
  })
}

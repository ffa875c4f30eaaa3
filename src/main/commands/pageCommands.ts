import type { DesktopWindow } from 'shell'
import { COMMAND_TABLE, COMMANDS } from '#common/commands'
import { pushTo } from '../channels'
import type { CommandManager } from './commandManager'

/** Commands that the page of the window carries out itself. */
export function loadPageCommands(commands: CommandManager): void {
  for (const id of Object.values(COMMANDS)) {
    const { push } = COMMAND_TABLE[id]
    if (push) commands.add(id, (window?: DesktopWindow) => pushTo(window?.page, ...push))
  }
}

import type { Desktop } from 'shell'
import type { ManagedFileActionsOf } from '../app/services'
import { CommandManager } from './commandManager'
import { loadFileCommands } from './fileCommands'
import { loadPageCommands } from './pageCommands'
import { loadWindowCommands } from './windowCommands'

/** All commands of the main process. Further groups are added here. */
export function createCommands(desktop: Desktop, managedActions: ManagedFileActionsOf): CommandManager {
  const commands = new CommandManager()
  loadPageCommands(commands)
  loadFileCommands(commands, desktop, managedActions)
  loadWindowCommands(commands)
  return commands
}

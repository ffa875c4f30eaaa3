/*
 * Builds the main process's one command manager by handing it to the loader of each group, which
 * adds its own ids.
 */
import type { Desktop } from 'shell'
import { CommandManager } from './commandManager'
import type { ManagedFileActionsOf } from './fileCommands'
import { loadFileCommands } from './fileCommands'
import { loadPageCommands } from './pageCommands'
import { loadImportCommands } from './pandocCommands'
import { loadUpdateCommands } from './updates'
import { loadWindowCommands } from './windowCommands'

/** All commands of the main process. */
export function createCommands(
  desktop: Desktop,
  managedActions: ManagedFileActionsOf,
  imageFolder: () => string,
  lastFolder: () => string | undefined,
): CommandManager {
  // An id added by two loaders throws here, at the start. Both folders are passed as functions and
  // asked for at each use, so later changes count.
  const commands = new CommandManager()
  loadPageCommands(commands)
  loadFileCommands(commands, desktop, managedActions, lastFolder)
  loadImportCommands(commands, desktop, imageFolder, lastFolder)
  loadUpdateCommands(commands, desktop)
  loadWindowCommands(commands, desktop)
  return commands
}

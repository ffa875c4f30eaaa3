/*
 * Serves as the entry point of the shell: it re-exports the public modules and builds the desktop
 * from its options.
 */
import type { Desktop, DesktopOptions } from './desktop'
import { carryOutDiskTasksWith } from './diskTasks'
import { ShellDesktop } from './shellDesktop'

export * from './clipboard'
export * from './desktop'
export * from './dialogs/dialogs'
export * from './menus/menus'
export * from './messages'
export * from './network'
export * from './pages'
export * from './spelling/spelling'
export type { UpdateEvents, Updates } from './updates'
export * from './windows'

/** Makes the desktop of this process. It starts nothing by itself. */
export function createDesktop(options: DesktopOptions): Desktop {
  // Applies to the whole module, not to this desktop alone; without the option, the current tasks
  // stay.
  if (options.diskTasks) carryOutDiskTasksWith(options.diskTasks)
  return new ShellDesktop(options)
}

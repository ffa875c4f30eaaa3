/*
 * Builds the page's globals, starts watching its shortcuts and then exposes each global by name;
 * an error in one step is logged and skips the rest.
 */
import { toPlatform } from '#common/keyboard/accelerator'
import type { ShellConnection } from './connection'
import { createPageGlobals } from './pageGlobals'
import { watchShortcuts } from './shortcuts'

declare const shell: ShellConnection

try {
  const globals = createPageGlobals(shell)
  watchShortcuts(shell, toPlatform(globals.process.platform))
  for (const [name, value] of Object.entries(globals)) shell.expose(name, value)
} catch (error) {
  console.error(error)
}

/** Switches of the whole run, settled before anything else of the application exists. */
export let QUIRELLE_DEBUG = false
/** How often "--verbose" was given. */
export let QUIRELLE_DEBUG_VERBOSE = 0
/** The user's keybindings file is not read. */
export let QUIRELLE_SAFE_MODE = false

export function setProcessFlags(flags: { debug: boolean; verbosity: number; safeMode: boolean }): void {
  QUIRELLE_DEBUG = flags.debug
  QUIRELLE_DEBUG_VERBOSE = flags.verbosity
  QUIRELLE_SAFE_MODE = flags.safeMode
}

/**
 * The version, bare and with a "v" for error reports.
 */
export const VERSION = '0.24.0'
export const VERSION_STRING = `v${VERSION}`

/**
 * Guesses the operating system from the user agent, once at load.
 */
const userAgent = globalThis.navigator?.userAgent ?? ''

export const isOsx = userAgent.includes('Mac')
export const isWin = /win32|wow32|win64|wow64/i.test(userAgent)

export const DISK_FULL = 'The disk is full: Quirelle needs about 1 GB for its packages and its build.'

/** A failure that the person at the terminal can do something about, said in one line. */
export class SetUpError extends Error {}

/** @param {unknown} error */
export function failInOneLine(error) {
  console.error(describe(error))
  process.exit(1)
}

/** @param {unknown} error */
function describe(error) {
  if (error instanceof SetUpError) return error.message
  const known =
    error instanceof Error
      ? explain(`${/** @type {NodeJS.ErrnoException} */ (error).code} ${error.message}`)
      : null
  return known || `Quirelle could not be set up: ${String(error).split('\n')[0]}`
}

/**
 * What the user can do about the failure that `output` describes, or null when it is none of the usual ones.
 *
 * @param {string} output
 */
export function explain(output) {
  if (/ENOSPC|EDQUOT/.test(output)) return DISK_FULL
  if (
    /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT|ENOTCACHED/.test(
      output,
    )
  ) {
    return 'The packages could not be fetched: the package registry cannot be reached. Check the network and start again.'
  }
  if (/EACCES|EPERM|EROFS/.test(output)) return 'Quirelle could not be set up: its folder cannot be written.'
  return null
}

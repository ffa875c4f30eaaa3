import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import arg from 'arg'

const OPTIONS = {
  '--debug': Boolean,
  '--safe': Boolean,
  '--new-window': Boolean,
  '-n': '--new-window',
  '--read-only': Boolean,
  '--user-data-dir': String,
  '--disable-gpu': Boolean,
  '--disable-spellcheck': Boolean,
  '--verbose': arg.COUNT,
  '-v': '--verbose',
  '--version': Boolean,
  '--help': Boolean,
  '-h': '--help',
}

/**
 * A parsed command line: each option that was given under its long name, and in `_` the paths. Options that are not
 * ours, the shell's among them, stand in `_` as well: whoever opens paths skips what begins with "--".
 */
export type CommandLine = arg.Result<typeof OPTIONS>

/**
 * The arguments of a complete vector. When the process is a generic program (`defaultApp`), the first argument that is
 * no option, or the one that names `entryPath`, is the application and no argument of the user's.
 */
export function userArguments(argv: readonly string[], defaultApp: boolean, entryPath?: string): string[] {
  const given = argv.slice(1)
  if (!defaultApp) return given
  const entry = given.findIndex(
    (argument) =>
      !argument.startsWith('-') && (entryPath === undefined || resolve(argument) === resolve(entryPath)),
  )
  return given.filter((_, index) => index !== entry)
}

export function parseArgs(argv = userArguments(process.argv, true), permissive = true): CommandLine {
  const parsed = arg(OPTIONS, { argv: [...argv], permissive })
  return { ...parsed, _: parsed._.map(fileUriToPath) }
}

/** Anything but the address of a local file stays as it is. */
function fileUriToPath(argument: string): string {
  if (!argument.startsWith('file://')) return argument
  try {
    return fileURLToPath(argument)
  } catch {
    return argument
  }
}

/*
 * Turns the process's arguments into a `CommandLine`, or prints help or version and ends the
 * process. Parsing itself is left to the parser; what is added here is the choice of the user-data
 * folder, where an explicit option comes before a portable folder beside the application.
 * Arguments that cannot be parsed surface as a `StartError`.
 */
import { lstatSync, type Stats } from 'node:fs'
import { arch, release, type } from 'node:os'
import { join, resolve } from 'node:path'
import { errorMessage } from '@quirelle/primitives'
import type { Desktop } from 'shell'
import { applicationFolder } from '../places'
import { log } from '../utils/logger'
import { writeToOutput } from '../utils/output'
import { StartError } from '../utils/startError'
import { VERSION_STRING } from '../version'
import { type CommandLine, parseArgs, userArguments } from './parser'

export { type CommandLine, parseArgs, userArguments } from './parser'

/**
 * Serves the help text alone: a new row here does not make the parser accept an option.
 */
const USAGE: readonly [alias: string, option: string, description: string][] = [
  ['', '--debug', 'Enable debug mode'],
  ['', '--safe', 'Disable plugins and other user configuration'],
  ['-n', '--new-window', 'Open a new window on second-instance'],
  ['', '--read-only', 'Open the specified files in read-only mode'],
  ['', '--user-data-dir', 'Change the user data directory'],
  ['', '--disable-gpu', 'Disable GPU hardware acceleration'],
  ['', '--disable-spellcheck', 'Disable built-in spellchecker'],
  ['-v', '--verbose', 'Be verbose'],
  ['', '--version', 'Print version information'],
  ['-h', '--help', 'Print this help message'],
]

/** The process's own command line. `--help` and `--version` print their text and end the process here. */
export async function cli(versions: Desktop['versions']): Promise<CommandLine> {
  const args = parseOwnArguments()
  // Neither call returns, so with both options given only the help is printed.
  if (args['--help']) await printAndExit(usageText())
  if (args['--version']) await printAndExit(versionText(versions))
  const userDataFolder = args['--user-data-dir']
  // A relative path is resolved against the working directory now, so a later change of directory
  // does not move it. The portable folder is looked at only when no folder was given.
  return { ...args, '--user-data-dir': userDataFolder ? resolve(userDataFolder) : portableFolder() }
}

function parseOwnArguments(): CommandLine {
  try {
    return parseArgs(userArguments(process.argv, true, process.argv[1]))
  } catch (error) {
    throw new StartError(errorMessage(error))
  }
}

/** A user-data folder that travels with the application, when there is one. Its settings can name programs to run. */
function portableFolder(): string | undefined {
  const folder = join(applicationFolder, '..', '..', 'quirelle-user-data')
  // `lstatSync` does not follow links, so a symbolic link in this place is no directory and is
  // passed over. A missing folder gives undefined instead of an error.
  const stats = lstatSync(folder, { throwIfNoEntry: false })
  if (!stats?.isDirectory()) return undefined
  if (isMineAlone(stats)) return folder
  log.error(`The settings in "${folder}" are not used: the folder is not yours, or others can write to it.`)
  return undefined
}

/** Windows tells no owner. Where each user has a group of their own, it has the user's number. */
function isMineAlone({ uid, gid, mode }: Stats): boolean {
  // Picks the write bits that must be off. Mode 0o775 passes when the group has the user's number,
  // as only 0o002 is tested; with another group, 0o020 is found and the folder is refused.
  const writers = gid === uid ? 0o002 : 0o022
  return !process.getuid || (uid === process.getuid() && (mode & writers) === 0)
}

function usageText(): string {
  const options = USAGE.map(([alias, option, description]) => {
    // Options without an alias get four spaces in its place, as wide as "-n, ", so that the long
    // names line up.
    const names = `    ${alias ? `${alias}, ` : '    '}${option}`
    return `${names.padEnd(34)}${description}`
  })
  return ['Usage: quirelle [commands] [path ...]', '', '  Available commands:', '', ...options, ''].join('\n')
}

function versionText({ runtime, shell, engine }: Desktop['versions']): string {
  return [
    `Quirelle: ${VERSION_STRING}`,
    `Node: ${runtime}`,
    `Shell: ${shell}`,
    `Chromium: ${engine || 'not started'}`,
    `OS: ${type()} ${arch()} ${release()}`,
    '',
  ].join('\n')
}

async function printAndExit(text: string): Promise<never> {
  // `process.exit` does not wait for pending output, so the text has to be written first.
  await writeToOutput(text)
  process.exit(0)
}

import { resolve } from 'node:path'
import type { LaunchRequest } from 'shell'
import { type CommandLine, parseArgs, userArguments } from '../cli'
import { normalizeCliMarkdownPath } from '../filesystem/markdownPath'
import type { PathRequest } from './services'

/** What a second start wants of this process. Its other options have no effect here. */
export function readLaunch(request: LaunchRequest): { paths: PathRequest[]; inNewWindow: boolean } {
  const args = parseArgs(userArguments(request.arguments, true, process.argv[1]))
  return {
    paths: requestedPaths(args, request.workingFolder),
    inNewWindow: Boolean(args['--new-window']),
  }
}

/** The files and folders that a command line names. What cannot be opened is left out. */
export function requestedPaths(args: CommandLine, workingFolder: string): PathRequest[] {
  return args._.filter((argument) => !argument.startsWith('--')).flatMap((argument) => {
    const found = normalizeCliMarkdownPath(resolve(workingFolder, argument))
    return found ? [{ ...found, ...(args['--read-only'] ? { readOnly: true } : {}) }] : []
  })
}

import { resolve } from 'node:path'
import type { LaunchRequest } from 'shell'
import type { PathRequest } from '../applicationState/startup/pathRequest'
import { type CommandLine, parseArgs, userArguments } from '../cli'
import { isFile2, linkTarget } from '../filesystem/files'
import { isNameLost, normalizeCliMarkdownPath } from '../filesystem/markdownPath'

/** Called for a file that exists but cannot be opened, and for a link that leads nowhere. */
type Refuse = (path: string) => void

/** What a second start wants of this process. Its other options have no effect here. */
export function readLaunch(
  request: LaunchRequest,
  refuse: Refuse,
): { paths: PathRequest[]; inNewWindow: boolean } {
  const args = parseArgs(userArguments(request.arguments, true, process.argv[1]))
  return {
    paths: requestedPaths(args, request.workingFolder, refuse),
    inNewWindow: Boolean(args['--new-window']),
  }
}

/** The files and folders that a command line names. What cannot be opened is left out. */
export function requestedPaths(args: CommandLine, workingFolder: string, refuse: Refuse): PathRequest[] {
  return args._.filter((argument) => !argument.startsWith('--')).flatMap((argument) => {
    const path = resolve(workingFolder, argument)
    const found = normalizeCliMarkdownPath(path)
    if (!found && (isFile2(path) || linkTarget(path) || isNameLost(path))) refuse(path)
    return found ? [{ ...found, ...(args['--read-only'] ? { readOnly: true } : {}) }] : []
  })
}

import { resolve } from 'node:path'
import type { LaunchRequest } from 'shell'
import type { PathRequest } from '../applicationState/startup/pathRequest'
import { type CommandLine, parseArgs, userArguments } from '../cli'
import { disk } from '../disk'

/** Called for a file that exists but cannot be opened, and for a link that leads nowhere. */
type Refuse = (path: string) => void

/** What a second start wants of this process. Its other options have no effect here. */
export async function readLaunch(
  request: LaunchRequest,
  refuse: Refuse,
): Promise<{ paths: PathRequest[]; inNewWindow: boolean }> {
  const args = parseArgs(userArguments(request.arguments, true, process.argv[1]))
  return {
    paths: await requestedPaths(args, request.workingFolder, refuse),
    inNewWindow: Boolean(args['--new-window']),
  }
}

/** The files and folders that a command line names. What cannot be opened is left out. */
export async function requestedPaths(
  args: CommandLine,
  workingFolder: string,
  refuse: Refuse,
): Promise<PathRequest[]> {
  const paths = args._.filter((argument) => !argument.startsWith('--')).map((argument) =>
    resolve(workingFolder, argument),
  )
  const found = await Promise.all(
    paths.map((path) => disk.normalizeCliMarkdownPath(path).catch(() => 'refused' as const)),
  )
  return found.flatMap((request, index) => {
    if (request === 'refused') refuse(paths[index] ?? '')
    if (!request || request === 'refused') return []
    return [{ ...request, ...(args['--read-only'] ? { readOnly: true } : {}) }]
  })
}

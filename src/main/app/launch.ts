import { resolve } from 'node:path'
import type { LaunchRequest } from 'shell'
import type { PathRequest } from '../applicationState/startup/pathRequest'
import { type CommandLine, parseArgs, userArguments } from '../cli'
import { patientDisk } from '../filesystem'

/** What becomes of paths that cannot be opened at once. */
interface Exceptions {
  /** Called for a file that exists but cannot be opened, and for a link that leads nowhere. */
  refuse(path: string): void
  /** The disk does not respond. `found` settles when it does. */
  postpone(path: string, found: Promise<readonly PathRequest[]>): void
}

/** What a second start wants of this process. Its other options have no effect here. */
export async function readLaunch(
  request: LaunchRequest,
  exceptions: Exceptions,
): Promise<{ paths: PathRequest[]; inNewWindow: boolean }> {
  const args = parseArgs(userArguments(request.arguments, true, process.argv[1]))
  return {
    paths: await requestedPaths(args, request.workingFolder, exceptions),
    inNewWindow: Boolean(args['--new-window']),
  }
}

/** The files and folders that a command line names. What cannot be opened is left out. */
export async function requestedPaths(
  args: CommandLine,
  workingFolder: string,
  { refuse, postpone }: Exceptions,
): Promise<PathRequest[]> {
  const ask = async (path: string, fallSilent: () => void): Promise<readonly PathRequest[]> => {
    const disk = patientDisk(fallSilent)
    const found = await disk.normalizeCliMarkdownPath(path).catch(() => 'refused' as const)
    if (found === 'refused') refuse(path)
    if (!found || found === 'refused') return []
    return [{ ...found, ...(args['--read-only'] ? { readOnly: true } : {}) }]
  }
  const find = (path: string) =>
    new Promise<readonly PathRequest[]>((goOn) => {
      const found = ask(path, () => {
        postpone(path, found)
        goOn([])
      })
      void found.then(goOn)
    })
  const paths = args._.filter((argument) => !argument.startsWith('--'))
  return (await Promise.all(paths.map((path) => find(resolve(workingFolder, path))))).flat()
}

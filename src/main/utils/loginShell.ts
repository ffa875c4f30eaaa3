import { type ChildProcess, spawn } from 'node:child_process'
import { userInfo } from 'node:os'
import { basename, delimiter, isAbsolute } from 'node:path'
import { prependToEnvPath } from './envPath'

const BEGIN_MARKER = '__QUIRELLE_PATH_BEGIN__'
const END_MARKER = '__QUIRELLE_PATH_END__'
const SHELL_COMMAND = `echo ${BEGIN_MARKER}; printenv PATH; echo ${END_MARKER}`
const SHELL_TIMEOUT = 5000
/** In characters of the decoded output. */
const SHELL_MAX_BUFFER = 8 * 1024 * 1024
const MAX_ATTEMPTS = 3

let heldImport: Promise<boolean> | null = null
let attempts = 0

/**
 * Puts the folders of the user's login shell first on PATH. The shell succeeds at most once in a run and is started at
 * most three times, however many callers ask; those that come while it runs share its result. Never fails.
 */
export async function ensureShellEnvPath(): Promise<void> {
  if (!heldImport) {
    if (attempts >= MAX_ATTEMPTS) return
    attempts += 1
    heldImport = importShellEnvPath()
  }
  const current = heldImport
  const succeeded = await current
  // A shell that ran out of time under load often succeeds for the next caller.
  if (!succeeded && heldImport === current) heldImport = null
}

async function importShellEnvPath(): Promise<boolean> {
  const shell = process.platform === 'win32' ? null : loginShell()
  if (!shell) return true
  const folders = await readLoginShellPath(shell)
  if (!folders) return false
  prependToEnvPath(folders)
  return true
}

function loginShell(): string | null {
  const shell = process.env.SHELL || accountShell()
  if (!shell || !isAbsolute(shell) || ['nologin', 'false'].includes(basename(shell))) return null
  return shell
}

function accountShell(): string | null {
  try {
    return userInfo().shell
  } catch {
    return null
  }
}

/** The folders that the shell reports, or null when nothing usable came from it. */
function readLoginShellPath(shell: string): Promise<string[] | null> {
  return new Promise((resolve) => {
    // A process group of its own, so that whatever the start-up files leave running ends with the shell.
    const child = spawn(shell, ['-ilc', SHELL_COMMAND], {
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    let output = ''
    let finished = false
    const finish = (folders: string[] | null) => {
      if (finished) return
      finished = true
      clearTimeout(timer)
      child.stdout.destroy()
      killGroup(child)
      resolve(folders)
    }
    const timer = setTimeout(() => finish(parseShellPath(output)), SHELL_TIMEOUT)
    child.stdout.setEncoding('utf8').on('data', (chunk: string) => {
      const searched = Math.max(0, output.length - END_MARKER.length)
      if (output.length < SHELL_MAX_BUFFER) output += chunk
      if (output.includes(END_MARKER, searched)) finish(parseShellPath(output))
    })
    child.on('error', () => finish(null))
    child.on('close', () => finish(parseShellPath(output)))
  })
}

function killGroup(shell: ChildProcess): void {
  try {
    if (shell.pid) process.kill(-shell.pid, 'SIGKILL')
  } catch {
    shell.kill('SIGKILL')
  }
}

/** Start-up files may print before, between and after the markers; the first line of folders between them counts. */
function parseShellPath(output: string): string[] | null {
  const begin = output.lastIndexOf(BEGIN_MARKER)
  const end = output.indexOf(END_MARKER, begin)
  if (begin < 0 || end < 0) return null
  for (const line of output.slice(begin + BEGIN_MARKER.length, end).split(/\r?\n/)) {
    const folders = line
      .trim()
      .split(delimiter)
      .filter((folder) => isAbsolute(folder))
    if (folders.length > 0) return folders
  }
  return []
}

import { accessSync, constants, statSync } from 'node:fs'
import { join } from 'node:path'
import { extraPathDirs } from '../utils/envPath'
import { ensureShellEnvPath } from '../utils/loginShell'

interface CommandHints {
  /** The user's explicit choice: nothing else is tried. */
  readonly override?: string
  /** Where the program is usually installed. */
  readonly preferred?: readonly string[]
}

type Environment = Readonly<Record<string, string | undefined>>

/**
 * What to start a program of the user with: its bare name when PATH leads to it, else a path; null when it is nowhere.
 * A desktop application often has a shorter PATH than the user's terminal, so the login shell is asked before giving up.
 */
export async function resolveCommand(name: string, { override, preferred = [] }: CommandHints = {}) {
  if (override) return isExecutableFile(override) ? override : null
  const found = preferred.find(isExecutableFile) ?? lookUp(name)
  if (found) return found
  await ensureShellEnvPath()
  return lookUp(name)
}

/** The file that PATH leads to for a bare name. Windows starts batch files in its own way only: they do not count. */
export function findOnPath(name: string, platform = process.platform, env: Environment = process.env) {
  return (
    candidates(name, platform, env).find((path) => isExecutableFile(path) && !isBatchFile(path, platform)) ??
    null
  )
}

export function isBatchFile(path: string, platform = process.platform): boolean {
  return platform === 'win32' && /\.(bat|cmd)$/i.test(path.trim())
}

function lookUp(name: string): string | null {
  if (!name.trim() || /[\\/]/.test(name)) return null
  if (candidates(name, process.platform, process.env).some(isExecutableFile)) return name
  const folders = extraPathDirs(process.platform, process.env)
  return folders.map((folder) => join(folder, name)).find(isExecutableFile) ?? null
}

function candidates(name: string, platform: NodeJS.Platform, env: Environment): string[] {
  const endings = platform === 'win32' ? (env.PATHEXT || '.COM;.EXE;.BAT;.CMD').split(';') : ['']
  const folders = (env.PATH ?? '').split(platform === 'win32' ? ';' : ':').filter(Boolean)
  return folders.flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
}

/** A file that this process may run. Windows knows no such permission: there every file passes. */
function isExecutableFile(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

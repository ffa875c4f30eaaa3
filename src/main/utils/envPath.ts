/*
 * Works out folders where commands may lie and changes the PATH of this process, which child
 * processes inherit by default. The candidates depend on the platform and on variables such as
 * HOME; nobody checks that they exist. New folders are joined to the current ones, behind or in
 * front, and PATH is written back without empty entries or repeats.
 */
import { delimiter, posix, win32 } from 'node:path'

type Environment = Readonly<Record<string, string | undefined>>

const SYSTEM_BIN_DIRS: Readonly<Record<string, readonly string[]>> = {
  darwin: [
    '/opt/homebrew/bin',
    '/usr/local/bin',
    '/usr/local/lib/node_modules/.bin',
    '/usr/bin',
    '/bin',
    '/Library/TeX/texbin',
  ],
  linux: ['/usr/local/bin', '/usr/local/lib/node_modules/.bin', '/usr/bin', '/bin'],
}

/**
 * Folders where package managers put commands such as pandoc. An application started from a desktop launcher often gets
 * a short PATH that lacks them.
 */
export function extraPathDirs(platform: NodeJS.Platform, env: Environment): string[] {
  if (platform === 'win32') return unique(windowsShimDirs(env))
  const prefix = env.npm_config_prefix
  return unique([
    ...(SYSTEM_BIN_DIRS[platform] ?? []),
    ...userBinDirs(platform, env.HOME),
    ...(prefix ? [posix.join(prefix, 'bin')] : []),
  ]).filter((folder) => posix.isAbsolute(folder))
}

/** Guesses come after what the launcher provided. */
export function patchEnvPath(): void {
  appendToEnvPath(extraPathDirs(process.platform, process.env))
}

/**
 * A folder that is already on PATH keeps its earlier place.
 */
export function appendToEnvPath(folders: readonly string[]): void {
  if (folders.length > 0) writeEnvPath([...readEnvPath(), ...folders])
}

/**
 * A folder that is already on PATH moves forward: `/own:/guess` before `/usr/bin:/guess:/bin`
 * gives `/own:/guess:/usr/bin:/bin`.
 */
export function prependToEnvPath(folders: readonly string[]): void {
  if (folders.length > 0) writeEnvPath([...folders, ...readEnvPath()])
}

function readEnvPath(): string[] {
  // An empty entry would stand for the current directory on POSIX systems.
  return (process.env.PATH ?? '').split(delimiter).filter(Boolean)
}

function writeEnvPath(folders: readonly string[]): void {
  process.env.PATH = unique(folders).join(delimiter)
}

function userBinDirs(platform: NodeJS.Platform, home: string | undefined): string[] {
  if (!home) return []
  const pnpm = platform === 'darwin' ? 'Library/pnpm' : '.local/share/pnpm'
  return [pnpm, '.local/bin', '.volta/bin', '.bun/bin', '.yarn/bin', '.npm-global/bin', '.npm/bin'].map(
    (folder) => posix.join(home, folder),
  )
}

function windowsShimDirs(env: Environment): string[] {
  const { ProgramData, USERPROFILE, LOCALAPPDATA } = env
  return [
    ...(ProgramData ? [win32.join(ProgramData, 'chocolatey', 'bin')] : []),
    ...(USERPROFILE ? [win32.join(USERPROFILE, 'scoop', 'shims')] : []),
    ...(LOCALAPPDATA ? [win32.join(LOCALAPPDATA, 'Microsoft', 'WinGet', 'Links')] : []),
  ]
}

/**
 * A Set keeps the order of first insertion, so the earlier of two equal folders decides the place.
 */
function unique(folders: readonly string[]): string[] {
  return [...new Set(folders)]
}

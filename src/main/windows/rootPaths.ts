import { accessSync, constants, opendirSync, realpathSync, statSync } from 'node:fs'
import path, { dirname, join, relative, resolve } from 'node:path'
import { containsPath } from '#common/filesystem/paths'

/** The real path of a folder that can be read; throws for everything else. */
export function resolveRoot(pathname: string): string {
  const real = realpathSync(pathname)
  if (!statSync(real).isDirectory()) throw new Error('Not a directory')
  accessSync(real, constants.R_OK | constants.X_OK)
  opendirSync(real).closeSync()
  return real
}

/** What the real path of a folder that cannot be reached would be: the existing part of the way is resolved. */
export function resolveUnavailableRoot(pathname: string): string {
  const absolute = resolve(pathname)
  for (let ancestor = absolute; ; ancestor = dirname(ancestor)) {
    try {
      return join(realpathSync(ancestor), relative(ancestor, absolute))
    } catch {
      if (ancestor === dirname(ancestor)) return absolute
    }
  }
}

/** The real path, or the absolute one of something that does not exist. */
export function resolveExistingPath(pathname: string): string {
  try {
    return realpathSync(pathname)
  } catch {
    return resolve(pathname)
  }
}

/** Whether one of two folders contains the other. */
export function overlap(a: string, b: string): boolean {
  return containsPath(path, a, b) || containsPath(path, b, a)
}

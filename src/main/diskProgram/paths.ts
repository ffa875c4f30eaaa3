import { stat } from 'node:fs/promises'
import { isAbsolute, join, normalize, resolve } from 'node:path'
import picomatch from 'picomatch'
import { log } from '../utils/logger'
import { isDirectory, isFile, linkTarget } from './files'

/** Whether two paths name the same file, also where the file system ignores letter case. */
export async function isSamePath(pathA: string, pathB: string): Promise<boolean> {
  if (!pathA || !pathB) return false
  const a = normalize(pathA)
  const b = normalize(pathB)
  if (a.length !== b.length) return false
  if (a === b) return true
  return a.toLowerCase() === b.toLowerCase() && isSameFile(a, b)
}

/** Two existing paths that reach one file, by whatever names. */
export async function isSameFile(pathA: string, pathB: string): Promise<boolean> {
  try {
    const a = await stat(pathA, { bigint: true })
    const b = await stat(pathB, { bigint: true })
    return a.dev === b.dev && a.ino === b.ino
  } catch {
    return false
  }
}

/**
 * Whether a path matches one of the globs. One without a slash is matched against the last part of the path, as in
 * ignore files. An invalid glob matches nothing.
 */
export function pathExcluder(patterns: readonly string[]): (pathname: string) => boolean {
  const matchers = patterns.flatMap((pattern) => compile(pattern) ?? [])
  return (pathname) => matchers.some((matches) => matches(pathname))
}

function compile(pattern: string): picomatch.Matcher | null {
  try {
    return picomatch(pattern, { basename: !pattern.includes('/'), dot: true })
  } catch {
    return null
  }
}

/** The absolute path, a link resolved; empty when the link leads to neither a file nor a folder. */
export async function normalizeAndResolvePath(pathname: string): Promise<string> {
  const target = await linkTarget(pathname)
  if (target === null) return resolve(pathname)
  if ((await isFile(target)) || (await isDirectory(target))) return target
  log.error(`Cannot resolve link target "${pathname}" (${target}).`)
  return ''
}

/** Where a link written in a document of the folder `dirname` leads; the folder is empty for an unsaved document. */
export async function resolveLocalLinkTarget(
  link: string,
  dirname: string,
): Promise<{ pathname: string; anchor: string }> {
  const whole = linkedPath(link, dirname)
  const hash = link.indexOf('#')
  // "C#.md" is the name of a file when there is such a file.
  if (hash <= 0 || (await isFile(whole))) return { pathname: whole, anchor: '' }
  return { pathname: linkedPath(link.slice(0, hash), dirname), anchor: link.slice(hash + 1) }
}

function linkedPath(target: string, dirname: string): string {
  const decoded = decodePath(target)
  return normalize(dirname && !isAbsolute(target) ? join(dirname, decoded) : decoded)
}

function decodePath(target: string): string {
  try {
    return decodeURIComponent(target)
  } catch {
    return target
  }
}

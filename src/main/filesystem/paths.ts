import { statSync } from 'node:fs'
import { isAbsolute, join, normalize, resolve } from 'node:path'
import picomatch from 'picomatch'
import { log } from '../utils/logger'
import { isDirectory, isFile, linkTarget } from './files'

/** Whether two paths name the same file, also where the file system ignores letter case. */
export function isSamePathSync(pathA: string, pathB: string, isNormalized = false): boolean {
  if (!pathA || !pathB) return false
  const a = isNormalized ? pathA : normalize(pathA)
  const b = isNormalized ? pathB : normalize(pathB)
  if (a.length !== b.length) return false
  if (a === b) return true
  return a.toLowerCase() === b.toLowerCase() && isSameFile(a, b)
}

/** Two existing paths that reach one file, by whatever names. */
export function isSameFile(pathA: string, pathB: string): boolean {
  try {
    const a = statSync(pathA, { bigint: true })
    const b = statSync(pathB, { bigint: true })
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
export function normalizeAndResolvePath(pathname: string): string {
  const target = linkTarget(pathname)
  if (target === null) return resolve(pathname)
  if (isFile(target) || isDirectory(target)) return target
  log.error(`Cannot resolve link target "${pathname}" (${target}).`)
  return ''
}

/** Where a link written in a document of the folder `dirname` leads; the folder is empty for an unsaved document. */
export function resolveLocalLinkTarget(link: string, dirname: string): { pathname: string; anchor: string } {
  const whole = linkedPath(link, dirname)
  const hash = link.indexOf('#')
  // "C#.md" is the name of a file when there is such a file.
  if (hash <= 0 || isFile(whole)) return { pathname: whole, anchor: '' }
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

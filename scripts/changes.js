import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join, sep } from 'node:path'

export const root = join(import.meta.dirname, '..')
export const buildFolder = join(root, 'build')

/** What each part of the build is made from. */
const SOURCES = {
  shell: ['shell/src'],
  bridge: ['src/bridge', 'src/common'],
  main: ['src/main', 'src/common', 'shell/src', 'kivo/src', 'static'],
  pages: ['src/renderer', 'src/common', 'kivo/src', 'static'],
}
const ALWAYS = ['scripts', 'drawings/src', 'primitives/src', 'package-lock.json']

/** @typedef {{ name: string, fingerprint: string }} ChangedTarget */

/**
 * The parts of the build whose sources are not those of their last build.
 *
 * @returns {ChangedTarget[]}
 */
export function changedTargets() {
  const seen = new Map()
  const fingerprintOf = (/** @type {string} */ path) => {
    if (!seen.has(path)) seen.set(path, fingerprint(join(root, path)))
    return seen.get(path)
  }
  return Object.entries(SOURCES)
    .map(([name, sources]) => ({
      name,
      fingerprint: [...ALWAYS, ...sources].map(fingerprintOf).join(' '),
    }))
    .filter((target) => target.fingerprint !== readStamp(target.name))
}

/** @param {string} name */
export function stampFile(name) {
  return join(buildFolder, name, '.sources')
}

/** @param {string} name */
function readStamp(name) {
  try {
    return readFileSync(stampFile(name), 'utf8')
  } catch {
    return null
  }
}

/**
 * Changes whenever a file below `path` is added, removed or written. Sizes and times are enough and cost a few
 * milliseconds; test files do not count.
 *
 * @param {string} path
 */
function fingerprint(path) {
  let files = 0
  let newest = 0
  let hash = 0
  const visit = (/** @type {string} */ file) => {
    const { mtimeMs, size } = statSync(file)
    files += 1
    newest = Math.max(newest, mtimeMs)
    hash = (hash * 31 + size + Math.round(mtimeMs)) % 4294967291
  }
  const walk = (/** @type {string} */ folder) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      // `join` would take a quarter of the time, at every start.
      const child = folder + sep + entry.name
      if (entry.isDirectory()) walk(child)
      else if (!entry.name.includes('.test.')) visit(child)
    }
  }
  if (statSync(path).isDirectory()) walk(path)
  else visit(path)
  return `${files}:${newest}:${hash}`
}

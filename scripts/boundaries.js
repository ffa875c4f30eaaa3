// Fails when an import crosses one of the house's boundaries.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'

const root = join(import.meta.dirname, '..')

/** What each area may import of the others; itself and packages from the registry go without saying. */
const MAY_IMPORT = {
  kivo: [],
  shell: [],
  'src/common': [],
  'src/bridge': ['src/common'],
  'src/renderer': ['src/common', 'kivo'],
  'src/main': ['src/common', 'shell'],
}

/** The main process has no page: of the engine it may use only what needs none. */
const PAGE_FREE = {
  'src/main': ['kivo/src/utils/logger', 'kivo/src/utils/wordCount', 'kivo/src/config/options'],
}

const AREAS = /** @type {(keyof typeof MAY_IMPORT)[]} */ (Object.keys(MAY_IMPORT))
const IMPORT =
  /(?:^|[\s;}])(?:import|export)\b[^'"`;]*?from\s*['"]([^'"]+)['"]|\bimport\s*\(?\s*['"]([^'"]+)['"]/g

/** @param {string} path */
function areaOf(path) {
  return AREAS.find((area) => path === area || path.startsWith(`${area}/`))
}

/** @param {string} folder @returns {string[]} */
function sourcesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return entry.name === 'node_modules' ? [] : sourcesBelow(path)
    return /\.(ts|js|vue)$/.test(entry.name) ? [path] : []
  })
}

/** @param {string} file @returns {string[]} */
export function crossingsIn(file) {
  const path = relative(root, file).split(sep).join('/')
  const area = areaOf(path)
  if (!area) return []
  const isTest = /\.test\.ts$/.test(path) || path.includes('/test/')
  return [...readFileSync(file, 'utf8').matchAll(IMPORT)].flatMap((match) => {
    const specifier = match[1] ?? match[2]
    const target = specifier.startsWith('.')
      ? relative(root, join(dirname(file), specifier))
          .split(sep)
          .join('/')
      : specifier
    const targetArea = areaOf(target)
    if (!targetArea || targetArea === area)
      return target.startsWith('test/') && !isTest ? [`${path} imports ${target}`] : []
    const allowed =
      MAY_IMPORT[area].includes(/** @type {never} */ (targetArea)) ||
      PAGE_FREE[/** @type {keyof typeof PAGE_FREE} */ (area)]?.includes(target)
    return allowed ? [] : [`${path} imports ${target}`]
  })
}

export function findCrossings() {
  return AREAS.flatMap((area) => sourcesBelow(join(root, area))).flatMap(crossingsIn)
}

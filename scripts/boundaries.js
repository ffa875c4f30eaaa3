// Fails when an import crosses a boundary between the areas, or when modules load one another in a circle.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'

const root = join(import.meta.dirname, '..')

/** These import none of the others, which all may import them. */
const OPEN_TO_ALL = ['drawings', 'primitives']

/** What each area may import of the others. Itself and packages from the registry are always allowed. */
const MAY_IMPORT = {
  drawings: [],
  primitives: [],
  kivo: [],
  shell: [],
  'src/common': [],
  'src/bridge': ['src/common'],
  'src/renderer': ['src/common', 'kivo'],
  'src/main': ['src/common', 'shell'],
}

/** The names of the engine's actions need no page: every area of the application may use them. */
const PAGE_FREE = 'kivo/actions'

/** The engine's helpers know nothing of it but its constants. */
const UTILS = 'kivo/src/utils'
const UTILS_MAY_IMPORT = [UTILS, 'kivo/src/config']

/** What touches the disks of documents and folders runs in a process of its own, and this is its program. */
const DISK_PROGRAM = 'src/main/diskProgram'

/** Whoever uses these touches disks. */
const TOUCHING_DISKS = [DISK_PROGRAM, 'shell/diskTasks', 'node:fs']

/** The main process would wait with everything for a disk that does not respond. These modules read and write its own files. */
const OWN_FILES = [
  'app/screenshot',
  'applicationState/storage/atomicJsonFile',
  'applicationState/storage/stores',
  'cli/index',
  'dataCenter/index',
  'filesystem/ownData',
  'i18n/index',
  'ipc/bootInfo',
  'ipc/resolveCommand',
  'ipc/upload/index',
  'keyboard/keybindings',
  'keyboard/keyboardLayout',
  'menu/recentDocuments',
  'preferences/preferenceFile',
  'utils/environment',
  'utils/logger',
  'utils/sourceNames',
]

/** What these modules may use for that. */
const OWN_FILE_ACCESS = [
  'node:fs',
  'node:fs/promises',
  `${DISK_PROGRAM}/atomicWrite`,
  `${DISK_PROGRAM}/folders`,
  `${DISK_PROGRAM}/replaceFile`,
]

/** The kinds of blocks stand on no floor here: they hold the texts, and what is typed makes blocks. */
const BLOCKS = 'kivo/src/block'

/**
 * The floors of the engine, of its text blocks and of the pages, from the ground up. What a module loads first stands on its own
 * floor or below; what it loads on demand, and types, may stand above.
 *
 * @type {Record<string, string[][]>}
 */
const FLOORS = {
  'kivo/src': [
    ['assets', 'config', 'i18n', 'locales'],
    ['utils'],
    ['event'],
    ['page'],
    ['inline'],
    ['state'],
    ['selection'],
    ['history'],
    ['export'],
    ['block'],
    ['clipboard'],
    ['search'],
    ['commands'],
    ['editor'],
    ['ui'],
    ['appearance', 'engine', 'index', 'kivo'],
  ],
  [BLOCKS]: [['base', 'writing'], ['formatting'], ['typed'], ['keys', 'content']],
  'src/renderer/src': [
    ['assets', 'bus', 'config', 'documentText', 'i18n', 'log', 'messages', 'notification', 'util'],
    ['store'],
    ['codeMirror', 'commands', 'contextMenu', 'node', 'services', 'spellchecker'],
    ['components', 'prefComponents', 'router'],
    ['bootstrap', 'main', 'pages'],
  ],
}

const AREAS = /** @type {(keyof typeof MAY_IMPORT)[]} */ (Object.keys(MAY_IMPORT))
const IMPORT =
  /(?:^|[\s;}])(?:import|export)\b(?<type>\s+type\b)?[^'"`;=(]*?from\s*['"](?<from>[^'"]+)['"]|\bimport\s*(?<later>\()?\s*['"](?<bare>[^'"]+)['"]/g

/**
 * @typedef {object} Import
 * @property {string} target a path from the root without its ending, or the name of a package
 * @property {boolean} loadsFirst false for types, and for what is loaded on demand
 * @property {boolean} isType
 */

/** @param {string} path @param {string} folder */
const isWithin = (path, folder) => path === folder || path.startsWith(`${folder}/`)

/** @param {string} path */
const areaOf = (path) => AREAS.find((area) => isWithin(path, area))

/** @param {string} folder @returns {string[]} */
function sourcesBelow(folder) {
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap((entry) => {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) return entry.name === 'node_modules' ? [] : sourcesBelow(path)
    return /\.(ts|js|vue)$/.test(entry.name) ? [path] : []
  })
}

/** @param {string} path @returns {Import[]} */
function importsOf(path) {
  return [...readFileSync(join(root, path), 'utf8').matchAll(IMPORT)].map(({ groups = {} }) => {
    const specifier = groups.from ?? groups.bare
    const target = specifier.startsWith('.')
      ? posix.join(posix.dirname(path), specifier)
      : specifier.replace(/^#common\//, 'src/common/').replace(/^@quirelle\//, '')
    return { target, loadsFirst: !groups.type && !groups.later, isType: Boolean(groups.type) }
  })
}

/** @param {string} path */
const isTestCode = (path) => /\.test\.ts$/.test(path) || /\/test(ing)?\//.test(path)

/** @param {string} path @param {string} target */
function mayImport(path, target) {
  const area = areaOf(path)
  const targetArea = areaOf(target)
  const isTest = isTestCode(path)
  if (!area || !targetArea) return isTest || !target.startsWith('test/')
  if (OPEN_TO_ALL.includes(targetArea) && !OPEN_TO_ALL.includes(area)) return true
  if (isWithin(path, UTILS) && !isTest) return UTILS_MAY_IMPORT.some((folder) => isWithin(target, folder))
  return (
    targetArea === area ||
    MAY_IMPORT[area].includes(/** @type {never} */ (targetArea)) ||
    (target === PAGE_FREE && area.startsWith('src/'))
  )
}

/** @param {string} path @param {Import} imported */
function touchesForeignDisks(path, { target, isType }) {
  if (!isWithin(path, 'src/main') || isWithin(path, DISK_PROGRAM) || isTestCode(path) || isType) return false
  if (!TOUCHING_DISKS.some((module) => isWithin(target, module))) return false
  return !OWN_FILE_ACCESS.includes(target) || !OWN_FILES.some((module) => path === `src/main/${module}.ts`)
}

/** @param {string} path @param {Import} imported */
function leadsUp(path, { target, loadsFirst }) {
  if (!loadsFirst || isTestCode(path)) return false
  const houses = Object.keys(FLOORS).filter((folder) => isWithin(path, folder) && isWithin(target, folder))
  return houses.some((house) => {
    /** @param {string} module with or without its ending */
    const floorOf = (module) => {
      const [name] = posix.relative(house, module).split(/[/.]/)
      return FLOORS[house].findIndex((floor) => floor.includes(name))
    }
    const floor = floorOf(path)
    return floorOf(target) > floor && (floor >= 0 || house !== BLOCKS)
  })
}

/**
 * In a circle, one module finds the other's constants and classes unset; which one depends on the order of imports.
 *
 * @param {Map<string, Import[]>} modules
 */
function circlesIn(modules) {
  /** @param {string} target */
  const fileOf = (target) =>
    ['', '.ts', '.js', '/index.ts']
      .map((ending) => posix.join(target + ending))
      .find((path) => modules.has(path))
  /** @type {string[]} */
  const circles = []
  const finished = new Set()
  /** @param {string} path @param {string[]} trail */
  const visit = (path, trail) => {
    if (finished.has(path)) return
    if (trail.includes(path)) {
      circles.push(`import circle: ${[...trail.slice(trail.indexOf(path)), path].join(' → ')}`)
      return
    }
    for (const { target, loadsFirst } of modules.get(path) ?? []) {
      const file = loadsFirst && fileOf(target)
      if (file) visit(file, [...trail, path])
    }
    finished.add(path)
  }
  for (const path of modules.keys()) visit(path, [])
  return circles
}

export function findCrossings() {
  const modules = new Map(AREAS.flatMap(sourcesBelow).map((path) => [path, importsOf(path)]))
  const crossings = [...modules].flatMap(([path, imports]) =>
    imports
      .filter(
        (imported) =>
          !mayImport(path, imported.target) || leadsUp(path, imported) || touchesForeignDisks(path, imported),
      )
      .map(({ target }) => `${path} imports ${target}`),
  )
  return [...crossings, ...circlesIn(modules)]
}

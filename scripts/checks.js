import { spawn } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { findCrossings } from './boundaries.js'
import { buildFolder, root } from './changes.js'

const require = createRequire(import.meta.url)
const bin = (/** @type {string} */ name) => join(root, 'node_modules', '.bin', name)

const PROJECTS = [
  'scripts',
  'primitives',
  'drawings',
  'kivo',
  'shell',
  'shell/src/page',
  'src/common',
  'src/bridge',
  'src/main',
  'test',
]

/** @typedef {{ passed: number, failed: number }} Outcome */

/** Types, lint and import boundaries. */
export async function checkSources() {
  const checks = await Promise.all([checkTypes(), checkPageTypes(), lint(), checkBoundaries()])
  const passed = checks.filter(Boolean).length
  return { passed, failed: checks.length - passed }
}

async function checkTypes() {
  const results = []
  for (const project of PROJECTS)
    results.push(await report(`types of ${project}`, bin('tsc'), ['-p', join(root, project)]))
  return results.every(Boolean)
}

/** The checker of the pages' components works with TypeScript 6 only; everything else uses the faster 7. */
function checkPageTypes() {
  const compiler = JSON.stringify(require.resolve('typescript-for-vue/lib/tsc'))
  const script = `require('vue-tsc').run(${compiler})`
  return report('types of src/renderer', process.execPath, [
    '-e',
    script,
    '--',
    'vue-tsc',
    '-p',
    join(root, 'src/renderer'),
  ])
}

function lint() {
  return report('lint', bin('biome'), ['check', '--error-on-warnings', '--max-diagnostics=50'])
}

function checkBoundaries() {
  const crossings = findCrossings()
  say('import boundaries', crossings.length === 0, crossings.join('\n'))
  return crossings.length === 0
}

/**
 * @param {string[]} parts paths, or names of tests where no such path is there
 * @returns {Promise<Outcome>}
 */
export async function runTests(parts) {
  const reportFile = join(buildFolder, `tests-${process.pid}.json`)
  const paths = parts.filter((part) => !part.includes(' '))
  const names = parts.filter((part) => part.includes(' '))
  const files = paths.length > 0 ? paths : filesWith(names)
  // It is read as a regular expression, and the names of tests have brackets.
  const patterns = names.map((name) => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  const filters = [...files, ...patterns.flatMap((pattern) => ['-t', pattern])]
  const outputs = ['--reporter=default', '--reporter=json', `--outputFile.json=${reportFile}`]
  const status = await run(bin('vitest'), ['run', '--passWithNoTests', ...outputs, ...filters], 'inherit')
  if (!existsSync(reportFile)) return { passed: 0, failed: 1 }
  const result = JSON.parse(readFileSync(reportFile, 'utf8'))
  rmSync(reportFile)
  // A file that cannot even be loaded, or an error outside any test, is not counted among the failed tests.
  const failed = result.numFailedTests || (status.code === 0 ? 0 : 1)
  if (result.numPassedTests + failed > 0) return { passed: result.numPassedTests, failed }
  console.error(`No test has "${parts.join('" and "')}" in its path or its name`)
  return { passed: 0, failed: 1 }
}

/**
 * The test files in which one of the names stands: to open every file takes minutes. None for a name that is put together
 * from several texts, as those of tables are, which means all files.
 *
 * @param {string[]} names
 */
function filesWith(names) {
  if (names.length === 0) return []
  const isTestWithName = (/** @type {string} */ file) =>
    file.endsWith('.test.ts') && names.some((name) => readFileSync(join(root, file), 'utf8').includes(name))
  return ['drawings/src', 'kivo/src', 'primitives/src', 'shell', 'src', 'test'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .map((file) => join(folder, file))
      .filter(isTestWithName),
  )
}

/**
 * @param {string} name
 * @param {string} program
 * @param {string[]} parameters
 */
async function report(name, program, parameters) {
  const { code, output } = await run(program, parameters, 'pipe')
  say(name, code === 0, output)
  return code === 0
}

/**
 * @param {string} name
 * @param {boolean} passed
 * @param {string} details
 */
function say(name, passed, details) {
  console.log(passed ? `✓ ${name}` : `✗ ${name}\n${details.trimEnd()}`)
}

/**
 * @param {string} program
 * @param {string[]} parameters
 * @param {'inherit' | 'pipe'} output
 * @returns {Promise<{ code: number | null, output: string }>}
 */
function run(program, parameters, output) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, parameters, {
      cwd: root,
      stdio: ['ignore', output, output],
      shell: process.platform === 'win32',
    })
    let text = ''
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => (text += chunk))
    child.on('error', reject)
    child.on('close', (code) => resolve({ code, output: text }))
  })
}

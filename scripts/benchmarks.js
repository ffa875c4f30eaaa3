/*
 * Bundles each chosen benchmark into a temporary folder, runs it in a Node process of its own and
 * prints its figures as a table. The child hands its figures over in a JSON file, since its output
 * goes straight to the terminal.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'rolldown'
import { root } from './changes.js'

const folder = join(root, 'test', 'bench')
const LIMIT_MINUTES = 30

/** @typedef {{ what: string, value: number, unit: string, reference?: string, referenceValue?: number }} Figure */

/**
 * @param {string[]} names
 * @returns {Promise<boolean>} whether every benchmark ran to its end
 */
export async function runBenchmarks(names) {
  // Without names every benchmark runs; otherwise one matching part of the file name is enough.
  const files = readdirSync(folder).filter(
    (file) => file.endsWith('.bench.ts') && (names.length === 0 || names.some((name) => file.includes(name))),
  )
  let complete = true
  for (const file of files) {
    console.log(`\n${file.replace('.bench.ts', '')}`)
    // The call stands before "&&", so a benchmark that failed does not keep the later ones from
    // running.
    complete = (await runBenchmark(file)) && complete
  }
  return complete
}

/** @param {string} file */
async function runBenchmark(file) {
  // Inside node_modules, so that packages that are not bundled are found from there.
  const output = mkdtempSync(join(root, 'node_modules', '.bench-'))
  try {
    await build({
      input: join(folder, file),
      platform: 'node',
      // Relative and absolute paths and the project's own packages are bundled; another bare name,
      // such as "katex", is left for Node to find.
      external: (id) => !/^[./#]/.test(id) && !/^(kivo|shell|@quirelle)(\/|$)/.test(id),
      logLevel: 'warn',
      output: { dir: output, format: 'esm', entryFileNames: 'bench.js' },
    })
    const runner = join(output, 'run.js')
    const report = join(output, 'figures.json')
    writeFileSync(
      runner,
      `import { writeFileSync } from 'node:fs'
import measure from './bench.js'
writeFileSync(${JSON.stringify(report)}, JSON.stringify(await measure()))
process.exit(0)
`,
    )
    // The call blocks until the child ends, so no two benchmarks compete for the processor. The
    // flag gives them a "gc" function.
    const { status, error } = spawnSync(process.execPath, ['--expose-gc', runner], {
      cwd: root,
      stdio: 'inherit',
      timeout: LIMIT_MINUTES * 60_000,
    })
    if (error) console.error(`${file} did not end within ${LIMIT_MINUTES} minutes`)
    // After a timeout the status is null, which counts as a failure here, too.
    if (status !== 0) return false
    const figures = JSON.parse(readFileSync(report, 'utf8'))
    console.table(figures.map(describe))
    return true
  } finally {
    rmSync(output, { recursive: true, force: true })
  }
}

/** @param {Figure} figure */
function describe({ what, value, unit, reference, referenceValue }) {
  // A reference of 0 is still shown, but its ratio stays empty instead of dividing by zero.
  return {
    what,
    measured: `${round(value)} ${unit}`,
    reference:
      reference && referenceValue !== undefined ? `${round(referenceValue)} ${unit} (${reference})` : '',
    ratio: referenceValue ? round(value / referenceValue) : '',
  }
}

/** @param {number} value */
function round(value) {
  // Keeps three significant digits: 1234.5 becomes "1.23e+3" and, as a number again, 1230.
  return Number(value.toPrecision(3))
}

// The entry of `npm test`: the same set-up as a start, then every check. `npm test -- <path or name>` runs the tests
// whose file or name matches, `npm test -- checks` all but the tests.
import { failInOneLine } from './report.js'

test(process.argv.slice(2))

/** @param {string[]} parts */
async function test(parts) {
  const { installTestPrograms, setUp } = await import('./setUp.js')
  await setUp().then(installTestPrograms).catch(failInOneLine)
  const { checkSources, runTests } = await import('./checks.js')
  const tests = parts.filter((part) => part !== 'checks')
  const isAll = parts.length === 0
  const outcomes = [
    ...(isAll || tests.length < parts.length ? [await checkSources()] : []),
    ...(isAll || tests.length > 0 ? [await runTests(tests)] : []),
  ]
  /** @param {'passed' | 'failed'} key */
  const sum = (key) => outcomes.reduce((total, outcome) => total + outcome[key], 0)
  const failed = sum('failed')
  console.log(`${sum('passed')} passed, ${failed} failed`)
  process.exit(failed > 0 ? 1 : 0)
}

// The entry of `npm test`: the same set-up as a start, then every check. `npm test -- <path or name>` runs the tests
// whose file or name matches, `npm test -- checks` all but the tests.
import { failInOneLine } from './report.js'

test(process.argv.slice(2))

/** @param {string[]} parts */
async function test(parts) {
  const { installTestPrograms, setUp } = await import('./setUp.js')
  await setUp().then(installTestPrograms).catch(failInOneLine)
  const { checkEverything, checkSources, runTests } = await import('./checks.js')
  const [first] = parts
  const { passed, failed } = await (first === 'checks'
    ? checkSources()
    : first
      ? runTests(parts)
      : checkEverything())
  console.log(`${passed} passed, ${failed} failed`)
  process.exit(failed > 0 ? 1 : 0)
}

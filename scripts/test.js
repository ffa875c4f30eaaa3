// The entry of `npm test`: the same set-up as a start, then every check. `npm test -- <path or name>` runs the tests
// whose file or name matches.
import { failInOneLine, requireNode } from './report.js'

requireNode()

try {
  const { installTestPrograms, setUp } = await import('./setUp.js')
  await setUp(['main', 'bridge', 'pages', 'shell'])
  installTestPrograms()
} catch (error) {
  failInOneLine(error)
}

const { checkEverything, runTests } = await import('./checks.js')
const parts = process.argv.slice(2)
const { passed, failed } = parts.length > 0 ? await runTests(parts) : await checkEverything()
console.log(`${passed} passed, ${failed} failed`)
process.exit(failed > 0 ? 1 : 0)

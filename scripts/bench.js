// The entry of `npm run bench`: runs test/bench/*.bench.ts one after another, each in a process of its own, and prints
// every figure beside its reference. `npm run bench -- <name>` runs those whose file name holds the name.
import { failInOneLine, requireNode } from './report.js'

requireNode()

try {
  const { setUp } = await import('./setUp.js')
  await setUp(['main', 'bridge', 'pages', 'shell'])
} catch (error) {
  failInOneLine(error)
}

const { runBenchmarks } = await import('./benchmarks.js')
process.exit((await runBenchmarks(process.argv.slice(2))) ? 0 : 1)

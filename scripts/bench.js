// The entry of `npm run bench`: runs test/bench/*.bench.ts one after another, each in a process of its own, and prints
// every figure beside its reference. `npm run bench -- <name>` runs those whose file name holds the name.
import { failInOneLine } from './report.js'

measure(process.argv.slice(2))

/** @param {string[]} names */
async function measure(names) {
  const { setUp } = await import('./setUp.js')
  await setUp().catch(failInOneLine)
  const { runBenchmarks } = await import('./benchmarks.js')
  process.exit((await runBenchmarks(names)) ? 0 : 1)
}

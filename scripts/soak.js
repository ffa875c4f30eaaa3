// The entry of `npm run soak`: kills the session at random points, thousands of times, and compares what comes back. For
// every 25 of these kills the whole application is killed once as well. `npm run soak -- <kills>` sets how many.
import { failInOneLine } from './report.js'

soak(process.argv[2])

async function soak(kills = '5000') {
  const { installTestPrograms, setUp } = await import('./setUp.js')
  await setUp().then(installTestPrograms).catch(failInOneLine)
  const { runTests } = await import('./checks.js')
  process.env.QUIRELLE_KILLS = kills
  const { failed } = await runTests(['src/main/applicationState/kill', 'test/e2e/kill'])
  process.exit(failed > 0 ? 1 : 0)
}

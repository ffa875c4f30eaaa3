// The entry of `npm run soak`: goes on where `npm test` ends. The random tests of the engine look for ever new cases, ten
// minutes each; then the session is killed at random points, thousands of times, and what comes back is compared. For
// every 25 of these kills the whole application is killed once as well. `npm run soak -- <kills> <seconds>` sets how much.
import { failInOneLine } from './report.js'

soak(process.argv[2], process.argv[3])

async function soak(kills = '5000', seconds = process.env.QUIRELLE_SOAK_SECONDS ?? '600') {
  const { installTestPrograms, setUp } = await import('./setUp.js')
  await setUp().then(installTestPrograms).catch(failInOneLine)
  const { runTests } = await import('./checks.js')
  process.env.QUIRELLE_KILLS = kills
  process.env.QUIRELLE_SOAK_SECONDS = seconds
  const { failed } = await runTests(['/random', 'src/main/applicationState/kill', 'test/e2e/kill'])
  process.exit(failed > 0 ? 1 : 0)
}

// The entry of `npm run soak`: kills the session at random points, thousands of times, and compares what comes back. For
// every 25 of these kills the whole application is killed once as well. `npm run soak -- <kills>` sets how many.
import { runTests } from './checks.js'

process.env.QUIRELLE_KILLS = process.argv[2] ?? '5000'
const { failed } = await runTests(['src/main/applicationState/kill', 'test/e2e/kill'])
process.exit(failed > 0 ? 1 : 0)

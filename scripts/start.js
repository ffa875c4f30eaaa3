// The entry of `npm start`.
import { failInOneLine } from './report.js'
import { noteRunning } from './running.js'

start()

async function start() {
  const { setUp } = await import('./setUp.js')
  await setUp().catch(failInOneLine)
  noteRunning()
  // Relative paths on the command line count from the folder where the command was given.
  process.chdir(process.env.INIT_CWD || process.cwd())
  await import(new URL('../build/main/index.js', import.meta.url).href)
}

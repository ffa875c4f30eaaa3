/*
 * Times a headless start of the built application against that of an empty process, and then the
 * reading of its preferences. The rounds share one temporary user folder and take turns with the
 * empty process. The preferences come last, because they are read from what those starts left in
 * the folder.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PreferenceFile } from '../../src/main/preferences/preferenceFile'
import { removeFolder } from '../e2e/startApplication'

const ENTRY = join(process.cwd(), 'build', 'main', 'index.js')
const ROUNDS = 10

export default async function measure() {
  const userData = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    const starts: number[] = []
    const emptyStarts: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      emptyStarts.push(timeEmptyProcess())
      starts.push(await timeStart(userData))
    }
    // The fastest of the ten rounds counts, since other load on the machine can only add time.
    return [
      {
        what: 'from the start of the process to the first window, without the start of the browser',
        value: Math.min(...starts),
        unit: 'ms',
        reference: 'an empty process',
        referenceValue: Math.min(...emptyStarts),
      },
      {
        what: 'reading and checking the preferences',
        value: timePreferences(userData),
        unit: 'ms',
        reference: 'to reach',
        referenceValue: 5,
      },
    ]
  } finally {
    await removeFolder(userData)
  }
}

/** The log shows when each step was taken. */
async function timeStart(userData: string): Promise<number> {
  // A log left by the round before would already hold the awaited line and end the polling at
  // once. In the first round there is no folder yet, which force allows.
  rmSync(join(userData, 'logs'), { recursive: true, force: true })
  const begin = Date.now()
  const application = spawn(process.execPath, [ENTRY, '--headless', '-v', '--user-data-dir', userData])
  let log = ''
  while (!log.includes('Opening an editor window')) {
    await wait(20)
    log = readLog(userData)
  }
  application.kill()
  // The next round uses the same folder, so this process has to be gone first.
  await once(application, 'close')
  const timeOf = (entry: string) => {
    const line = log.split('\n').find((candidate) => candidate.includes(entry)) ?? ''
    // An entry that is not in the log gives NaN, not an error.
    return Date.parse(/^\[(.+?)\]/.exec(line)?.[1] ?? '')
  }
  const withoutDesktop = timeOf('Starting the desktop') - begin
  // With the desktop starting at 120 ms, started at 420 and the window at 500, this gives 120 +
  // 500 - 420 = 200: the 300 ms between are left out.
  return withoutDesktop + timeOf('Opening an editor window') - timeOf('The desktop has started')
}

function readLog(userData: string): string {
  const logs = join(userData, 'logs')
  try {
    return readdirSync(logs)
      .map((month) => readFileSync(join(logs, month, 'main.log'), 'utf8'))
      .join('')
  } catch {
    // Early polls come before the log exists; an empty text keeps them going.
    return ''
  }
}

function timeEmptyProcess(): number {
  const begin = Date.now()
  const { stdout } = spawnSync(process.execPath, ['-p', 'Date.now()'], { encoding: 'utf8' })
  // The child reports its own clock, so its exit is not counted.
  return Number(stdout) - begin
}

/** The first time, with nothing compiled yet, is the one that a start pays. */
function timePreferences(userData: string): number {
  const begin = performance.now()
  const file = new PreferenceFile(userData)
  const time = performance.now() - begin
  if (!file.exists) throw new Error('There were no preferences to read')
  return time
}

import { appendFileSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import { format } from 'node:util'
import { shownText } from '@quirelle/primitives'
import type { LogLevel } from '#common/channels/application'
import { QUIRELLE_DEBUG_VERBOSE } from './flags'
import { withSourceNames } from './sourceNames'

/** From most to least severe. */
export const LOG_LEVELS: readonly LogLevel[] = ['error', 'warn', 'info', 'verbose', 'debug', 'silly']

let folder: string | null = null

/** Until the folder is known only errors are kept, on the console. */
export function initializeLogger(path: string): void {
  folder = path
}

/** The least severe level that reaches the log files. */
function getLogLevel(): LogLevel {
  if (!(QUIRELLE_DEBUG_VERBOSE > 0)) return 'info'
  return LOG_LEVELS[2 + Math.trunc(QUIRELLE_DEBUG_VERBOSE)] ?? 'silly'
}

interface Entry {
  readonly path: string
  readonly text: string
}

const PRIVATE = { mode: 0o600 }
const PATIENCE_MS = 1000
/** More than that is kept of no disk that does not respond. */
const MOST_WAITING = 1000

/** Nobody waits for the disk of the log. */
let waiting: readonly Entry[] = []
/** When the entry that is being written was begun; null without one. */
let writingSince: number | null = null

async function writeWaiting(): Promise<void> {
  if (writingSince !== null) return
  for (let [entry] = waiting; entry; [entry] = waiting) {
    writingSince = performance.now()
    waiting = waiting.slice(1)
    // A full disk must not turn every entry into an error of its own.
    await appendFile(entry.path, entry.text, PRIVATE).catch(() => {})
  }
  writingSince = null
}

process.on('exit', () => {
  if (writingSince !== null && performance.now() - writingSince > PATIENCE_MS) return
  try {
    for (const { path, text } of waiting) appendFileSync(path, text, PRIVATE)
  } catch {
    // As above.
  }
})

function write(file: string, level: LogLevel, values: readonly unknown[]): void {
  // A terminal obeys the control characters that a name can hold.
  const text = shownText(withSourceNames(format(...values)))
  if (level === 'error') console.error(text)
  if (!folder || LOG_LEVELS.indexOf(level) > LOG_LEVELS.indexOf(getLogLevel())) return
  if (waiting.length === MOST_WAITING) return
  const entry = { path: join(folder, file), text: `[${new Date().toISOString()}] [${level}] ${text}\n` }
  waiting = [...waiting, entry]
  void writeWaiting()
}

/** The main process's log. */
export const log = {
  error: (...values: unknown[]) => write('main.log', 'error', values),
  warn: (...values: unknown[]) => write('main.log', 'warn', values),
  info: (...values: unknown[]) => write('main.log', 'info', values),
  verbose: (...values: unknown[]) => write('main.log', 'verbose', values),
  debug: (...values: unknown[]) => write('main.log', 'debug', values),
  silly: (...values: unknown[]) => write('main.log', 'silly', values),
}

/** An entry that the page of a window sent. */
export function logOfPage(windowId: number, level: LogLevel, values: readonly unknown[]): void {
  write(`renderer-${windowId}.log`, level, values)
}

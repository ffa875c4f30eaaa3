import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { format } from 'node:util'
import type { LogLevel } from '#common/channels/application'
import { QUIRELLE_DEBUG_VERBOSE } from './flags'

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

/** Written before the call returns: what was logged last before a crash is there. */
function write(file: string, level: LogLevel, values: readonly unknown[]): void {
  const text = format(...values)
  if (level === 'error') console.error(text)
  if (!folder || LOG_LEVELS.indexOf(level) > LOG_LEVELS.indexOf(getLogLevel())) return
  try {
    appendFileSync(join(folder, file), `[${new Date().toISOString()}] [${level}] ${text}\n`, { mode: 0o600 })
  } catch {
    // A full disk must not turn every entry into an error of its own.
  }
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

import { toRaw } from 'vue'

type LogLevel = 'error' | 'warn' | 'info'

let printsToConsole = false

/** The window's log file; in a development build also the page's console. */
export const log = {
  error: (...values: unknown[]) => write('error', values),
  warn: (...values: unknown[]) => write('warn', values),
  info: (...values: unknown[]) => write('info', values),
}

export function printLogToConsole(isOn: boolean): void {
  printsToConsole = isOn
}

function write(level: LogLevel, values: readonly unknown[]): void {
  if (printsToConsole) console[level](...values)
  desktopBridge.messages.send('lv::log', level, ...values.map(readable))
}

/** What a message can carry, in words that help whoever reads the log. */
function readable(value: unknown): unknown {
  if (value instanceof Error) return value.stack ?? String(value)
  return typeof value === 'function' || typeof value === 'symbol' ? String(value) : toRaw(value)
}

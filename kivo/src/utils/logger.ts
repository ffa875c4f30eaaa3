/** From most to least severe. */
const LEVELS = ['error', 'warn', 'log', 'info'] as const

type LogLevel = (typeof LEVELS)[number]
type LogSink = (level: LogLevel, namespace: string, ...message: unknown[]) => void
type Logger = Readonly<Record<LogLevel, (...message: unknown[]) => void>>

let currentLevel: LogLevel = 'log'
let currentSink: LogSink | undefined

function write(level: LogLevel, name: string, message: unknown[]): void {
  if (LEVELS.indexOf(level) > LEVELS.indexOf(currentLevel)) return
  try {
    currentSink?.(level, name, ...message)
  } catch {
    // A failing log must not make its caller fail.
  }
}

/**
 * The engine's logger: `namespace('table:').warn(…)`. Nothing is printed; messages up to the page-wide level go to the
 * one page-wide sink, and are lost without one.
 */
export function namespace(name: string): Logger {
  return {
    error: (...message) => write('error', name, message),
    warn: (...message) => write('warn', name, message),
    log: (...message) => write('log', name, message),
    info: (...message) => write('info', name, message),
  }
}

namespace.level = (level: LogLevel): void => {
  currentLevel = level
}

namespace.setSink = (sink?: LogSink): void => {
  currentSink = sink
}

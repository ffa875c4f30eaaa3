/*
 * Bundles the example into one script and runs it as a child process, for tests that need to kill
 * or compete with a whole application. `buildExample` must have finished before the first
 * `ExampleProcess` starts. The child prints one JSON array a line, which is collected in `events`,
 * and `told` polls that list. `processesUsing` finds processes by a folder in their command line.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'rolldown'
import { vi } from 'vitest'

const example = join(import.meta.dirname, 'example')
const program = join(import.meta.dirname, '..', '..', 'build', 'example', 'main.js')

export async function buildExample(): Promise<void> {
  mkdirSync(join(program, '..'), { recursive: true })
  // The external modules stay imports, which Node resolves at run time from the folder of the
  // built program upwards.
  await build({
    input: join(example, 'main.ts'),
    platform: 'node',
    external: ['open', 'trash', /^dictionary-/],
    logLevel: 'silent',
    output: { file: program, format: 'esm', codeSplitting: false },
  })
}

/** The example application as its user starts it, in a process of its own. */
export class ExampleProcess {
  readonly events: [event: string, details: unknown][] = []
  readonly ended: Promise<number | null>
  readonly #process: ChildProcess
  #errors = ''

  constructor(userData: string, parameters: readonly string[] = ['1', '--headless'], environment = {}) {
    this.#process = spawn(process.execPath, [program, example, userData, ...parameters], {
      env: { ...process.env, ...environment },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    // A chunk can end in the middle of a line, so the part after the last line break waits for the
    // next chunk. Every complete line has to be JSON.
    let unfinished = ''
    this.#process.stdout?.on('data', (chunk) => {
      const lines = `${unfinished}${chunk}`.split('\n')
      unfinished = lines.pop() ?? ''
      this.events.push(...lines.map((line) => JSON.parse(line)))
    })
    this.#process.stderr?.on('data', (chunk) => {
      this.#errors += chunk
    })
    // Waits for "close" rather than "exit", so both output streams have ended and `events` and
    // `errors` are complete. The code is null when a signal ended the process.
    this.ended = new Promise((resolve) => this.#process.on('close', resolve))
  }

  get id(): number | undefined {
    return this.#process.pid
  }

  get errors(): string {
    return this.#errors
  }

  /** Waits until an event was printed that many times, and returns the details of the last. */
  told(event: string, times = 1): Promise<unknown> {
    // Events that came before the call count as well, so a test cannot miss one by asking late.
    return vi.waitFor(() => {
      const matching = this.events.filter(([name]) => name === event)
      if (matching.length < times)
        throw new Error(`No "${event}" among ${JSON.stringify(this.events)}\n${this.errors}`)
      return matching.at(-1)?.[1]
    }, 60_000)
  }

  kill(signal: NodeJS.Signals): void {
    this.#process.kill(signal)
  }
}

/** The processes whose command line names a folder; none where processes cannot be looked at like files. */
export function processesUsing(folder: string): number[] {
  if (process.platform !== 'linux') return []
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((id) => {
      // A process may end between the listing and the reading; it then counts as gone.
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(folder)
      } catch {
        return false
      }
    })
    .map(Number)
}

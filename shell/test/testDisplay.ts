import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'

const PROGRAMS = ['Xvfb', 'openbox', 'xdotool', 'xprop']

/** Whether this machine can show windows to a test. */
export const canShowWindows = PROGRAMS.every((name) => spawnSync('which', [name]).status === 0)

/** A display of its own with a window manager, and what a person does there. */
export class TestDisplay {
  readonly #name: string
  readonly #processes: readonly ChildProcess[]

  private constructor(name: string, processes: readonly ChildProcess[]) {
    this.#name = name
    this.#processes = processes
  }

  /** Opens the display, and makes it the one of this process. */
  static async open(): Promise<TestDisplay> {
    const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1400x1000x24'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const number = await new Promise((resolve) =>
      server.stdout.once('data', (line) => resolve(String(line).trim())),
    )
    process.env.DISPLAY = `:${number}`
    const manager = spawn('openbox', { stdio: 'ignore' })
    const display = new TestDisplay(`:${number}`, [manager, server])
    while (!display.run('xprop', '-root', '_NET_SUPPORTING_WM_CHECK').includes('window id')) await wait(50)
    return display
  }

  run(program: string, ...parameters: string[]): string {
    return execFileSync(program, parameters, {
      encoding: 'utf8',
      env: { ...process.env, DISPLAY: this.#name },
    })
  }

  /** The names of all windows that can be seen. */
  titles(): string[] {
    const ask = (...parameters: string[]) =>
      spawnSync('xdotool', parameters, { encoding: 'utf8' }).stdout.trim()
    const windows = ask('search', '--onlyvisible', '--name', '.').split('\n')
    return windows.map((window) => ask('getwindowname', window))
  }

  close(): void {
    for (const process of this.#processes) process.kill()
  }
}

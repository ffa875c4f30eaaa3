import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'

const PROGRAMS = ['Xvfb', 'openbox', 'xdotool', 'xprop']

/** Whether this machine can show windows to a test. */
export const canShowWindows = PROGRAMS.every((name) => spawnSync('which', [name]).status === 0)

/** Rejects when the program ends, with its last words. */
async function endOf(program: ChildProcess): Promise<never> {
  let words = ''
  program.stderr?.on('data', (chunk) => (words += chunk))
  const [code] = await once(program, 'close')
  throw new Error(`${program.spawnfile} ended with ${code}: ${words.trim()}`)
}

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
    // Without `-noreset` the server forgets all its clients whenever the last one leaves, also one that is just coming.
    const server = spawn('Xvfb', ['-noreset', '-displayfd', '1', '-screen', '0', '1400x1000x24'], {
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    const number = await Promise.race([once(server.stdout, 'data'), endOf(server)])
    process.env.DISPLAY = `:${String(number).trim()}`
    const manager = spawn('openbox', { stdio: ['ignore', 'ignore', 'pipe'] })
    const display = new TestDisplay(process.env.DISPLAY, [manager, server])
    await Promise.race([display.#isManaged(), endOf(manager), endOf(server)]).catch((error) => {
      display.close()
      throw error
    })
    return display
  }

  async #isManaged(): Promise<void> {
    while (!this.run('xprop', '-root', '_NET_SUPPORTING_WM_CHECK').includes('window id')) await wait(50)
  }

  renameManager(name: string): void {
    const [id = ''] = this.run('xprop', '-root', '_NET_SUPPORTING_WM_CHECK').match(/0x\w+/) ?? []
    this.run('xprop', '-id', id, '-f', '_NET_WM_NAME', '8u', '-set', '_NET_WM_NAME', name)
  }

  run(program: string, ...parameters: string[]): string {
    return execFileSync(program, parameters, {
      encoding: 'utf8',
      env: { ...process.env, DISPLAY: this.#name },
    })
  }

  /** The shell's main side, which is in this process, goes on. */
  async runMeanwhile(program: string, ...parameters: string[]): Promise<void> {
    await once(spawn(program, parameters, { env: { ...process.env, DISPLAY: this.#name } }), 'close')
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

import { type ChildProcess, fork } from 'node:child_process'
import type { DiskReply, DiskRequest } from '../diskProgram/messages'
import type { WatchEvent } from '../diskProgram/watches'
import { diskProgram } from '../places'
import { codedError, errorOf } from './errors'

/** Each request holds a thread until its disk responds. Node has four, unless it is told otherwise. */
const THREADS = 32

type Answer = Exclude<DiskReply, { readonly watch: number }>

interface Call {
  readonly sentAt: number
  resolve(result: unknown): void
  reject(error: Error): void
}

interface WatchListener {
  onEvent(watch: number, event: WatchEvent): void
  /** The process has ended, and with it all its watches. */
  onEnd(): void
}

/** One process that touches disks. It ends with this one, whatever it waits for. */
export class DiskProcess {
  readonly #child: ChildProcess
  readonly started: Promise<void>
  readonly #calls = new Map<number, Call>()
  #lastId = 0
  #isRetired = false

  constructor(
    folders: readonly string[],
    private readonly listener?: WatchListener,
  ) {
    this.#child = fork(diskProgram, folders, {
      serialization: 'advanced',
      stdio: 'ignore',
      execArgv: [],
      env: { ...process.env, UV_THREADPOOL_SIZE: String(THREADS) },
      // A group of its own: what a terminal sends to the application must not end a save.
      detached: process.platform !== 'win32',
    })
    this.started = new Promise((resolve) => {
      this.#child.once('message', () => resolve())
      this.#child.once('exit', () => resolve())
    })
    this.#child.unref()
    this.#child.channel?.unref()
    this.#child.on('message', (reply: DiskReply) => this.#receive(reply))
    this.#child.on('error', (error) => this.#end(error))
    this.#child.on('exit', () =>
      this.#end(codedError('EIO', 'The process that reads and writes files has ended')),
    )
    process.once('exit', this.kill)
  }

  get hasEnded(): boolean {
    return !this.#child.connected
  }

  /** Whether requests to silent disks hold so many threads that others might have to wait. */
  isTaken(patience: number): boolean {
    const now = performance.now()
    const silent = [...this.#calls.values()].filter(({ sentAt }) => now - sentAt > patience)
    return silent.length >= THREADS / 4
  }

  /** Settles when the disk has responded, however long that takes. */
  call(name: string, values: readonly unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#lastId += 1
      const id = this.#lastId
      this.#calls.set(id, { sentAt: performance.now(), resolve, reject })
      // While somebody waits for a reply, this process goes on.
      this.#child.channel?.ref()
      const request: DiskRequest = { id, name, values }
      this.#child.send(request, (error) => error && this.#settle({ id, failure: { message: error.message } }))
    })
  }

  /** Gets no further requests, and ends when the last disk has responded. */
  retire(): void {
    this.#isRetired = true
    if (this.#calls.size === 0) this.kill()
  }

  readonly kill = (): void => {
    process.off('exit', this.kill)
    this.#child.kill('SIGKILL')
  }

  #receive(reply: DiskReply): void {
    if ('watch' in reply) this.listener?.onEvent(reply.watch, reply.event)
    else this.#settle(reply)
  }

  #settle(reply: Answer): void {
    const call = this.#calls.get(reply.id)
    this.#calls.delete(reply.id)
    if ('result' in reply) call?.resolve(reply.result)
    else call?.reject(errorOf(reply.failure))
    if (this.#calls.size > 0) return
    this.#child.channel?.unref()
    if (this.#isRetired) this.kill()
  }

  #end(error: Error): void {
    process.off('exit', this.kill)
    const calls = [...this.#calls.values()]
    this.#calls.clear()
    for (const { reject } of calls) reject(error)
    this.listener?.onEnd()
  }
}

import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { LaunchRequest, Unsubscribe } from '../desktop'

/** Whoever works on the socket for longer than this, in milliseconds, has died over it. */
const LOCK_LIMIT = 2000

export interface Instance {
  /** Lets later starts wait until the function that it returns is called. */
  hold(): Unsubscribe
  /** Stops taking the arguments of later starts. One of those that wait takes the place of this process. */
  release(): void
}

/**
 * Makes this process the one instance of a folder. Where another one is running, that one receives `request`, and the
 * answer is null.
 */
export async function claimInstance(
  folder: string,
  request: LaunchRequest,
  launchedAgain: (request: LaunchRequest) => void,
): Promise<Instance | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const road = openRoad(folder)
  try {
    while (true) {
      if (await handOver(road.address, request)) return null
      const reception = new Reception(launchedAgain)
      if (await tryToListen(road, reception.server)) return reception
      await wait(5)
    }
  } finally {
    road.close()
  }
}

interface Road {
  readonly address: string
  /** Null where addresses end with their process. */
  readonly lock: string | null
  close(): void
}

/**
 * The way to the socket in the folder. Addresses of sockets are short, and paths of folders need not be: so it leads over
 * a link.
 */
function openRoad(folder: string): Road {
  if (process.platform === 'win32') {
    const name = createHash('sha256').update(folder.toLowerCase()).digest('hex')
    return { address: `\\\\.\\pipe\\${name}`, lock: null, close: () => {} }
  }
  const place = mkdtempSync(join(tmpdir(), 'shell-'))
  symlinkSync(folder, join(place, 'f'))
  return {
    address: join(place, 'f', 'instance'),
    lock: join(folder, 'instance.lock'),
    close: () => rmSync(place, { recursive: true, force: true }),
  }
}

/** True when a running instance has taken the request. */
function handOver(address: string, request: LaunchRequest): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(JSON.stringify(request)))
    // An instance that ends at this moment closes without a word; then this one takes its place.
    socket.on('data', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}

/** False when somebody else is at it. A socket that nobody answered on was left behind by a crash. */
async function tryToListen({ address, lock }: Road, server: Server): Promise<boolean> {
  if (lock && !takeLock(lock)) return false
  try {
    if (lock) {
      if (await isAnswered(address)) return false
      rmSync(address, { force: true })
    }
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject)
      server.listen(address, resolve)
    })
    if (lock) chmodSync(address, 0o600)
    server.unref()
    return true
  } catch (error) {
    if (isError(error, 'EADDRINUSE')) return false
    throw error
  } finally {
    if (lock) rmSync(lock, { recursive: true, force: true })
  }
}

function takeLock(lock: string): boolean {
  try {
    mkdirSync(lock)
    return true
  } catch (error) {
    if (!isError(error, 'EEXIST')) throw error
    const since = statSync(lock, { throwIfNoEntry: false })?.mtimeMs
    if (since && Math.abs(Date.now() - since) > LOCK_LIMIT) rmSync(lock, { recursive: true, force: true })
    return false
  }
}

function isAnswered(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      resolve(true)
      socket.destroy()
    })
    socket.on('error', () => resolve(false))
  })
}

interface Launch {
  readonly socket: Socket
  readonly request: LaunchRequest
}

/** Where later starts hand over what they were given. They end when it has been taken. */
class Reception implements Instance {
  readonly server = createServer({ allowHalfOpen: true }, (socket) => this.#receive(socket))
  readonly #holds = new Set<symbol>()
  #waiting: readonly Launch[] = []

  constructor(private readonly launchedAgain: (request: LaunchRequest) => void) {}

  hold(): Unsubscribe {
    const hold = Symbol()
    this.#holds.add(hold)
    return () => {
      this.#holds.delete(hold)
      this.#takeWaiting()
    }
  }

  release(): void {
    // Who is just coming in waits for the end of this process.
    this.hold()
    this.server.close()
    for (const { socket } of this.#waiting) socket.destroy()
    this.#waiting = []
  }

  #receive(socket: Socket): void {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('error', () => {})
    socket.on('data', (chunk) => {
      text += chunk
    })
    socket.on('end', () => {
      const request = readRequest(text)
      if (!request) return socket.end()
      this.#waiting = [...this.#waiting, { socket, request }]
      this.#takeWaiting()
    })
  }

  #takeWaiting(): void {
    if (this.#holds.size > 0) return
    const launches = this.#waiting
    this.#waiting = []
    for (const { socket, request } of launches) {
      socket.end('taken')
      this.launchedAgain(request)
    }
  }
}

/** Null for a connection that only looked whether somebody is there, and for one that broke off. */
function readRequest(text: string): LaunchRequest | null {
  try {
    const { arguments: parameters, workingFolder } = JSON.parse(text)
    return { arguments: parameters, workingFolder }
  } catch {
    return null
  }
}

function isError(error: unknown, code: string): boolean {
  return error instanceof Error && 'code' in error && error.code === code
}

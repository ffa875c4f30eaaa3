import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { DesktopError, type LaunchRequest, type Unsubscribe } from '../desktop'

/** A lock on the socket that is older than this, in milliseconds, was left by a process that died. */
const LOCK_LIMIT = 2000
/** A running instance that says nothing for this long, in milliseconds, hangs. */
const REPLY_LIMIT = 20_000
const UNRESPONSIVE = 'Another instance is running, but does not respond: end its process, then start again.'

const RECEIVED = 'received'
const TAKEN = 'taken'

export interface Instance {
  /** Lets later starts wait until the function that it returns is called. */
  hold(): Unsubscribe
  /** Stops taking the arguments of later starts. One of those that wait takes the place of this process. */
  release(): void
}

/**
 * Makes this process the one instance of a folder. Where another one is running, that one receives `request`, and the
 * result is null.
 */
export async function claimInstance(
  folder: string,
  request: LaunchRequest,
  launchedAgain: (request: LaunchRequest) => void,
): Promise<Instance | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const socketPaths = socketPathsIn(folder)
  try {
    while (true) {
      if (await handOver(socketPaths.address, request)) return null
      const launchServer = new LaunchServer(launchedAgain)
      if (await tryToListen(socketPaths, launchServer.server)) return launchServer
      await wait(5)
    }
  } finally {
    socketPaths.close()
  }
}

interface SocketPaths {
  readonly address: string
  /** Null on systems where a socket's address is released with its process. */
  readonly lock: string | null
  close(): void
}

/**
 * The path to the socket in the folder. Socket addresses must be short and folder paths may be long, so it goes through
 * a link.
 */
function socketPathsIn(folder: string): SocketPaths {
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
  return new Promise((resolve, reject) => {
    const socket = connect(address, () => socket.end(JSON.stringify(request)))
    socket.setTimeout(REPLY_LIMIT, () => {
      reject(new DesktopError(UNRESPONSIVE))
      socket.destroy()
    })
    // An instance that ends at this moment closes without taking it; then this one takes its place.
    socket.on('data', (reply) => {
      socket.setTimeout(0)
      if (reply.toString().endsWith(TAKEN)) resolve(true)
    })
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}

/** False when another process holds the lock. A socket that accepts no connection was left behind by a crash. */
async function tryToListen({ address, lock }: SocketPaths, server: Server): Promise<boolean> {
  if (lock && !takeLock(lock)) return false
  try {
    if (lock) {
      if (await isListening(address)) return false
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

function isListening(address: string): Promise<boolean> {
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

/** The server to which later starts hand their arguments. They exit once it has accepted them. */
class LaunchServer implements Instance {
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
    // Starts that are connecting right now wait for this process to exit.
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
      socket.write(RECEIVED)
      this.#waiting = [...this.#waiting, { socket, request }]
      this.#takeWaiting()
    })
  }

  #takeWaiting(): void {
    if (this.#holds.size > 0) return
    const launches = this.#waiting
    this.#waiting = []
    for (const { socket, request } of launches) {
      socket.end(TAKEN)
      this.launchedAgain(request)
    }
  }
}

/** Null for a connection that only checked that an instance is running, and for one that broke off. */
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

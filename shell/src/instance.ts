import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { LaunchRequest } from './desktop'

/** Whoever works on the socket for longer than this, in milliseconds, has died over it. */
const LOCK_LIMIT = 2000

export interface Instance {
  /** Stops taking the arguments of later starts. */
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
      const server = await tryToListen(road, launchedAgain)
      if (server) return { release: () => server.close() }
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

/** Null when somebody else is at it. A socket that nobody answered on was left behind by a crash. */
async function tryToListen(
  { address, lock }: Road,
  launchedAgain: (request: LaunchRequest) => void,
): Promise<Server | null> {
  if (lock && !takeLock(lock)) return null
  try {
    if (lock) {
      if (await isAnswered(address)) return null
      rmSync(address, { force: true })
    }
    const server = createServer({ allowHalfOpen: true }, (socket) => receive(socket, launchedAgain))
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject)
      server.listen(address, resolve)
    })
    return server.unref()
  } catch (error) {
    if (isError(error, 'EADDRINUSE')) return null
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
    if (since && Date.now() - since > LOCK_LIMIT) rmSync(lock, { recursive: true, force: true })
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

function receive(socket: Socket, launchedAgain: (request: LaunchRequest) => void): void {
  let text = ''
  socket.setEncoding('utf8')
  socket.on('error', () => {})
  socket.on('data', (chunk) => {
    text += chunk
  })
  socket.on('end', () => {
    const request = readRequest(text)
    socket.end(request ? 'taken' : '')
    if (request) launchedAgain(request)
  })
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

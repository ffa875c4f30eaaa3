import { resolve } from 'node:path'
import type { FileLocation, FolderLocation } from '#common/applicationState/records'
import { locationOf } from '../applicationState/records/identity'
import type { DiskRequests } from '../diskProgram/requests'
import { DiskProcess } from './diskProcess'

/** How long a disk may take until whoever waits for it is told. One that sleeps needs some seconds to wake up. */
export const PATIENCE_MS = 5000
const LONG_PATIENCE_MS = 60_000
const START_PATIENCE_MS = 3000
const MOMENT_MS = 500

/** The disk has not responded in time, and may never do so. */
export class SilentDiskError extends Error {
  readonly code = 'ESILENT'

  constructor() {
    super('The disk does not answer')
  }
}

type Disk = {
  readonly [Name in keyof DiskRequests]: (
    ...values: Parameters<DiskRequests[Name]>
  ) => Promise<Awaited<ReturnType<DiskRequests[Name]>>>
}

const silenceListeners = new Set<() => void>()

/** Called whenever a disk has not responded in time. */
export function onSilence(listener: () => void): void {
  silenceListeners.add(listener)
}

function reportSilence(): void {
  for (const listener of silenceListeners) listener()
}

let folders: readonly string[] = []
let current: DiskProcess | null = null

/** Begins to start the process, for a run that keeps its notes and its log in these folders. */
export function startDisk(userDataPath: string, logPath: string): void {
  folders = [userDataPath, logPath]
  current = new DiskProcess(folders)
}

/** All that is done with the disks of documents and folders. Rejects with a `SilentDiskError` when one does not respond. */
export const disk = diskWithin(PATIENCE_MS)

/** For what may be large, on a slow disk. */
export const unhurriedDisk = diskWithin(LONG_PATIENCE_MS)

/** For a start, which one dead disk must not hold up. */
export const startingDisk = diskWithin(START_PATIENCE_MS)

/** The same with another patience, in milliseconds. */
function diskWithin(patience: number): Disk {
  return createDisk(
    (answer) =>
      new Promise((resolve, reject) => {
        const timer = setTimeout(() => {
          reject(new SilentDiskError())
          reportSilence()
        }, patience)
        answer.then(resolve, reject).finally(() => clearTimeout(timer))
      }),
  )
}

/** For work that goes on by itself when the disk responds after all. `fallSilent` is called when that takes too long. */
export function patientDisk(fallSilent: () => void = () => {}): Disk {
  return createDisk((answer) => {
    const timer = setTimeout(() => {
      fallSilent()
      reportSilence()
    }, PATIENCE_MS)
    return answer.finally(() => clearTimeout(timer))
  })
}

/** Where a path leads. The path itself while its disk does not respond, for what must not wait. */
export async function locateAtOnce(path: string): Promise<FileLocation> {
  return diskWithin(MOMENT_MS)
    .locate(path)
    .catch(() => locationOf(resolve(path)))
}

/** Finds out whether a disk is mounted at the folder. One that has needed its disk still does. */
export async function withDisk(folder: FolderLocation): Promise<FolderLocation> {
  const { canonicalPath, needsDisk } = folder
  const isMounted = () => diskWithin(MOMENT_MS).isMountPoint(canonicalPath)
  return { ...folder, needsDisk: needsDisk || (await isMounted().catch(() => false)) }
}

function createDisk(wait: (answer: Promise<unknown>) => Promise<unknown>): Disk {
  const handler: ProxyHandler<object> = {
    get:
      (_, name) =>
      async (...values: readonly unknown[]) => {
        const process = availableProcess()
        const answer = process.call(String(name), values)
        answer.catch(() => {})
        // That the process itself takes its time to start is no silence of a disk.
        await process.started
        return wait(answer)
      },
  }
  return new Proxy({}, handler) as Disk
}

/** A process in which silent disks hold too many threads is replaced. It lives until they have all responded. */
function availableProcess(): DiskProcess {
  if (current && !current.hasEnded && !current.isTaken(PATIENCE_MS)) return current
  current?.retire()
  current = new DiskProcess(folders)
  return current
}

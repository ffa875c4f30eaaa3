import { setTimeout as wait } from 'node:timers/promises'
import type { WatchEvent, WatchRequests } from '../diskProgram/watches'
import { log } from '../utils/logger'
import { onSilence, PATIENCE_MS, patientDisk, SilentDiskError } from '.'
import { DiskProcess } from './diskProcess'
import { failureOf } from './errors'

interface Watch {
  readonly path: string
  readonly kind: 'file' | 'folder'
  readonly polling: boolean
  readonly onEvent: (event: WatchEvent) => void
}

/** In milliseconds. A first page may hang. */
const LONGEST_HOLD = 3000
/** No file was ever like this, so whatever is there now is reported. */
const UNKNOWN = { mtimeMs: -1, size: -1 }

const watches = new Map<number, Watch>()
/** Setting up a watch can stop a whole process, so watches have one of their own. */
let process: DiskProcess | null = null
let excluded: readonly string[] = []
let lastId = 0
let held: Promise<unknown> | null = null
onSilence(() => void check())

/**
 * Lets watches begin later. The start of their process would slow down that of the first page. What happens to a file
 * meanwhile is reported when they begin.
 */
export function holdWatches(until: Promise<unknown>): void {
  held = Promise.race([until, wait(LONGEST_HOLD, undefined, { ref: false })]).then(() => {
    held = null
  })
}

/** Watches a file or a folder, as soon as its disk responds. Returns the number of the watch. */
export function watch(watch: Watch): number {
  lastId += 1
  watches.set(lastId, watch)
  void begin(lastId, false)
  return lastId
}

export function unwatch(id: number): void {
  if (!watches.delete(id)) return
  if (process) ask(process, 'unwatch', id)
}

/** Disks are mounted without a sound. Whoever may have mounted one lets the watch see whether it is still in place. */
export function lookAnew(id: number): void {
  if (process) ask(process, 'lookAnew', id)
}

/** Globs of what the watches of folders leave out from now on. */
export function exclude(patterns: readonly string[]): void {
  excluded = patterns
  if (process) ask(process, 'exclude', patterns)
}

/**
 * While a move is under way, the absence of the watched file means nothing. The returned function ends this: after a move
 * that succeeded the file is not missed; after one that failed its absence is reported at once.
 */
export async function holdDeletion(id: number): Promise<(hasMoved: boolean) => Promise<void>> {
  const holding = process
  if (!holding) return async () => {}
  await ask(holding, 'holdDeletion', id)
  return (hasMoved) => ask(holding, 'releaseDeletion', id, hasMoved)
}

async function begin(id: number, isNews: boolean): Promise<void> {
  const watch = watches.get(id)
  if (!watch) return
  const { kind, path, polling, onEvent } = watch
  const before = await patientDisk(() =>
    onEvent({ type: 'failed', failure: failureOf(new SilentDiskError()) }),
  )
    .readStatus(path)
    .then(
      ({ mtimeMs, size }) => ({ mtimeMs, size }),
      () => null,
    )
  await held
  if (watches.get(id) !== watch) return
  process ??= startProcess()
  if (kind === 'file') await ask(process, 'watchFile', id, path, polling, isNews ? UNKNOWN : before)
  else await ask(process, 'watchFolder', id, path, polling)
}

function startProcess(): DiskProcess {
  const started = new DiskProcess([], {
    onEvent: (id, event) => watches.get(id)?.onEvent(event),
    onEnd: () => {
      if (process === started) restart()
    },
  })
  ask(started, 'exclude', excluded)
  return started
}

/** Nobody knows what has happened meanwhile. */
function restart(): void {
  process = null
  for (const [id, { kind, onEvent }] of watches) {
    if (kind === 'file') void begin(id, true)
    else onEvent({ type: 'rootRemoved' })
  }
}

/** A disk is silent. If it has stopped the watching of all others too, that begins anew without it. */
async function check(): Promise<void> {
  const checked = process
  if (!checked) return
  const timer = setTimeout(() => checked.kill(), PATIENCE_MS)
  await checked.call('exists', ['/']).catch(() => {})
  clearTimeout(timer)
}

/** A request whose process has ended is void. */
async function ask<Name extends keyof WatchRequests>(
  target: DiskProcess,
  name: Name,
  ...values: Parameters<WatchRequests[Name]>
): Promise<void> {
  await target.call(name, values).catch((error) => log.warn(`The request "${name}" was lost:`, error))
}

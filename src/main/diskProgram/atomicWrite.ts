import fs from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { errorCode } from '../filesystem/errors'
import { namingFinalPath, temporaryName } from './temporary'

interface AtomicWriteOptions {
  /** Where the content is written until it is complete. A caller that chooses the name can find what a kill left. */
  readonly temporary?: string
  /** Without them the file is for its owner alone. */
  readonly permissions?: number
  /** Awaited while the new file is still empty. Its failure is the write's. */
  readonly prepare?: (descriptor: number) => Promise<void>
  /** Gives the complete file its name, in place of a renaming that replaces whatever has the name. */
  readonly arrive?: (temporary: string, path: string) => Promise<void>
}

/** What Windows returns while another program, or our own watcher, has the file open for a moment. */
const RENAME_RACE_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_RETRY_DELAYS_MS = [50, 75, 50]

const BLOCKING = {
  open: fs.openSync,
  write: fs.writevSync,
  flush: fs.fsyncSync,
  close: fs.closeSync,
  rename: fs.renameSync,
  rm: fs.rmSync,
}

const writev = promisify(fs.writev)
const IN_BACKGROUND = {
  open: promisify(fs.open),
  write: async (file: number, pieces: readonly Uint8Array[]) => (await writev(file, pieces)).bytesWritten,
  flush: promisify(fs.fsync),
  close: promisify(fs.close),
  rename,
  rm,
}

type Calls = typeof BLOCKING | typeof IN_BACKGROUND

/** Read `yield` as `await`. Written this way, the same steps serve callers that can wait and those that cannot. */
type Steps = Generator<unknown, void, number>

/**
 * Puts a new file in the place of `path`. Whoever reads it, also after a crash or a power cut, finds the old content or
 * the new one. Takes the content in pieces, since joining a large one costs more than writing it.
 */
export async function writeAtomically(
  path: string,
  pieces: readonly Uint8Array[],
  options: AtomicWriteOptions = {},
): Promise<void> {
  const steps = replacement(IN_BACKGROUND, path, pieces, options)
  let step = steps.next()
  while (!step.done) {
    step = await Promise.resolve(step.value).then(
      (result) => steps.next(Number(result)),
      (error) => steps.throw(error),
    )
  }
}

/** The same for stores that have to be on disk before their caller goes on. */
export function writeAtomicallySync(path: string, pieces: readonly Uint8Array[]): void {
  const steps = replacement(BLOCKING, path, pieces, {})
  let step = steps.next()
  while (!step.done) step = steps.next(Number(step.value))
}

/** Tries a write again that the system refuses for a moment. */
export async function retryWhileInUse(write: () => Promise<void>): Promise<void> {
  for (const delay of RENAME_RETRY_DELAYS_MS) {
    try {
      return await write()
    } catch (error) {
      if (!RENAME_RACE_CODES.includes(errorCode(error) ?? '')) throw error
      await wait(delay)
    }
  }
  await write()
}

function* replacement(
  calls: Calls,
  path: string,
  pieces: readonly Uint8Array[],
  { temporary = temporaryName(dirname(path)), permissions = 0o600, prepare, arrive }: AtomicWriteOptions,
): Steps {
  try {
    yield calls.rm(temporary, { force: true })
    const file = yield calls.open(temporary, 'wx', permissions)
    try {
      yield prepare?.(file)
      yield* writeAll(calls, file, pieces)
      yield calls.flush(file)
    } finally {
      yield calls.close(file)
    }
    yield (arrive ?? calls.rename)(temporary, path)
  } catch (error) {
    try {
      yield calls.rm(temporary, { force: true })
    } catch {
      // The first failure is the one to report.
    }
    throw namingFinalPath(error, temporary, path)
  }
  yield* flushFolder(calls, dirname(path))
}

/** A full disk takes a part and reports no error; the next write fails. */
function* writeAll(calls: Calls, file: number, pieces: readonly Uint8Array[]): Steps {
  const size = pieces.reduce((sum, piece) => sum + piece.length, 0)
  let written = 0
  while (written < size) {
    written += yield calls.write(file, written === 0 ? pieces : [Buffer.concat(pieces).subarray(written)])
  }
}

/** Makes the new name durable. */
function* flushFolder(calls: Calls, path: string): Steps {
  try {
    const folder = yield calls.open(path, 'r')
    try {
      yield calls.flush(folder)
    } finally {
      yield calls.close(folder)
    }
  } catch {
    // Where folders cannot be flushed, the system does it in its own time.
  }
}

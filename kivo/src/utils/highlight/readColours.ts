import { SerialQueue } from '@quirelle/primitives'
import { SandboxedWorker } from '../sandbox/sandboxedWorker'
import type { ReadLine } from './codeLines'
import { type PackedLines, unpackLines } from './packedLines'

/** Milliseconds for some lines, which as a rule take ten. */
const TIME_LIMIT = 1000
/** Other code does not wait any longer for its turn. */
const TURN = 200
/** For starting, which can take long on a busy machine. */
const LOADING_LIMIT = 40_000

export interface CodeToRead {
  readonly code: string
  readonly language: string
}

/** Null says that the reading begins. */
export type Reply = PackedLines | null

const queue = new SerialQueue()
/** One worker serves all code. Only while it reads for long, another one is started for the next. */
let freeWorker: SandboxedWorker | null = null

/**
 * The lines of code in the colours of its language; null when that takes too long. A text can have a grammar read for ever:
 * so this happens away from the page, where it can be ended.
 */
export async function readColours(code: string, language: string): Promise<readonly ReadLine[] | null> {
  const { lines } = await queue.run(async () => {
    const worker = freeWorker ?? new SandboxedWorker((await import('./colours.worker.ts?script')).default)
    freeWorker = null
    worker.postMessage({ code, language } satisfies CodeToRead)
    await nextReply(worker, LOADING_LIMIT)
    const lines = nextReply(worker, TIME_LIMIT).then((reply) => {
      if (reply && !freeWorker) freeWorker = worker
      else worker.terminate()
      return reply && unpackLines(reply)
    })
    await Promise.race([lines, new Promise((resolve) => setTimeout(resolve, TURN))])
    return { lines }
  })
  return lines
}

function nextReply(worker: SandboxedWorker, limit: number): Promise<Reply> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, limit, null)
    worker.onmessage = ({ data }: MessageEvent<Reply>) => {
      clearTimeout(timer)
      resolve(data)
    }
  })
}

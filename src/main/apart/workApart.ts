import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { SerialQueue } from '@quirelle/primitives'
import { errorOf } from '../filesystem/errors'
import { t } from '../i18n'
import { applicationFolder, workProgram } from '../places'
import type { Work, WorkReply } from './work'

const MOST_MEMORY_MB = 2048

/** The thread reads what it is made of, and no other file. It writes none, and starts no process. */
const rights = (): string[] => [
  // Newer releases of Node know the first name only, older ones the second.
  process.allowedNodeEnvironmentFlags.has('--permission') ? '--permission' : '--experimental-permission',
  `--allow-fs-read=${join(applicationFolder, '*')}`,
  '--disable-warning=ExperimentalWarning',
]

type Result<Name extends keyof Work> = Awaited<ReturnType<Work[Name]>>

/**
 * Has done on a thread of its own what others can make take any time: reading their archives, rewriting their documents.
 * Work that takes too long is ended together with its thread, and the next gets a new one.
 */
export class WorkApart {
  #thread: Worker | null = null
  readonly #queue = new SerialQueue()

  /** `timeLimit` is for each piece of work, in milliseconds. */
  constructor(private readonly timeLimit: number) {}

  run<Name extends keyof Work>(name: Name, ...values: Parameters<Work[Name]>): Promise<Result<Name>> {
    return this.#queue
      .run(() => this.#exchange({ name, values }))
      .then((reply) => {
        if ('failure' in reply) throw errorOf(reply.failure)
        return reply.result as Result<Name>
      })
  }

  end(): void {
    void this.#thread?.terminate()
    this.#thread = null
  }

  async #exchange(request: object): Promise<WorkReply> {
    this.#thread ??= new Worker(workProgram, {
      execArgv: rights(),
      resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
    })
    const thread = this.#thread
    thread.unref()
    const signal = AbortSignal.timeout(this.timeLimit)
    try {
      // An error means that it needs more memory than it may have.
      const reply = once(thread, 'message', { signal })
      thread.postMessage(request)
      return (await reply)[0]
    } catch {
      this.end()
      throw new Error(t('dialog.takesTooLong'))
    }
  }
}

/** One piece of work on a thread that ends with it, and gives back all the memory that it took. */
export async function runApart<Name extends keyof Work>(
  timeLimit: number,
  name: Name,
  ...values: Parameters<Work[Name]>
): Promise<Result<Name>> {
  const apart = new WorkApart(timeLimit)
  try {
    return await apart.run(name, ...values)
  } finally {
    apart.end()
  }
}

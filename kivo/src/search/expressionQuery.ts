import { namespace } from '../utils/logger'
import { SandboxedWorker } from '../utils/sandbox/sandboxedWorker'
import script from './expression.worker.ts?script'
import { type QueryOptions, SearchQuery, type TextEdges, type TextMatch } from './searchQuery'

const log = namespace('search:')

/** In milliseconds: some expressions take longer than anybody would wait. */
const LONGEST_SEARCH = 2000

interface Question extends Required<TextEdges> {
  readonly text: string
}

export interface ExpressionJob {
  readonly value: string
  readonly options: QueryOptions
  readonly texts: readonly Question[]
}

export interface ExpressionReply {
  /** For the next texts of the job, in their order. */
  readonly found: readonly (readonly TextMatch[])[]
  readonly isLast: boolean
}

/**
 * A regular expression, looked for in a worker: on a single sentence it can take for ever, and only a worker can be ended.
 * A text is known once its answer is there; until then nothing is found in it.
 */
export class ExpressionQuery extends SearchQuery {
  /** The search took too long: there may be more to find in the texts that it did not reach. */
  isCutShort = false
  /** Counts the texts that were asked for and not known. */
  misses = 0
  private readonly known = new Map<string, readonly TextMatch[]>()
  private asked = new Map<string, Question>()

  constructor(value: string, options: QueryOptions) {
    super(value, options)
    // The first one takes a moment, in which the expression is still typed.
    currentWorker()
  }

  override matchString(
    text: string,
    { hasStart = true, hasEnd = true }: TextEdges = {},
  ): readonly TextMatch[] {
    if (!this.value || !text) return []
    const key = `${Number(hasStart)}${Number(hasEnd)}${text}`
    const found = this.known.get(key)
    if (found || this.isCutShort) return found ?? []
    this.misses++
    this.asked.set(key, { text, hasStart, hasEnd })
    return []
  }

  get isWaiting(): boolean {
    return this.asked.size > 0
  }

  /** Resolves when all that was asked for is known. */
  async answer(): Promise<void> {
    const { value, options, asked } = this
    this.asked = new Map()
    const found = await evaluate({ value, options, texts: [...asked.values()] })
    for (const [index, key] of [...asked.keys()].entries()) {
      this.known.set(key, found[index] ?? [])
      // It may have been drawn meanwhile.
      this.asked.delete(key)
    }
    if (found.length === asked.size) return
    log.warn(`The search for ${value} takes too long and is cut short`)
    this.isCutShort = true
  }
}

let worker: SandboxedWorker | null = null
const currentWorker = (): SandboxedWorker => (worker ??= new SandboxedWorker(script))
let endEarlier = (): void => {}

/** What is found in each text, as far as the time allows. A later job ends the one that is still running. */
function evaluate(job: ExpressionJob): Promise<readonly (readonly TextMatch[])[]> {
  endEarlier()
  const running = currentWorker()
  const all: (readonly TextMatch[])[] = []
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const finish = () => {
      clearTimeout(timer)
      endEarlier = () => {}
      resolve(all)
    }
    endEarlier = () => {
      // Beside the old one, it starts in the process that is there already.
      worker = new SandboxedWorker(script)
      running.terminate()
      finish()
    }
    running.onerror = () => endEarlier()
    running.onmessage = ({ data: { found, isLast } }: MessageEvent<ExpressionReply>) => {
      // Not before the worker has been loaded.
      timer ??= setTimeout(() => endEarlier(), LONGEST_SEARCH)
      for (const matches of found) all.push(matches)
      if (isLast) finish()
    }
    running.postMessage(job)
  })
}

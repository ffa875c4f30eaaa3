import { errorMessage, SerialQueue } from '@quirelle/primitives'
import { SandboxedWorker } from '../sandbox/sandboxedWorker'
import { servePage } from '../sandbox/servePage'

/** In milliseconds. */
const TIME_LIMIT = 6000
/** For loading a library, which can take long on a busy machine. */
const LOADING_LIMIT = 40_000
/** A larger drawing would stop the page that shows it. */
const MOST_CHARACTERS = 4_000_000
const MOST_TAGS = 100_000
const LONGEST_ERROR = 500

/** All that the request needs is loaded, and the drawing begins. */
const READY = 'ready'

/** `error` is the message of what went wrong. */
type Reply = typeof READY | { readonly svg: string } | { readonly error: string }

/** Drawings of one kind that are computed at the same time. */
const LANES = 4

/** For each script, a worker that has started before anybody asked for it. */
const spares = new Map<string, SandboxedWorker>()

/**
 * Has diagrams computed away from the page. A source can ask for any amount of work, and could change what its worker
 * computes next: so each gets a new one.
 */
export class DrawingWorker<Request> {
  private readonly lanes = Array.from({ length: LANES }, () => new SerialQueue())
  private drawings = 0
  private waiting = 0

  /** The script calls `serveDrawings`. */
  constructor(private readonly script: string) {}

  /** Resolves to the markup of the drawing, which is not sanitised yet. */
  draw(request: Request): Promise<string> {
    const lane = this.lanes[this.drawings++ % LANES] ?? new SerialQueue()
    this.waiting++
    return lane.run(() => this.ask(request))
  }

  private async ask(request: Request): Promise<string> {
    const { script } = this
    const worker = spares.get(script) ?? new SandboxedWorker(script)
    spares.delete(script)
    this.waiting--
    // Without others that wait for it, the next worker would only slow down this one.
    if (this.waiting > 0) startSpare(script)
    try {
      worker.postMessage(request)
      const first = await nextReply(worker, LOADING_LIMIT)
      return drawingIn(first === READY ? await nextReply(worker, TIME_LIMIT) : first)
    } finally {
      // Beside the old one, it starts in the process that is there already.
      startSpare(script)
      worker.terminate()
    }
  }
}

function startSpare(script: string): void {
  if (!spares.has(script)) spares.set(script, new SandboxedWorker(script))
}

function nextReply(worker: SandboxedWorker, limit: number): Promise<unknown> {
  let timer: number | undefined
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message || 'The renderer could not be loaded'))
    timer = window.setTimeout(reject, limit, new Error('The diagram takes too long to draw'))
  }).finally(() => clearTimeout(timer))
}

/** A source may have changed what its worker replies, so nothing is known of it. */
function drawingIn(reply: unknown): string {
  const { svg, error } = Object(reply)
  if (typeof svg !== 'string')
    throw new Error(typeof error === 'string' ? error.slice(0, LONGEST_ERROR) : 'The diagram was not drawn')
  if (svg.length > MOST_CHARACTERS || svg.split('<').length > MOST_TAGS)
    throw new Error('The diagram is too large to show')
  return svg
}

/** The worker's end. */
export function serveDrawings<Request>(
  draw: (request: Request) => Promise<string>,
  load?: (request: Request) => Promise<unknown>,
): void {
  servePage<Request, Reply>(async (request, reply) => {
    try {
      await load?.(request)
      reply(READY)
      reply({ svg: await draw(request) })
    } catch (error) {
      reply({ error: errorMessage(error) })
    }
  })
}

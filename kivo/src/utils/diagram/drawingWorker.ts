import { errorMessage, SerialQueue } from 'primitives'

/** In milliseconds. */
const TIME_LIMIT = 6000
/** For loading a library, which can take long on a busy machine. */
const LOADING_LIMIT = 40_000
/** In characters. A longer drawing would stop the page that shows it. */
const SIZE_LIMIT = 4_000_000

export const TOO_LARGE = 'The diagram is too large to show'

/** All that the request needs is loaded, and the drawing begins. */
const READY = 'ready'

type Reply = typeof READY | { readonly svg: string } | { readonly error: string }

/**
 * Has diagrams computed away from the page, one after the other. A source can ask for any amount of work, so a worker
 * that takes too long is ended, and the next diagram gets a new one.
 */
export class DrawingWorker<Request> {
  private worker: Worker | null = null
  private readonly queue = new SerialQueue()

  /** The script of the worker calls `serveDrawings`. */
  constructor(private readonly start: () => Worker) {}

  /** Resolves to the markup of the drawing, which is not sanitised yet. */
  draw(request: Request): Promise<string> {
    return this.queue.run(() => this.ask(request))
  }

  private async ask(request: Request): Promise<string> {
    const reply = await this.exchange(request).catch((error: unknown) => {
      this.worker?.terminate()
      this.worker = null
      throw error
    })
    if (reply === READY) throw new Error('The diagram was not drawn')
    if ('error' in reply) throw new Error(reply.error)
    return reply.svg
  }

  private async exchange(request: Request): Promise<Reply> {
    this.worker ??= this.start()
    this.worker.postMessage(request)
    const reply = await nextReply(this.worker, LOADING_LIMIT)
    return reply === READY ? nextReply(this.worker, TIME_LIMIT) : reply
  }
}

function nextReply(worker: Worker, limit: number): Promise<Reply> {
  let timer: number | undefined
  return new Promise<Reply>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Reply>) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message || 'The renderer could not be loaded'))
    timer = window.setTimeout(reject, limit, new Error('The diagram takes too long to draw'))
  }).finally(() => clearTimeout(timer))
}

/** The worker's end. */
export function serveDrawings<Request>(
  draw: (request: Request) => Promise<string>,
  load?: (request: Request) => Promise<unknown>,
): void {
  const reply = (message: Reply) => self.postMessage(message)
  self.onmessage = async ({ data }: MessageEvent<Request>) => {
    try {
      await load?.(data)
      reply(READY)
      const svg = await draw(data)
      reply(svg.length > SIZE_LIMIT ? { error: TOO_LARGE } : { svg })
    } catch (error) {
      reply({ error: errorMessage(error) })
    }
  }
}

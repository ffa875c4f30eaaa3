import { Channel, type ChannelEnd, END_OF_PIECES, GREETING, PIECE, RECEIVER } from '../transport/channel'
import { COMPOSITION_BEGINS, COMPOSITION_ENDS } from '../transport/heldInput'
import { PIECE_LENGTH, piecesOf } from '../transport/pieces'
import { pageBytes } from './bytes'

/** Messages are handled for this long, in milliseconds, before a waiting key press or click has its turn. */
const SLICE = 6

/** A file chosen for the page, or pieces. */
type LongBatch = HTMLInputElement | string[]

/** Incoming messages wait for a held composition: a command or a dialog would cut it short. */
let composing: Promise<void> | null = null

/**
 * The page's end of the channel to the main side. `binding` is the function that the browser has put into this world;
 * it is taken out of the page's sight here.
 */
export function openPageChannel(
  binding: string,
  end: Omit<ChannelEnd, 'post' | 'bytes'>,
): { channel: Channel; flush(): void } {
  const post: unknown = Reflect.get(globalThis, binding)
  Reflect.deleteProperty(globalThis, binding)
  if (typeof post !== 'function') throw new Error('This page has no connection to the application')
  const outbox = new Outbox((text) => post(text))
  const channel = new Channel({
    bytes: pageBytes,
    post: (message) => outbox.post(message),
    onMessage: (name, values) => end.onMessage(name, values),
    onRequest: (name, values, blocks) => end.onRequest(name, values, blocks),
  })
  const receive = async (batch: string | LongBatch) => {
    const slice = new Slice()
    for (const message of JSON.parse(typeof batch === 'string' ? batch : await textOf(batch))) {
      await slice.yieldAtEnd()
      while (composing) await composing
      channel.dispatch(message)
    }
  }
  Object.defineProperty(globalThis, RECEIVER, { value: receive, configurable: true })
  window.addEventListener(COMPOSITION_BEGINS, pauseForComposition)
  // Once the page is on its way out, the browser takes no more.
  window.addEventListener('beforeunload', () => outbox.flush())
  post(GREETING)
  return { channel, flush: () => outbox.flush() }
}

function pauseForComposition(): void {
  composing = new Promise((resume) => {
    const end = () => {
      composing = null
      // The page learns of the restored selection first.
      setTimeout(resume)
    }
    window.addEventListener(COMPOSITION_ENDS, end, { once: true })
  })
}

/** Handles messages for a slice of time, then lets the user's input through. */
class Slice {
  #end = performance.now() + SLICE

  async yieldAtEnd(): Promise<void> {
    if (performance.now() < this.#end) return
    await scheduler.yield()
    this.#end = performance.now() + SLICE
  }
}

/** Sends messages in their order. A long one goes in pieces, and those after it wait for its end. */
class Outbox {
  readonly #post: (text: string) => void
  #pieces: string[] = []
  #isSending = false

  constructor(post: (text: string) => void) {
    this.#post = post
  }

  post(message: string): void {
    if (this.#pieces.length === 0 && message.length <= PIECE_LENGTH) {
      this.#post(message)
      return
    }
    for (const piece of piecesOf(message)) this.#pieces.push(PIECE + piece)
    this.#pieces.push(END_OF_PIECES)
    void this.#send()
  }

  /** Sends everything at once, before the page blocks. */
  flush(): void {
    for (const piece of this.#pieces.splice(0)) this.#post(piece)
  }

  async #send(): Promise<void> {
    if (this.#isSending) return
    this.#isSending = true
    const slice = new Slice()
    for (let piece = this.#pieces.shift(); piece !== undefined; piece = this.#pieces.shift()) {
      this.#post(piece)
      await slice.yieldAtEnd()
    }
    this.#isSending = false
  }
}

async function textOf(batch: LongBatch): Promise<string> {
  if (Array.isArray(batch)) return batch.join('')
  const file = batch.files?.[0]
  if (!file) throw new Error('A message of the application could not be read')
  return file.text()
}

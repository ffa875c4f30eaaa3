import { Channel, type ChannelEnd, GREETING, PIECE, RECEIVER } from '../transport/channel'
import { pageBytes } from './bytes'

/** Messages are worked off for this long, in milliseconds, before a waiting key press or click has its turn. */
const SLICE = 6
/** Handing over more than this at once would be felt. */
const PIECE_LENGTH = 100_000

/**
 * The page's end of the channel to the main side. `binding` is the function that the browser has put into this world;
 * it is taken out of the page's sight here.
 */
export function openPageChannel(
  binding: string,
  end: Omit<ChannelEnd, 'post' | 'bytes'>,
): { channel: Channel; flush(): void } {
  const speak: unknown = Reflect.get(globalThis, binding)
  Reflect.deleteProperty(globalThis, binding)
  if (typeof speak !== 'function') throw new Error('This page has no connection to the application')
  const outbox = new Outbox((text) => speak(text))
  const channel = new Channel({
    bytes: pageBytes,
    post: (message) => outbox.post(message),
    hear: (name, values) => end.hear(name, values),
    answer: (name, values, blocks) => end.answer(name, values, blocks),
  })
  const receive = async (batch: string | HTMLInputElement) => {
    const slice = new Slice()
    for (const message of JSON.parse(typeof batch === 'string' ? batch : await readChosenFile(batch))) {
      await slice.yieldAtEnd()
      channel.dispatch(message)
    }
  }
  Object.defineProperty(globalThis, RECEIVER, { value: receive, configurable: true })
  speak(GREETING)
  return { channel, flush: () => outbox.flush() }
}

/** A stretch of work between two turns of the person at the keyboard. */
class Slice {
  #end = performance.now() + SLICE

  async yieldAtEnd(): Promise<void> {
    if (performance.now() < this.#end) return
    await scheduler.yield()
    this.#end = performance.now() + SLICE
  }
}

/** Sends messages in their order. A long one goes in pieces, and those after it wait for its last. */
class Outbox {
  readonly #speak: (text: string) => void
  #pieces: string[] = []
  #isSending = false

  constructor(speak: (text: string) => void) {
    this.#speak = speak
  }

  post(message: string): void {
    if (this.#pieces.length === 0 && message.length <= PIECE_LENGTH) {
      this.#speak(message)
      return
    }
    let start = 0
    while (message.length - start > PIECE_LENGTH) {
      const end = start + PIECE_LENGTH - (endsInCharacter(message, start + PIECE_LENGTH) ? 1 : 0)
      this.#pieces.push(PIECE + message.slice(start, end))
      start = end
    }
    this.#pieces.push(message.slice(start))
    void this.#send()
  }

  /** Sends everything at once, before the page stands still. */
  flush(): void {
    for (const piece of this.#pieces.splice(0)) this.#speak(piece)
  }

  async #send(): Promise<void> {
    if (this.#isSending) return
    this.#isSending = true
    const slice = new Slice()
    for (let piece = this.#pieces.shift(); piece !== undefined; piece = this.#pieces.shift()) {
      this.#speak(piece)
      await slice.yieldAtEnd()
    }
    this.#isSending = false
  }
}

/** Half of a character would not survive the journey. */
function endsInCharacter(text: string, end: number): boolean {
  return /[\ud800-\udbff]/.test(text.charAt(end - 1))
}

/** A batch that is too long for the browser's own road comes as a file. */
async function readChosenFile({ files }: HTMLInputElement): Promise<string> {
  const file = files?.[0]
  if (!file) throw new Error('A message of the application could not be read')
  return file.text()
}

/** Runs a listener; what it throws is shown on the console and stops nobody else. */
export function runSafely(listener: () => void): void {
  try {
    listener()
  } catch (error) {
    reportError(error)
  }
}

import { SerialQueue } from '@quirelle/primitives'
import { log } from '../log'
import { getHash } from '../util'
import script from './textHash.worker.ts?script'
import { type DocumentText, editsBetween, isSameText, type Pieces } from './textPieces'

/** From this many characters on, hashing a text would hold up a key. */
const LONG = 100_000

/** A worker that keeps the long text that was hashed last, and is sent only what has changed in it. */
class HashWorker {
  /** Started from a blob, it stands under the page's policy. One from a file would have none. */
  readonly #worker = new Worker(URL.createObjectURL(new Blob([script])))
  #held: Pieces = []
  readonly #queue = new SerialQueue()
  #fail = (_error: Error) => {}
  #failure: Error | null = null

  constructor() {
    this.#worker.onerror = ({ message }) => {
      this.#failure = new Error(message || 'The worker could not be loaded')
      this.#worker.terminate()
      this.#fail(this.#failure)
    }
  }

  hash(pieces: Pieces): Promise<string> {
    return this.#queue.run(() => this.#ask(pieces))
  }

  async #ask(pieces: Pieces): Promise<string> {
    const edits = await editsBetween(this.#held, pieces)
    if (this.#failure) throw this.#failure
    this.#held = pieces
    this.#worker.postMessage(edits)
    return new Promise((resolve, reject) => {
      this.#worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
      this.#fail = reject
    })
  }
}

let worker: HashWorker | undefined
/** The text of the shown document is asked for much more often than it changes. */
let last: { readonly text: DocumentText; readonly hash: Promise<string> } | undefined

/** The SHA-256 of a document's text. */
export function textHash(text: DocumentText): Promise<string> {
  const { markdown } = text
  if (!last || !isSameText(last.text, text))
    last = { text, hash: markdown.length < LONG ? getHash(markdown) : hashLongText(text) }
  return last.hash
}

/** What is typed gets stored without the worker, too. */
async function hashLongText({ markdown, pieces }: DocumentText): Promise<string> {
  try {
    worker ??= new HashWorker()
    return await worker.hash(pieces)
  } catch (error) {
    log.warn('A text is hashed in the page:', error)
    return getHash(markdown)
  }
}

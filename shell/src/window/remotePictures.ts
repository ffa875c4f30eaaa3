import { SerialQueue } from '@quirelle/primitives'
import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import { LARGEST_DRAWING, onDisk } from '../diskTasks'
import { withinLimit } from '../utils/withinLimit'

type Response = Protocol.Fetch.RequestPausedEvent

/** They tell about the body as it was sent. */
const ABOUT_TRANSFER = /^(?:content-(?:encoding|length)|transfer-encoding)$/i
/** So many pictures of a page are read at the same time. */
const LANES = 4
/** So much of one is asked for at once, in bytes. */
const PART = 500_000
/** In milliseconds, for one of them. */
const TIME_LIMIT = 30_000

/** In bytes, of all windows together. A few kilobytes can unpack to any length, and a page can ask for thousands of them. */
const MOST_UNPACKED = 150_000_000
/** A drawing takes many times the memory of its text. */
const WEIGHT_OF_DRAWING = 4
/** Nobody tells when a page has given its memory back: so much of it counts as free again. */
const FREED_IN_MS = 4000

/** At that time, in bytes. */
let unpacked = 0
let countedAt = 0

/**
 * Lets a page have what servers send as pictures. Drawings that would stop the window stay out, and so does what unpacks to
 * more than there is room for.
 */
export class RemotePictures {
  readonly #session: Session
  readonly #lanes = Array.from({ length: LANES }, () => new SerialQueue())
  #count = 0

  constructor(session: Session) {
    this.#session = session
  }

  async give(response: Response): Promise<void> {
    const { requestId, responseStatusCode = 0, responseHeaders = [] } = response
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400
    const isDrawing = /svg/i.test(headerOf(response, 'content-type'))
    if (isRedirect || !(isDrawing || headerOf(response, 'content-encoding'))) {
      this.#session.post('Fetch.continueRequest', { requestId })
      return
    }
    const lane = this.#lanes[this.#count++ % LANES]
    const picture = await lane?.run(() => this.#read(requestId, isDrawing)).catch(() => null)
    if (!picture) {
      this.#session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
      return
    }
    this.#session.post('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: responseHeaders.filter(({ name }) => !ABOUT_TRANSFER.test(name)),
      body: picture.toString('base64'),
    })
  }
  /** Null for a drawing without an end. */
  async #read(requestId: string, isDrawing: boolean): Promise<Buffer | null> {
    const { stream } = await this.#session.send('Fetch.takeResponseBodyAsStream', { requestId })
    const room = new Room(isDrawing ? WEIGHT_OF_DRAWING : 1)
    try {
      const picture = await withinLimit(
        this.#readStream(stream, room),
        TIME_LIMIT,
        'The picture takes too long',
      )
      if (!isDrawing || !(await onDisk().isEndless(picture))) return picture
      room.giveBack()
      return null
    } catch (error) {
      room.giveBack()
      throw error
    } finally {
      this.#session.post('IO.close', { handle: stream })
    }
  }

  async #readStream(stream: string, room: Room): Promise<Buffer> {
    const parts: Buffer[] = []
    for (let size = 0; size <= LARGEST_DRAWING; ) {
      const { data, base64Encoded, eof } = await this.#session.send('IO.read', { handle: stream, size: PART })
      const part = Buffer.from(data, base64Encoded ? 'base64' : 'utf8')
      room.take(part.length)
      parts.push(part)
      size += part.length
      if (eof) return Buffer.concat(parts)
    }
    throw new Error('The picture is too large')
  }
}

/** What one picture takes of the room for all. */
class Room {
  #bytes = 0

  constructor(private readonly weight: number) {}

  take(bytes: number): void {
    const now = performance.now()
    unpacked = Math.max(0, unpacked - FREED_IN_MS * (now - countedAt))
    countedAt = now
    if (unpacked + bytes * this.weight > MOST_UNPACKED) throw new Error('There is no room for the picture')
    unpacked += bytes * this.weight
    this.#bytes += bytes * this.weight
  }

  giveBack(): void {
    unpacked -= this.#bytes
    this.#bytes = 0
  }
}

const headerOf = ({ responseHeaders = [] }: Response, header: string): string =>
  responseHeaders.find(({ name }) => name.toLowerCase() === header)?.value ?? ''

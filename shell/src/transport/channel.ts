import { errorMessage } from '@quirelle/primitives'
import type { MessageValue } from '../messages'
import { type BytesAsText, ValueCodec } from './values'

/** What travels between a page and the main side, in the order in which it was sent. */
type Message =
  | readonly ['send', name: string, values: unknown]
  | readonly ['request' | 'blocking', id: number, name: string, values: unknown]
  | readonly ['reply', id: number, value: unknown]
  | readonly ['failure', id: number, message: string]

/** Under this name a page's script leaves its receiving function until the main side has taken it. */
export const RECEIVER = '__shellReceiver'

/** The first message of a page's script: it is listening. */
export const GREETING = 'here'

/** Begins each piece of a message that the page sends in pieces. */
export const PIECE = '+'

/** Follows the pieces of a message. It has nothing of the message in it, which could begin like a piece. */
export const END_OF_PIECES = ''

/** What one end of a channel does with what arrives. */
export interface ChannelEnd {
  readonly bytes: BytesAsText
  /** Hands the text of one message to the other end. */
  post(message: string): void
  onMessage(name: string, values: MessageValue[]): void
  /**
   * Handles a request, at once or with a promise; an exception rejects the request. For a blocking request the other
   * end waits for the return value.
   */
  onRequest(name: string, values: MessageValue[], blocks: boolean): unknown
  /** Receives the reply to a blocking request. */
  release?(id: number, reply: string): void
}

interface Waiting {
  resolve(value: MessageValue): void
  reject(error: Error): void
}

/** One end of the connection between a script in a page and the main side. Both ends are made of this class. */
export class Channel {
  readonly #end: ChannelEnd
  readonly #codec: ValueCodec
  readonly #waiting = new Map<number, Waiting>()
  /** Begins anywhere: a late reply to a page's last document must not settle a request of this one. */
  #lastId = Math.floor(Math.random() * 2 ** 52)

  constructor(end: ChannelEnd) {
    this.#end = end
    this.#codec = new ValueCodec(end.bytes)
  }

  send(name: string, values: readonly unknown[]): void {
    this.#post(['send', name, this.#codec.pack(values)])
  }

  request(name: string, values: readonly unknown[]): Promise<MessageValue> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#post(['request', id, name, this.#codec.pack(values)])
      this.#waiting.set(id, { resolve, reject })
    })
  }

  /** Sends a request whose reply comes outside the channel, under the returned id; `readReply` decodes it. */
  requestBlocking(name: string, values: readonly unknown[]): number {
    const id = ++this.#lastId
    this.#post(['blocking', id, name, this.#codec.pack(values)])
    return id
  }

  readReply(text: string): MessageValue {
    const [kind, , content] = JSON.parse(text)
    if (kind === 'failure') throw new Error(content)
    return this.#codec.unpack(content)
  }

  receive(text: string): void {
    this.dispatch(JSON.parse(text))
  }

  dispatch(message: Message): void {
    switch (message[0]) {
      case 'send':
        this.#end.onMessage(message[1], this.#valuesOf(message[2]))
        break
      case 'request':
        void this.#reply(message[1], message[2], message[3])
        break
      case 'blocking':
        this.#replyAtOnce(message[1], message[2], message[3])
        break
      case 'reply':
        this.#settle(message[1])?.resolve(this.#codec.unpack(message[2]))
        break
      case 'failure':
        this.#settle(message[1])?.reject(new Error(message[2]))
    }
  }

  /** The other end is gone: pending requests will get no reply. */
  abandon(reason: string): void {
    const waiting = [...this.#waiting.values()]
    this.#waiting.clear()
    for (const { reject } of waiting) reject(new Error(reason))
  }

  #post(message: Message): void {
    this.#end.post(textOf(message))
  }

  #valuesOf(packed: unknown): MessageValue[] {
    const values = this.#codec.unpack(packed)
    return Array.isArray(values) ? values : []
  }

  #settle(id: number): Waiting | undefined {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    return waiting
  }

  async #reply(id: number, name: string, packed: unknown): Promise<void> {
    try {
      const value = await this.#end.onRequest(name, this.#valuesOf(packed), false)
      this.#post(['reply', id, this.#codec.pack(value)])
    } catch (error) {
      this.#post(['failure', id, errorMessage(error)])
    }
  }

  #replyAtOnce(id: number, name: string, packed: unknown): void {
    let reply: string
    try {
      const value = this.#codec.pack(this.#end.onRequest(name, this.#valuesOf(packed), true))
      reply = textOf(['reply', id, value])
    } catch (error) {
      reply = textOf(['failure', id, errorMessage(error)])
    }
    this.#end.release?.(id, reply)
  }
}

function textOf(message: Message): string {
  return JSON.stringify(message)
}

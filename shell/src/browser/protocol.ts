/*
 * Carries DevTools protocol commands, replies and events between the shell and the browser over
 * one pair of streams. A session hands its command to the connection, which numbers it, keeps its
 * promise and writes it out. Incoming bytes are cut into messages: one with an id settles the
 * matching promise, one without is emitted on its session. When a page or the browser goes, the
 * promises still waiting on it are rejected.
 */
import type { Readable, Writable } from 'node:stream'
import { TypedEmitter } from '@quirelle/primitives'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { throwLater } from '../utils/events'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

interface Pending {
  readonly method: string
  readonly session: Session
  resolve(result: never): void
  reject(error: Error): void
}

interface Incoming {
  readonly id?: number
  readonly sessionId?: string
  readonly method?: keyof Events
  readonly params?: unknown
  readonly result?: unknown
  readonly error?: { readonly message: string }
}

/** A protocol session with the browser, or with one of its pages. */
export class Session extends TypedEmitter<Events> {
  /**
   * Undefined for the browser's own session; JSON.stringify then leaves sessionId out of the
   * message.
   */
  readonly id: string | undefined
  readonly #connection: Connection

  constructor(connection: Connection, id?: string) {
    super(throwLater)
    this.#connection = connection
    this.id = id
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...parameters: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.#connection.send(this, method, parameters[0])
  }

  /** For commands whose failure only says that the page has gone meanwhile. */
  post<Method extends keyof Commands>(method: Method, ...parameters: Commands[Method]['paramsType']): void {
    this.send(method, ...parameters).catch(() => {})
  }
}

/** The connection over the browser's debugging pipe: JSON texts, each ended by a zero byte. */
export class Connection {
  readonly browser = new Session(this)
  readonly #commands: Writable
  readonly #sessions = new Map<string, Session>()
  readonly #pending = new Map<number, Pending>()
  #lastId = 0
  #unfinished: Buffer[] = []

  constructor(commands: Writable, replies: Readable) {
    this.#commands = commands
    commands.on('error', () => {})
    replies.on('error', () => {})
    replies.on('data', (chunk: Buffer) => this.#read(chunk))
    replies.on('close', () => this.#close())
    this.browser.on('Target.detachedFromTarget', ({ sessionId }) => this.#forget(sessionId))
  }

  /** The session of a page that the browser has announced. */
  session(id: string): Session {
    // One id must keep yielding the same object: listeners hang on it, and #forget finds a page's
    // commands by comparing sessions. Events for an id not yet asked for here are dropped.
    const session = this.#sessions.get(id) ?? new Session(this, id)
    this.#sessions.set(id, session)
    return session
  }

  send(session: Session, method: string, params: unknown = {}): Promise<never> {
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId
      this.#pending.set(id, { method, session, resolve, reject })
      this.#commands.write(`${JSON.stringify({ id, method, params, sessionId: session.id })}\0`)
    })
  }

  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      // Joined as bytes before decoding, so a character split between two chunks stays whole. If
      // one chunk ends in {"id": and the next starts with 7} and a zero byte, the text becomes
      // {"id":7}.
      const text = Buffer.concat([...this.#unfinished, chunk.subarray(start, end)]).toString()
      this.#unfinished = []
      start = end + 1
      this.#receive(JSON.parse(text))
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start))
  }

  #receive({ id, sessionId, method, params, result, error }: Incoming): void {
    if (id === undefined) {
      const session = sessionId ? this.#sessions.get(sessionId) : this.browser
      if (method) session?.emit(method, ...([params] as never))
      return
    }
    // Nothing is found for a command already rejected because its page has gone; its late reply is
    // ignored.
    const pending = this.#pending.get(id)
    this.#pending.delete(id)
    if (error) pending?.reject(new Error(`${pending.method}: ${error.message}`))
    else pending?.resolve(result as never)
  }

  #forget(sessionId: string): void {
    const session = this.#sessions.get(sessionId)
    this.#sessions.delete(sessionId)
    this.#rejectPending((pending) => pending.session === session, 'the page has gone')
  }

  #close(): void {
    this.#rejectPending(() => true, 'the browser has gone')
  }

  #rejectPending(concerns: (pending: Pending) => boolean, reason: string): void {
    for (const [id, pending] of this.#pending) {
      if (!concerns(pending)) continue
      // A Map allows deleting the current entry during iteration.
      this.#pending.delete(id)
      pending.reject(new Error(`${pending.method}: ${reason}`))
    }
  }
}

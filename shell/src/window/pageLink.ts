import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import { Channel, type ChannelEnd, GREETING, PIECE, RECEIVER } from '../transport/channel'
import type { PageServices } from '../transport/pageServices'
import { piecesOf } from '../transport/pieces'
import type { BytesAsText } from '../transport/values'

export const nodeBytes: BytesAsText = {
  toText: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  toBytes: (text) => {
    const { buffer, byteOffset, byteLength } = Buffer.from(text, 'base64')
    return new Uint8Array(buffer, byteOffset, byteLength)
  },
}

/** The page reads a batch at one go; a longer one would cause a noticeable pause while typing. */
const BATCH_LENGTH = 200_000
/** From here on a file is several times faster. */
const FILE_LENGTH = 500_000
/** Between two parts of a file, this process does other work. */
const FILE_PART_LENGTH = 250_000
const FILE_FIELD = `Object.assign(document.createElement('input'), { type: 'file' })`

/** Identifies one script of one page. */
interface LinkedScript {
  /** The function that the browser puts into the script's world, for speaking to the main side. */
  readonly binding: string
  /** The name of an isolated world, or null for the page's own. */
  readonly world: string | null
  /** The page's top frame. */
  readonly frame: string
  /** The folder for batches that are too long for the debugging protocol, until the page has read them. */
  readonly spool: string
}

/**
 * The main side's end of the channel to one script of a page. It listens only to that script's world in the page's top
 * frame. Messages to the page leave at once; those that come while the page is still busy with earlier ones wait and
 * travel together.
 */
export class PageLink {
  readonly channel: Channel
  readonly #session: Session
  readonly #script: LinkedScript
  readonly #opened: () => void
  #context: number | null = null
  #receiver: string | null = null
  #outbox: string[] = []
  #pieces: string[] = []
  #isSending = false
  #hasEnded = false

  constructor(
    session: Session,
    script: LinkedScript,
    end: Omit<ChannelEnd, 'post' | 'bytes'>,
    opened: () => void = () => {},
  ) {
    this.#session = session
    this.#script = script
    this.#opened = opened
    this.channel = new Channel({
      bytes: nodeBytes,
      post: (message) => this.#post(message),
      onMessage: (name, values) => end.onMessage(name, values),
      onRequest: (name, values, blocks) => end.onRequest(name, values, blocks),
      release: (id, reply) => end.release?.(id, reply),
    })
    session.on('Runtime.executionContextCreated', ({ context }) => {
      // Some releases add an empty world of the same name when a frame joins the page.
      if (!this.#hasEnded && this.#isOwn(context)) this.#context ??= context.id
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === this.#context) this.leave()
    })
    session.on('Runtime.executionContextsCleared', () => this.leave())
    session.on('Runtime.bindingCalled', (call) => this.#onMessage(call))
  }

  get isOpen(): boolean {
    return this.#receiver !== null
  }

  /** The script's world in the page's present document. */
  get context(): number | null {
    return this.#context
  }

  /** The page's document is gone, with everything that was on its way to it. */
  close(): void {
    this.#context = null
    this.#receiver = null
    this.#outbox = []
    this.#pieces = []
    this.channel.abandon('The page has gone')
  }

  /**
   * A document is unloading, or has to. Messages for a script that has not started in it yet are delivered to the next
   * one.
   */
  leave(): void {
    if (this.isOpen) this.close()
    this.#context = null
    this.#pieces = []
  }

  /** The window is gone for good. A document that was on its way into its page still begins, and nobody hears it. */
  end(): void {
    this.#hasEnded = true
    this.close()
  }

  /** Asks the shell's script in the page's own world, as soon as that has begun. */
  ask<Name extends keyof PageServices>(
    service: Name,
    ...values: Parameters<PageServices[Name]>
  ): Promise<Awaited<ReturnType<PageServices[Name]>>> {
    return this.channel.request(service, values) as Promise<Awaited<ReturnType<PageServices[Name]>>>
  }

  /** Evaluates an expression in the script's world, with a user gesture. */
  async evaluate(expression: string): Promise<Protocol.Runtime.RemoteObject> {
    if (this.#context === null) throw new Error('The page has gone')
    const { result, exceptionDetails } = await this.#session.send('Runtime.evaluate', {
      contextId: this.#context,
      expression,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  #isOwn({ name, auxData }: Protocol.Runtime.ExecutionContextDescription): boolean {
    if (auxData?.frameId !== this.#script.frame) return false
    return this.#script.world === null ? auxData.isDefault === true : name === this.#script.world
  }

  #onMessage({ name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): void {
    if (name !== this.#script.binding || executionContextId !== this.#context) return
    if (payload === GREETING) void this.#open()
    else if (payload.startsWith(PIECE)) this.#pieces.push(payload.slice(PIECE.length))
    else this.channel.receive(this.#pieces.splice(0).join('') + payload)
  }

  async #open(): Promise<void> {
    const take = `(() => { const own = ${RECEIVER}; delete globalThis.${RECEIVER}; return own })()`
    const context = this.#context
    const { objectId } = await this.evaluate(take).catch(() => ({ objectId: undefined }))
    // A document that has to go may still reply.
    if (!objectId || context !== this.#context) return
    this.#receiver = objectId
    this.#opened()
    await this.#deliver()
  }

  #post(message: string): void {
    this.#outbox.push(message)
    void this.#deliver()
  }

  async #deliver(): Promise<void> {
    if (this.#isSending) return
    this.#isSending = true
    while (this.#receiver && this.#outbox.length > 0) {
      const batch = this.#nextBatch()
      const sent = batch.length < FILE_LENGTH ? this.#hand({ value: `[${batch}]` }) : this.#handLong(batch)
      await sent.catch(() => {})
    }
    this.#isSending = false
  }

  /** Resolves when the page has handled the batch. */
  async #hand(batch: Protocol.Runtime.CallArgument): Promise<void> {
    await this.#session.send('Runtime.callFunctionOn', {
      objectId: this.#receiver ?? '',
      functionDeclaration: 'function (batch) { return this(batch) }',
      arguments: [batch],
      awaitPromise: true,
      // Without a gesture the page could neither copy nor print nor open anything on a message's behalf.
      userGesture: true,
    })
  }

  /**
   * A page may not request files by their address; it can read one that was chosen for it. Where none can be written, as
   * on a full disk, the batch goes in pieces, which takes twice as long.
   */
  async #handLong(batch: string): Promise<void> {
    const file = join(this.#script.spool, randomUUID())
    const isWritten = await writeFile(file, fileParts(batch), { mode: 0o600 }).then(
      () => true,
      () => false,
    )
    try {
      const { objectId = '' } = await this.evaluate(isWritten ? FILE_FIELD : '[]')
      if (isWritten) await this.#session.send('DOM.setFileInputFiles', { objectId, files: [file] })
      else for (const piece of piecesOf(`[${batch}]`)) this.#addPiece(objectId, piece)
      await this.#hand({ objectId })
      this.#session.post('Runtime.releaseObject', { objectId })
    } finally {
      await rm(file, { force: true })
    }
  }

  #addPiece(objectId: string, piece: string): void {
    this.#session.post('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: 'function (piece) { this.push(piece) }',
      arguments: [{ value: piece }],
    })
  }

  /** The next messages, separated by commas. */
  #nextBatch(): string {
    let length = 0
    const end = this.#outbox.findIndex((message) => {
      length += message.length
      return length > BATCH_LENGTH
    })
    return this.#outbox.splice(0, end < 0 ? this.#outbox.length : Math.max(1, end)).join(',')
  }
}

function* fileParts(batch: string): Iterable<string> {
  yield '['
  yield* piecesOf(batch, FILE_PART_LENGTH)
  yield ']'
}

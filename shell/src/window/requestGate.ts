import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'

/** The address of the application's own requests; no such host can exist. */
const OWN_HOST = 'https://shell.invalid/'

/** Intercepts a page's requests. It replies to the blocking ones, and lets no other document into the page's frames. */
export class RequestGate {
  readonly #session: Session
  /** Replies, or the paused requests that wait for them, by request id. */
  readonly #replies = new Map<number, string>()
  readonly #paused = new Map<number, string>()

  constructor(session: Session, topFrame: string) {
    this.#session = session
    session.on('Fetch.requestPaused', (request) => {
      const { requestId, frameId } = request
      const isOwnHost = request.request.url.startsWith(OWN_HOST)
      // Only POST counts, so that an image with that address cannot take the reply to a blocking request.
      if (isOwnHost && request.request.method === 'POST') this.#pause(request)
      else if (!isOwnHost && frameId === topFrame) session.post('Fetch.continueRequest', { requestId })
      else session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    })
    session.post('Fetch.enable', {
      patterns: [{ urlPattern: `${OWN_HOST}*` }, { urlPattern: '*', resourceType: 'Document' }],
    })
  }

  /** Sends the reply that the page is blocked on. */
  give(id: number, reply: string): void {
    const requestId = this.#paused.get(id)
    this.#paused.delete(id)
    if (requestId) this.#fulfil(requestId, reply)
    else this.#replies.set(id, reply)
  }

  #pause({ requestId, request }: Protocol.Fetch.RequestPausedEvent): void {
    const id = Number(request.url.slice(OWN_HOST.length))
    const reply = this.#replies.get(id)
    this.#replies.delete(id)
    if (reply === undefined) this.#paused.set(id, requestId)
    else this.#fulfil(requestId, reply)
  }

  #fulfil(requestId: string, reply: string): void {
    this.#session.post('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: Buffer.from(reply).toString('base64'),
    })
  }
}

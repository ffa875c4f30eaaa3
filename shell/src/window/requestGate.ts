import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'

/** The address of the application's own requests; no such host can exist. */
const OWN_HOST = 'https://shell.invalid/'

/**
 * Stands between a page and what it requests. It answers the requests for which the page stands still, and lets no other
 * document into the page's frames.
 */
export class RequestGate {
  readonly #session: Session
  /** Answers, or the paused requests that wait for them, by the number of the request. */
  readonly #answers = new Map<number, string>()
  readonly #paused = new Map<number, string>()

  constructor(session: Session, topFrame: string) {
    this.#session = session
    session.on('Fetch.requestPaused', (request) => {
      const { requestId, frameId } = request
      const isOwnHost = request.request.url.startsWith(OWN_HOST)
      // A picture with that address must not take the answer for which the page stands still; it cannot post.
      if (isOwnHost && request.request.method === 'POST') this.#pause(request)
      else if (!isOwnHost && frameId === topFrame) session.tell('Fetch.continueRequest', { requestId })
      else session.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    })
    session.tell('Fetch.enable', {
      patterns: [{ urlPattern: `${OWN_HOST}*` }, { urlPattern: '*', resourceType: 'Document' }],
    })
  }

  /** Lets the page go on that stands still for this answer. */
  give(id: number, answer: string): void {
    const requestId = this.#paused.get(id)
    this.#paused.delete(id)
    if (requestId) this.#fulfil(requestId, answer)
    else this.#answers.set(id, answer)
  }

  #pause({ requestId, request }: Protocol.Fetch.RequestPausedEvent): void {
    const id = Number(request.url.slice(OWN_HOST.length))
    const answer = this.#answers.get(id)
    this.#answers.delete(id)
    if (answer === undefined) this.#paused.set(id, requestId)
    else this.#fulfil(requestId, answer)
  }

  #fulfil(requestId: string, answer: string): void {
    this.#session.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: Buffer.from(answer).toString('base64'),
    })
  }
}

/*
 * Makes each request in the hidden page and steers it through the `Fetch` events of the browser
 * session. A request pauses twice: before it is sent, when its headers are adjusted, and when the
 * response arrives, which settles `#request`. `fetch` then follows a redirect with a new request,
 * or builds a `Response` whose body is read from the page piece by piece. A mark in the address's
 * fragment, such as `#1`, ties the pauses, the page's request and the body together.
 */
import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import type { FetchOptions } from '../network'
import type { PageLink } from '../window/pageLink'

type Paused = Protocol.Fetch.RequestPausedEvent

interface Waiting {
  readonly onSent: (() => void) | undefined
  readonly onResponse: (paused: Paused) => void
}

const REDIRECT_STATUSES = [301, 302, 303, 307, 308]
/**
 * The `Response` constructor throws if it gets a body with one of these.
 */
const BODILESS_STATUSES = [204, 205, 304]
const MOST_REDIRECTS = 20
const READABLE = {
  responseCode: 200,
  responseHeaders: [
    { name: 'Access-Control-Allow-Origin', value: '*' },
    // Otherwise the page takes in all that the server sends, however little of it is read.
    { name: 'Cache-Control', value: 'no-store' },
  ],
}

/**
 * Requests through the browser's network stack, which knows the system's settings. The hidden page makes each one. Its
 * response is intercepted for the status and headers, which are then replaced by ones that let the page read the body.
 */
export class PageNetwork {
  readonly #session: Session
  readonly #link: PageLink
  /** By the fragment that marks each request's address. Fragments are not sent to the server. */
  readonly #waiting = new Map<string, Waiting>()
  #lastId = 0

  constructor(session: Session, link: PageLink) {
    this.#session = session
    this.#link = link
    session.on('Fetch.requestPaused', (paused) => this.#onPaused(paused))
    session.post('Fetch.enable', { patterns: [{ urlPattern: 'http*' }] })
  }

  async fetch(address: string, { redirect, signal, onSent }: FetchOptions): Promise<Response> {
    let url = new URL(address)
    // Allows 20 redirects, thus 21 requests. `onSent` is called for the first only.
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
      const paused = await this.#request(url, signal, redirects === 0 ? onSent : undefined)
      const location = redirectOf(paused)
      // Also reached by a redirect status without a `Location` header: it is returned as an
      // ordinary response.
      if (location === undefined) return this.#respond(paused, signal)
      this.#drop(paused)
      if (redirect === 'error') throw new Error('Unexpected redirect')
      // A location may be relative: `../b` from `/x/y/z` leads to `/x/b`.
      url = new URL(location, url)
    }
    throw new Error('Too many redirects')
  }

  /** Resolves when the response's headers have arrived. */
  async #request(url: URL, signal: AbortSignal, onSent: Waiting['onSent']): Promise<Paused> {
    signal.throwIfAborted()
    // Redirects pass through here too, so they cannot lead to another scheme.
    if (!/^https?:$/.test(url.protocol)) throw new Error(`Unsupported scheme ${url.protocol}`)
    if (url.username || url.password) throw new Error('Unsupported address with a user name or password')
    const mark = `#${++this.#lastId}`
    const abort = () => this.#abort(mark)
    // Stays in place after the headers have arrived, so that an abort while the body is read
    // reaches the page as well.
    signal.addEventListener('abort', abort)
    const arrived = new Promise<Paused>((resolve, reject) => {
      this.#waiting.set(mark, { onSent, onResponse: resolve })
      // The mark replaces any fragment that the address had: `/a?q=1#top` becomes `/a?q=1#1`.
      this.#link.ask('request', mark, new URL(mark, url).href).catch((error) => {
        signal.removeEventListener('abort', abort)
        reject(error)
      })
    })
    // Once the mark is gone, a later pause of this request finds nobody waiting and is dropped.
    const paused = await untilAborted(arrived, signal).finally(() => this.#waiting.delete(mark))
    if (!paused.responseErrorReason) return paused
    this.#drop(paused)
    throw new Error(`Request failed (${paused.responseErrorReason})`)
  }

  #onPaused(paused: Paused): void {
    const waiting = this.#waiting.get(markOf(paused))
    // A paused request stays paused until it is answered, so unknown ones must be ended too.
    if (!waiting) this.#drop(paused)
    else if (paused.responseStatusCode !== undefined || paused.responseErrorReason) waiting.onResponse(paused)
    else {
      this.#send(paused)
      waiting.onSent?.()
    }
  }

  /** Without the page's origin: some servers refuse one that they do not know. */
  #send({ requestId, request }: Paused): void {
    // The headers given here replace the whole set, so those that stay have to be repeated.
    const headers = Object.entries(request.headers)
      .filter(([name]) => name.toLowerCase() !== 'origin')
      .map(([name, value]) => ({ name, value }))
    // `interceptResponse` causes the second pause, without which `#request` would not get its
    // response.
    this.#session.post('Fetch.continueRequest', { requestId, headers, interceptResponse: true })
  }

  #respond(paused: Paused, signal: AbortSignal): Response {
    const { requestId, responseStatusCode: status = 0, responseHeaders = [] } = paused
    // `Headers` takes bytes only.
    const headers = new Headers(responseHeaders.map(({ name, value }) => [name, asBytes(value)]))
    if (BODILESS_STATUSES.includes(status)) {
      this.#drop(paused)
      return new Response(null, { status, headers })
    }
    // The page sees status 200 and the readable headers; the caller gets the server's own.
    this.#session.post('Fetch.continueResponse', { requestId, ...READABLE })
    return new Response(this.#bodyOf(markOf(paused), signal), { status, headers })
  }

  #bodyOf(mark: string, signal: AbortSignal): ReadableStream<Uint8Array> {
    return new ReadableStream({
      pull: async (body) => {
        // One piece is asked for at each pull, so a slow reader is not flooded. An abort rejects
        // here, which puts the stream in error.
        const chunk = await untilAborted(this.#link.ask('readResponse', mark), signal)
        if (chunk) return body.enqueue(chunk)
        body.close()
        this.#abort(mark)
      },
      cancel: () => this.#abort(mark),
    })
  }

  #abort(mark: string): void {
    this.#link.ask('abortRequest', mark).catch(() => {})
  }

  #drop({ requestId }: Paused): void {
    this.#session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  }
}

/** Rejects with the signal's reason as soon as it is aborted. */
export function untilAborted<Value>(coming: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    // A signal that is already aborted fires no further event, so it is checked first.
    if (signal.aborted) abort()
    signal.addEventListener('abort', abort)
    // Handles a late failure of `coming` as well, so it does not become an unhandled rejection
    // after an abort.
    coming.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort))
  })
}

function markOf({ request }: Paused): string {
  return request.urlFragment ?? ''
}

function redirectOf({ responseStatusCode = 0, responseHeaders }: Paused): string | undefined {
  if (!REDIRECT_STATUSES.includes(responseStatusCode)) return undefined
  return responseHeaders?.find(({ name }) => name.toLowerCase() === 'location')?.value
}

function asBytes(text: string): string {
  // Turns each UTF-8 byte into one character: `é` becomes `Ã©`. Characters above 255 would make
  // `Headers` throw.
  return Buffer.from(text).toString('latin1')
}

import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import { GATE_PROOF } from '../transport/pageReports'
import { RemotePictures } from './remotePictures'
import { ShownFiles } from './shownFiles'

/** The address of the application's own requests; no such host can exist. */
const OWN_HOST = 'https://shell.invalid/'
/** How long the first reply waits for the proof that the gate sees requests for files, in milliseconds. */
const PROOF_LIMIT = 200
/** How long a blocking request of a document that is being replaced waits for its message, in milliseconds. */
const MESSAGE_LIMIT = 500
/** As which a page may request files for its document. */
const SHOWN_TYPES = ['Image', 'Media', 'Font', 'Fetch', 'XHR', 'Other'] as const

/**
 * Intercepts a page's requests. It replies to the blocking ones, lets no other document into the page's frames, and
 * examines what a document shows, wherever it comes from.
 */
export class RequestGate {
  readonly #session: Session
  /** Replies, or the paused requests that wait for them, by request id. Null refuses the request. */
  readonly #replies = new Map<number, string | null>()
  readonly #paused = new Map<number, string>()
  readonly #reload: () => void
  /** The page's document is known to be one whose requests the gate sees. */
  #isProven: boolean
  #endWait = () => {}
  /** Another document was asked for and has not begun: this one's scripts go on, but not all of its messages arrive. */
  #isBeingReplaced = false

  /**
   * The folder of the application's pages, with all that is theirs, is the one of `address`. The browser begins to load a
   * new window's page at once: if it was faster than the gate, it shows this document files without asking. Then
   * `reload` has to get another one.
   */
  constructor(session: Session, topFrame: string, address: string, reload: () => void) {
    this.#session = session
    this.#reload = reload
    this.#isProven = !address.startsWith('file:')
    const shownFiles = new ShownFiles(session)
    const remotePictures = new RemotePictures(session)
    const ownFolder = new URL('.', address).href
    session.on('Fetch.requestPaused', (request) => {
      const { requestId, frameId, resourceType } = request
      const { url } = request.request
      if (request.responseStatusCode !== undefined || request.responseErrorReason) {
        void remotePictures.give(request)
        return
      }
      const isOwnHost = url.startsWith(OWN_HOST)
      const isShownFile = url.startsWith('file:') && resourceType !== 'Document' && !url.startsWith(ownFolder)
      // Only POST counts, so that an image with that address cannot take the reply to a blocking request.
      if (isOwnHost && request.request.method === 'POST') this.#pause(request)
      else if (url === ownFolder + GATE_PROOF) this.#prove(requestId)
      else if (isShownFile) void shownFiles.request(requestId, url)
      else if (!isOwnHost && frameId === topFrame) {
        this.#isBeingReplaced ||= resourceType === 'Document'
        session.post('Fetch.continueRequest', { requestId })
      } else session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    })
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.auxData?.frameId === topFrame && context.auxData.isDefault) this.#isBeingReplaced = false
    })
    session.post('Fetch.enable', {
      patterns: [
        { urlPattern: `${OWN_HOST}*` },
        { urlPattern: '*', resourceType: 'Document' },
        ...SHOWN_TYPES.map((resourceType) => ({ urlPattern: 'file:*', resourceType })),
        { urlPattern: 'http*', resourceType: 'Image', requestStage: 'Response' },
      ],
    })
  }

  /**
   * Sends the reply that the page is blocked on. A document that has to go gets none: it would go on starting, and show
   * its window.
   */
  async give(id: number, reply: string): Promise<void> {
    const isSeen = this.#isProven || (await this.#waitForProof())
    const requestId = this.#paused.get(id)
    this.#paused.delete(id)
    if (requestId) this.#answer(requestId, isSeen ? reply : null)
    else this.#replies.set(id, isSeen ? reply : null)
    if (!isSeen) this.#reload()
  }

  #prove(requestId: string): void {
    this.#session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    this.#isProven = true
    this.#endWait()
  }

  async #waitForProof(): Promise<boolean> {
    await new Promise<void>((resolve) => {
      this.#endWait = resolve
      setTimeout(resolve, PROOF_LIMIT)
    })
    const isSeen = this.#isProven
    // The gate sees the requests of the next document in any case.
    this.#isProven = true
    return isSeen
  }

  #pause({ requestId, request }: Protocol.Fetch.RequestPausedEvent): void {
    const id = Number(request.url.slice(OWN_HOST.length))
    const reply = this.#replies.get(id)
    this.#replies.delete(id)
    if (reply === undefined) this.#paused.set(id, requestId)
    else this.#answer(requestId, reply)
    if (this.#isBeingReplaced) setTimeout(() => this.#refuseIfLost(id), MESSAGE_LIMIT)
  }

  /** The next document cannot begin while this one is blocked. */
  #refuseIfLost(id: number): void {
    const requestId = this.#paused.get(id)
    if (!requestId || !this.#isBeingReplaced) return
    this.#paused.delete(id)
    this.#answer(requestId, null)
  }

  #answer(requestId: string, reply: string | null): void {
    if (reply === null) {
      this.#session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    this.#session.post('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: Buffer.from(reply).toString('base64'),
    })
  }
}

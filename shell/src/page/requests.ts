/*
 * Fetches an address without credentials and hands the response out chunk by chunk. The caller's
 * id ties the calls together: request stores a reader under it, readResponse takes one chunk from
 * that reader, and abortRequest cancels the fetch and forgets the id.
 */
import type { PageServices } from '../transport/pageServices'

const ANONYMOUS: RequestInit = { credentials: 'omit', cache: 'no-store', referrerPolicy: 'no-referrer' }

interface OpenRequest {
  readonly abort: AbortController
  readonly body: Promise<ReadableStreamDefaultReader<Uint8Array> | undefined>
}

export function requestServices(): Pick<PageServices, 'request' | 'readResponse' | 'abortRequest'> {
  const requests = new Map<string, OpenRequest>()
  return {
    async request(id, address) {
      const abort = new AbortController()
      const body = fetch(address, { ...ANONYMOUS, signal: abort.signal }).then(({ body }) =>
        body?.getReader(),
      )
      // Stored before the response arrives, so that abortRequest can also reach a request that is
      // still waiting for it.
      requests.set(id, { abort, body })
      await body.catch((error) => {
        requests.delete(id)
        throw error
      })
    },
    async readResponse(id) {
      const body = await requests.get(id)?.body
      if (!body) throw new Error('The request has ended')
      // A finished stream has no value, so null marks the end.
      return (await body.read()).value ?? null
    },
    abortRequest(id) {
      requests.get(id)?.abort.abort()
      requests.delete(id)
    },
  }
}

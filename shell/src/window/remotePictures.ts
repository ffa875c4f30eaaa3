import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import { LARGEST_DRAWING, onDisk } from '../diskTasks'

type Response = Protocol.Fetch.RequestPausedEvent

/** They tell about the body as it was sent. */
const ABOUT_TRANSFER = /^(?:content-(?:encoding|length)|transfer-encoding)$/i

/** Lets a page have what a server has sent as a picture, unless it is a drawing that would stop the window. */
export async function givePicture(session: Session, response: Response): Promise<void> {
  const { requestId, responseStatusCode = 0, responseHeaders = [] } = response
  if (!isDrawing(response)) {
    session.post('Fetch.continueRequest', { requestId })
    return
  }
  try {
    const drawing = await readBody(session, requestId)
    if (drawing && !(await onDisk().isEndless(drawing))) {
      session.post('Fetch.fulfillRequest', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders: responseHeaders.filter(({ name }) => !ABOUT_TRANSFER.test(name)),
        body: drawing.toString('base64'),
      })
      return
    }
  } catch {
    // The page has gone, or the server.
  }
  session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
}

function isDrawing({ responseStatusCode = 0, responseHeaders = [] }: Response): boolean {
  const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400
  return (
    !isRedirect &&
    responseHeaders.some(({ name, value }) => /^content-type$/i.test(name) && /svg/i.test(value))
  )
}

/** Null for one without an end. */
async function readBody(session: Session, requestId: string): Promise<Buffer | null> {
  const { stream } = await session.send('Fetch.takeResponseBodyAsStream', { requestId })
  const parts: Buffer[] = []
  try {
    for (let size = 0; size <= LARGEST_DRAWING; ) {
      const { data, base64Encoded, eof } = await session.send('IO.read', { handle: stream })
      const part = Buffer.from(data, base64Encoded ? 'base64' : 'utf8')
      parts.push(part)
      size += part.length
      if (eof) return Buffer.concat(parts)
    }
    return null
  } finally {
    session.post('IO.close', { handle: stream })
  }
}

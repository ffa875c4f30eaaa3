import type { Fetch } from 'shell'

/** How long the desktop may take to start its network, in milliseconds. */
const START_LIMIT = 5000

/**
 * Fetches with a time limit that covers the whole response: a server may also stop in the middle of it, or go on for
 * ever, one byte at a time. The limit counts from when the request leaves.
 */
export async function fetchWithin<Result>(
  milliseconds: number,
  fetch: Fetch,
  address: string,
  redirect: 'follow' | 'error',
  read: (response: Response) => Promise<Result>,
): Promise<Result> {
  const abort = new AbortController()
  const reason = new Error(`No answer within ${milliseconds / 1000} seconds`)
  const giveUp = () => abort.abort(reason)
  let timer = setTimeout(giveUp, Math.max(milliseconds, START_LIMIT))
  const onSent = () => {
    clearTimeout(timer)
    timer = setTimeout(giveUp, milliseconds)
  }
  try {
    return await read(await fetch(address, { redirect, signal: abort.signal, onSent }))
  } finally {
    clearTimeout(timer)
    // Whatever was not read is not wanted.
    abort.abort()
  }
}

/** The whole body, or null as soon as it is longer than `limit`. */
export async function readCapped(body: Response['body'], limit: number): Promise<Buffer | null> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of body ?? []) {
    length += chunk.length
    if (length > limit) return null
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

import type { Fetch } from 'shell'

/**
 * Fetches with a time limit that covers the whole response: a server may also stop in the middle of it, or go on for
 * ever, one byte at a time.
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
  const timer = setTimeout(() => abort.abort(reason), milliseconds)
  try {
    return await read(await fetch(address, { redirect, signal: abort.signal }))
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

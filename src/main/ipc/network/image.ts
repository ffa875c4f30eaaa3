/*
 * Fetches images within 15 seconds and 20 MiB and turns each outcome into a FetchResult.
 * `fetchImage` leaves the timing to `fetchWithin` and hands it `readImage`, which checks status,
 * type and size in that order.
 */
import { errorMessage } from '@quirelle/primitives'
import type { Fetch } from 'shell'
import type { FetchResult } from '#common/bridge/pageGlobals'
import { fetchWithin, readCapped } from './request'

const TIMEOUT_MS = 15_000
export const MAX_IMAGE_BYTES = 20 * 1024 * 1024
const GENERIC_TYPE = 'application/octet-stream'

interface ImageFetchOptions {
  readonly redirect: 'follow' | 'error'
  /** Also takes a response that does not say what it is, for the page to find out. */
  readonly allowGenericContentType?: boolean
}

/** Fetches an image. Never rejects: a failure is part of the result. */
export async function fetchImage(
  address: string,
  options: ImageFetchOptions,
  fetch: Fetch,
): Promise<FetchResult> {
  try {
    return await fetchWithin(TIMEOUT_MS, fetch, address, options.redirect, (response) =>
      readImage(response, options.allowGenericContentType ?? false),
    )
  } catch (error) {
    return failure(errorMessage(error))
  }
}

async function readImage(response: Response, allowGeneric: boolean): Promise<FetchResult> {
  if (!response.ok) return failure(`HTTP ${response.status}`)
  const header = response.headers.get('content-type') ?? ''
  const type = header.split(';')[0]?.trim().toLowerCase()
  // A missing type counts as generic: it passes only with `allowGeneric` and is then reported as
  // GENERIC_TYPE.
  const isGeneric = !type || type === GENERIC_TYPE
  if (!type?.startsWith('image/') && !(allowGeneric && isGeneric))
    return failure(`Unexpected content type ${header}`)
  // A missing length becomes 0 and an unreadable one NaN. Neither is above the limit, so
  // `readCapped` still has to count the bytes that arrive.
  const isTooLarge = Number(response.headers.get('content-length')) > MAX_IMAGE_BYTES
  const data = isTooLarge ? null : await readCapped(response.body, MAX_IMAGE_BYTES)
  return data ? { ok: true, mime: isGeneric ? GENERIC_TYPE : header, data } : failure('Response too large')
}

export function failure(error: string): FetchResult {
  return { ok: false, error }
}

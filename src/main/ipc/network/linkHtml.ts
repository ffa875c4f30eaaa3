import type { Fetch, Messages } from 'shell'
import { decodeHtml } from './decodeHtml'
import { fetchWithin, readCapped } from './request'
import { isWebAddress } from './webAddress'

const TIMEOUT_MS = 1500
const MAX_BYTES = 1024 * 1024

export function registerLinkHtmlHandler(messages: Messages, fetch: Fetch): void {
  messages.handle('lv::link::fetch-html', (_, address: string) => fetchLinkHtml(address, fetch))
}

/** The page behind a link, from which a pasted link gets its title; empty when it cannot be had quickly. */
export async function fetchLinkHtml(address: string, fetch: Fetch): Promise<string> {
  if (!isWebAddress(address)) return ''
  try {
    return await fetchWithin(TIMEOUT_MS, fetch, address, 'follow', async (response) => {
      const type = response.headers.get('content-type') ?? ''
      if (response.status !== 200 || !/^text\/html\b/i.test(type)) return ''
      const bytes = await readCapped(response.body, MAX_BYTES)
      return bytes ? decodeHtml(bytes, type) : ''
    })
  } catch {
    return ''
  }
}

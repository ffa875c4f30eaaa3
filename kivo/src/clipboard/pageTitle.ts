import { parseInline } from '../inline/parseInline'
import { encodeLinkDestination } from '../utils/markdownEscape'
import { parseHtml } from './markedHtml'

/** Milliseconds after which an address keeps its own text. A host that loads the page sets its own limit. */
const TIMEOUT = 1500

/** The address that a text is, and nothing else. */
export function singleHttpUrl(text: string): string | null {
  const address = text.trim()
  if (!/^https?:\/\/\S+$/i.test(address) || !URL.canParse(address)) return null
  return new URL(address).hostname ? address : null
}

/** The title of a web page; nothing when it does not come in time. */
export async function getPageTitle(
  address: string,
  fetchLinkHtml?: (address: string) => Promise<string>,
): Promise<string> {
  if (!fetchLinkHtml && !navigator.onLine) return ''
  const page = fetchLinkHtml ? fetchLinkHtml(address) : loadPage(address)
  return parseHtml(await page.catch(() => '')).title
}

async function loadPage(address: string): Promise<string> {
  const signal = AbortSignal.timeout(TIMEOUT)
  const response = await fetch(address, { mode: 'cors', credentials: 'omit', signal })
  const isHtml = /text\/html/i.test(response.headers.get('content-type') ?? '')
  return response.status === 200 && isHtml ? response.text() : ''
}

export const linkTo = (address: string, label: string): string =>
  `[${label}](${encodeLinkDestination(address)})`

/** A text from elsewhere as the label of a link. */
export function escapeLabel(text: string): string {
  const isPlain = parseInline(text).every(({ type }) => type === 'text') && !/[[\]\\|]/.test(text)
  // The text behind the link may hold the other mark of code or of a formula, which would take the link apart.
  return text.replace(isPlain ? /[`$*<]/g : /[\\`*_[\]<&~$^:=|]/g, '\\$&')
}

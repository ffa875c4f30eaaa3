import { encodeDirnameForUrl, localPathToFileUrl } from 'kivo'

const ABSOLUTE_PATH = /^(?:[a-z]:[\\/]|\/|\\\\)/i
const URL_SCHEME = /^[a-z][a-z\d+.-]*:/i

/** A link to a local file as an address that holds wherever the export is put. `folder` is the document's. */
export function resolveLocalLinkHref(href: string, folder: string): string {
  if (!href || href.startsWith('#')) return href
  if (ABSOLUTE_PATH.test(href)) return `file://${href}`
  if (URL_SCHEME.test(href) || !folder) return href
  return localPathToFileUrl(path.join(encodeDirnameForUrl(folder), href))
}

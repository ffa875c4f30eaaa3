import DOMPurify, { type Config } from 'dompurify'

/** For what an export writes beside the document itself. */
export const EXPORT_SANITIZE_CONFIG: Readonly<Config> = Object.freeze({
  FORBID_ATTR: ['contenteditable'],
  ALLOW_DATA_ATTR: false,
  ADD_ATTR: ['data-align'],
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: false },
  RETURN_TRUSTED_TYPE: false,
  // Addresses without a scheme, and these schemes.
  ALLOWED_URI_REGEXP:
    /^(?:(?:(?:f|ht)tps?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
})

/** For headings as entries of a table of contents. */
export const TOC_SANITIZE_CONFIG: Readonly<Config> = Object.freeze({
  ALLOWED_TAGS: ['strong', 'em', 'code', 'del', 's', 'mark', 'sup', 'sub', 'span', 'br'],
  ALLOWED_ATTR: [],
  RETURN_TRUSTED_TYPE: false,
})

/** The HTML without what the configuration does not allow. */
export function sanitize(html: string, config: Readonly<Config>): string {
  return String(DOMPurify.sanitize(html, config))
}

import DOMPurify, { type Config } from 'dompurify'
import { FORMAT_ELEMENTS } from 'kivo'

/** For what an export writes beside the document itself. */
export const EXPORT_SANITIZE_CONFIG: Readonly<Config> = {
  FORBID_ATTR: ['contenteditable'],
  ALLOW_DATA_ATTR: false,
  ADD_ATTR: ['data-align'],
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: false },
  // Addresses without a scheme, and these schemes.
  ALLOWED_URI_REGEXP:
    /^(?:(?:(?:f|ht)tps?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

/** For headings as entries of a table of contents. */
export const TOC_SANITIZE_CONFIG = {
  ALLOWED_TAGS: [...FORMAT_ELEMENTS, 'code', 'sup', 'sub', 'span', 'br'],
  ALLOWED_ATTR: [],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
} satisfies Config

/** An instance of its own: other libraries of the page add hooks to the common one. */
const sanitizer = DOMPurify()

/** The HTML without what the configuration does not allow. */
export function sanitize(html: string, config: Readonly<Config>): DocumentFragment {
  return sanitizer.sanitize(html, { ...config, RETURN_DOM_FRAGMENT: true }) ?? new DocumentFragment()
}

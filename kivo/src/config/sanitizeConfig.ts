import type { Config } from 'dompurify'

const SHARED = {
  FORBID_ATTR: ['contenteditable'],
  ALLOW_DATA_ATTR: false,
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: false },
  RETURN_TRUSTED_TYPE: false,
} satisfies Config

/** For whatever a document shows inside the application: its style sheets would restyle the application too. */
export const PREVIEW_SANITIZE_CONFIG = { ...SHARED, FORBID_TAGS: ['style'] } satisfies Config

/** For HTML that leaves the application. Files next to the document stay reachable there. */
export const EXPORT_SANITIZE_CONFIG = {
  ...SHARED,
  ADD_ATTR: ['data-align'],
  ALLOWED_URI_REGEXP:
    /^(?:(?:ftps?|https?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
} satisfies Config

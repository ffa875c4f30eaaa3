import type { Config } from 'dompurify'

/** What submits, takes the focus, rises above the page, plays by itself, or works an element that it names by its id. */
const ACTING_ATTRIBUTES = (
  'action autofocus autoplay command commandfor contenteditable download for form formaction interestfor list popover ' +
  'popovertarget popovertargetaction usemap'
).split(' ')

/** For whatever a document shows. Its style sheets would restyle the application too. */
export const PREVIEW_SANITIZE_CONFIG = {
  FORBID_TAGS: ['style', 'form', 'map', 'area'],
  FORBID_ATTR: ACTING_ATTRIBUTES,
  ALLOW_DATA_ATTR: false,
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: false },
  RETURN_TRUSTED_TYPE: false,
} satisfies Config

/** For HTML that leaves the application. Files next to the document stay reachable there. */
export const EXPORT_SANITIZE_CONFIG = {
  ...PREVIEW_SANITIZE_CONFIG,
  ADD_ATTR: ['data-align'],
  ALLOWED_URI_REGEXP:
    /^(?:(?:ftps?|https?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
} satisfies Config

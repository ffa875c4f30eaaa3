/** The pages of the documentation: Markdown files in `docs/guide`, which Quirelle shows itself. */
export const GUIDE_PAGES = [
  'user-guide',
  'markdown-syntax',
  'key-bindings',
  'images',
  'export-themes',
] as const

export type GuidePage = (typeof GUIDE_PAGES)[number]

export type ProductPage =
  'changelog' | 'followUs' | 'support' | 'askQuestion' | 'reportBug' | 'viewSource' | 'license'

/**
 * Quirelle's own pages on the web. It has none yet, and the items that would open one are disabled until its address is
 * set here.
 */
export const PRODUCT_ADDRESSES: Readonly<Record<ProductPage, string | null>> = {
  changelog: null,
  followUs: null,
  support: null,
  askQuestion: null,
  reportBug: null,
  viewSource: null,
  license: null,
}

export const PANDOC_ADDRESS = 'https://pandoc.org'

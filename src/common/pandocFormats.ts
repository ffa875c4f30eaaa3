/** What pandoc can export to, in the order of the menu. */
export const PANDOC_EXPORT_FORMATS = [
  { id: 'docx', label: 'Word (.docx)', target: 'docx', extension: '.docx' },
  { id: 'odt', label: 'OpenDocument (.odt)', target: 'odt', extension: '.odt' },
  { id: 'rtf', label: 'RTF (.rtf)', target: 'rtf', extension: '.rtf' },
  { id: 'epub', label: 'EPUB (.epub)', target: 'epub3', extension: '.epub' },
  { id: 'latex', label: 'LaTeX (.tex)', target: 'latex', extension: '.tex' },
  { id: 'rst', label: 'reStructuredText (.rst)', target: 'rst', extension: '.rst' },
  { id: 'org', label: 'Org mode (.org)', target: 'org', extension: '.org' },
  { id: 'mediawiki', label: 'MediaWiki (.wiki)', target: 'mediawiki', extension: '.wiki' },
  { id: 'textile', label: 'Textile (.textile)', target: 'textile', extension: '.textile' },
] as const

export type PandocExportFormat = (typeof PANDOC_EXPORT_FORMATS)[number]

/** These refer to image files, which the others contain. */
const LINKING_TARGETS: readonly string[] = ['latex', 'rst', 'org', 'mediawiki', 'textile']

export function formatLinksMedia({ target }: Pick<PandocExportFormat, 'target'>): boolean {
  return LINKING_TARGETS.includes(target)
}

/** Files that can be imported. */
export const PANDOC_EXTENSIONS: readonly string[] = [
  'html',
  'docx',
  'odt',
  'latex',
  'tex',
  'ltx',
  'rst',
  'rest',
  'org',
  'wiki',
  'dokuwiki',
  'textile',
  'opml',
  'epub',
]

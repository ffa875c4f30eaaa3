interface PandocFormat {
  readonly id: string
  /** Its name in the menu and in dialogs. */
  readonly label: string
  /** Its name for pandoc. */
  readonly target: string
  readonly extension: string
  /** Whether its files refer to image files. Those of the other formats contain their images. */
  readonly linksMedia: boolean
}

/** What pandoc can export to, in the order of the menu. */
export const PANDOC_EXPORT_FORMATS = [
  { id: 'docx', label: 'Word (.docx)', target: 'docx', extension: '.docx', linksMedia: false },
  { id: 'odt', label: 'OpenDocument (.odt)', target: 'odt', extension: '.odt', linksMedia: false },
  { id: 'rtf', label: 'RTF (.rtf)', target: 'rtf', extension: '.rtf', linksMedia: false },
  { id: 'epub', label: 'EPUB (.epub)', target: 'epub3', extension: '.epub', linksMedia: false },
  { id: 'latex', label: 'LaTeX (.tex)', target: 'latex', extension: '.tex', linksMedia: true },
  { id: 'rst', label: 'reStructuredText (.rst)', target: 'rst', extension: '.rst', linksMedia: true },
  { id: 'org', label: 'Org mode (.org)', target: 'org', extension: '.org', linksMedia: true },
  { id: 'mediawiki', label: 'MediaWiki (.wiki)', target: 'mediawiki', extension: '.wiki', linksMedia: true },
  { id: 'textile', label: 'Textile (.textile)', target: 'textile', extension: '.textile', linksMedia: true },
] as const satisfies readonly PandocFormat[]

export type PandocExportFormat = (typeof PANDOC_EXPORT_FORMATS)[number]
export type PandocTarget = PandocExportFormat['target']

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

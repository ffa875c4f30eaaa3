/** The engine's interface texts in one language, by their English wording. */
export interface LocaleDictionary {
  /** Language tag, such as "en" or "zh-CN". */
  readonly name: string
  readonly resource: Readonly<Record<string, string>>
}

const ENGLISH_TEXTS = [
  'Document',
  'Read-only document',
  'Click to add an image',
  'Load image failed',
  'Loading...',
  'Diagram',
  'Invalid Diagram Code',
  'Empty Diagram',
  'Invalid Mathematical Formula',
  'Empty Mathematical Formula',
  'Type / to insert...',
  'Fold this section',
  'Unfold this section',
  'Copy anchor link to this heading',
  'Copied',
  'Copy content',
  'Input Language Identifier...',
  'Input Front Matter...',
  'Input Mathematical Formula...',
]

export const ENGLISH: LocaleDictionary = {
  name: 'en',
  resource: {
    ...Object.fromEntries(ENGLISH_TEXTS.map((text) => [text, text])),
    'Copy failed': 'Copy failed. Please try again.',
  },
}

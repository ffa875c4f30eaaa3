/** What a copy writes: the Markdown that is selected, HTML as a text, both side by side, or a given text. */
export const CopyType = {
  NORMAL: 'normal',
  COPY_AS_MARKDOWN: 'copyAsMarkdown',
  COPY_AS_HTML: 'copyAsHtml',
  COPY_AS_RICH: 'copyAsRich',
  COPY_CODE_CONTENT: 'copyCodeContent',
} as const
export type CopyType = (typeof CopyType)[keyof typeof CopyType]

export const PasteType = { NORMAL: 'normal', PASTE_AS_PLAIN_TEXT: 'pasteAsPlainText' } as const
export type PasteType = (typeof PasteType)[keyof typeof PasteType]

/** A copy as it goes to the clipboard; without HTML, other programs take the text. */
export interface ClipboardData {
  readonly html: string
  readonly text: string
  /** Whether the text comes out of a text, in which nothing is the mark of a block. */
  readonly isWords?: boolean
  /** The Markdown of the document, of which a message needs less. */
  readonly source?: string
}

/** The format in which this editor says on the clipboard whether it has copied "words" or "blocks", and below that their source. */
export const OWN_FORMAT = 'text/x-quirelle'

/** The Markdown that this editor has copied, where the text beside it is another one. */
export function copiedSource(data: DataTransfer): string | null {
  const [, ...lines] = data.getData(OWN_FORMAT).split('\n')
  return lines.length > 0 ? lines.join('\n') : null
}

interface FenceLine {
  readonly fenceChar: '`' | '~'
  readonly fenceLength: number
  /** Whatever follows the fence on its line, blanks included. */
  readonly info: string
}

/** The language that a fence names. */
export const firstWordOfInfo = (info: string): string => info.match(/\S+/)?.[0] ?? ''

/** Reads a line that opens a code block; null for any other line. */
export function parseFenceLine(text: string): FenceLine | null {
  const match = text.match(/^ {0,3}(`{3,}|~{3,})([^\n]*)$/)
  const [, fence = '', info = ''] = match ?? []
  const fenceChar = fence.startsWith('`') ? '`' : '~'
  if (!match || (fenceChar === '`' && info.includes('`'))) return null
  return { fenceChar, fenceLength: fence.length, info }
}

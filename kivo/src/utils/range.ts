interface Range {
  readonly start: number
  readonly end: number
}

/** The part of a token that a search highlight covers; null when they share no character. */
export function union<Highlight extends Range & { readonly active: boolean }>(
  { start, end }: Range,
  highlight: Highlight,
): { start: number; end: number; active: boolean } | null {
  const from = Math.max(start, highlight.start)
  const to = Math.min(end, highlight.end)
  return from < to ? { start: from, end: to, active: highlight.active } : null
}

/** A text with line feeds at the ends of its lines, as the engine keeps it. */
export const toLines = (text: string): string => text.replace(/\r\n?/g, '\n')

/** Start and end of the line that holds `offset`. */
export function lineBounds(text: string, offset: number): [start: number, end: number] {
  const start = offset === 0 ? 0 : text.lastIndexOf('\n', offset - 1) + 1
  const end = text.indexOf('\n', start)
  return [start, end < 0 ? text.length : end]
}

/** Finds the backticks that close a code span. Searches go from left to right through the text. */
export class BacktickRuns {
  /** By length, the starts of the runs that lie ahead, the nearest last. */
  private starts: Map<number, number[]> | null = null

  constructor(private readonly text: string) {}

  /** Start of the next run of exactly `length` backticks at or after `from`; -1 without one. */
  next(length: number, from: number): number {
    this.starts ??= this.collect()
    const ahead = this.starts.get(length) ?? []
    while ((ahead.at(-1) ?? from) < from) ahead.pop()
    return ahead.at(-1) ?? -1
  }

  private collect(): Map<number, number[]> {
    const starts = new Map<number, number[]>()
    for (const { 0: run, index } of this.text.matchAll(/`+/g)) {
      const known = starts.get(run.length)
      if (known) known.push(index)
      else starts.set(run.length, [index])
    }
    for (const known of starts.values()) known.reverse()
    return starts
  }
}

interface CodeSpanContent {
  readonly content: string
  /** Lengths of the blank or line ending that is stripped at each side. */
  readonly leading: number
  readonly trailing: number
}

/** The code of a span: line endings are spaces, and one space at each side makes room for backticks. */
export function codeSpanContent(inner: string): CodeSpanContent {
  const content = inner.replace(/\r\n?|\n/g, ' ')
  const isPadded = content.startsWith(' ') && content.endsWith(' ') && /[^ ]/.test(content)
  if (!isPadded) return { content, leading: 0, trailing: 0 }
  return {
    content: content.slice(1, -1),
    leading: inner.startsWith('\r\n') ? 2 : 1,
    trailing: inner.endsWith('\r\n') ? 2 : 1,
  }
}

/** A stretch of code in one colour. */
export interface CodeRun {
  readonly length: number
  /** The classes of the elements around it, one element a line, from the outside in. */
  readonly classes: string
}

/** A line of code with the line feed that ends it. It knows lengths only: the text is the document's. */
export interface CodeLine {
  readonly length: number
  readonly runs: readonly CodeRun[]
}

/** A line as the grammar of its language reads it. */
export interface ReadLine extends CodeLine {
  /** Whether something that began before, such as a comment, goes on behind the line. */
  readonly isOpen: boolean
}

/** The lines of a text in no colour. */
export const plainLines = (code: string): CodeLine[] =>
  splitLines(code, [{ length: code.length, classes: '' }])

/** Cuts the runs of a text at its line feeds. */
export function splitLines(code: string, runs: readonly CodeRun[]): CodeLine[] {
  const lines = new LineWriter()
  let start = 0
  for (const { length, classes } of runs) {
    lines.add(code.slice(start, start + length), classes)
    start += length
  }
  return lines.end()
}

export const isSameLine = (a: CodeLine, b: CodeLine): boolean =>
  a.length === b.length &&
  a.runs.length === b.runs.length &&
  a.runs.every(({ length, classes }, index) => {
    const other = b.runs[index]
    return other?.length === length && other.classes === classes
  })

/** Puts lines together from stretches of text that know nothing of them. */
export class LineWriter {
  private readonly lines: ReadLine[] = []
  private runs: { length: number; classes: string }[] = []
  private lineLength = 0
  private position = 0
  private openUntil = 0

  /** What is written next belongs together for this many characters. */
  holdOpen(length: number): void {
    this.openUntil = this.position + length
  }

  add(text: string, classes: string): void {
    for (let start = 0; start < text.length; ) {
      const end = text.indexOf('\n', start) + 1 || text.length
      const length = end - start
      const last = this.runs.at(-1)
      if (last?.classes === classes) last.length += length
      else if (last) this.runs.push({ length, classes })
      // An array that grows takes room for many more runs than one, and long code is mostly lines of one run.
      else this.runs = [{ length, classes }]
      this.lineLength += length
      this.position += length
      if (text[end - 1] === '\n') this.endLine()
      start = end
    }
  }

  end(): ReadLine[] {
    if (this.runs.length > 0) this.endLine()
    return this.lines
  }

  private endLine(): void {
    this.lines.push({ length: this.lineLength, runs: this.runs, isOpen: this.position < this.openUntil })
    this.runs = []
    this.lineLength = 0
  }
}

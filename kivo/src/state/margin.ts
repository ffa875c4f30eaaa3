import { indentationWidth, indentWithTabs } from '../utils/indentation'

/**
 * What the lines of a block begin with: the markers of the quotes around it, and the indentation of the lists inside the
 * innermost quote.
 */
export class Margin {
  /** The margin as written. */
  readonly text: string
  /** The same for a line that is otherwise empty. */
  readonly blankLine: string
  /** The last one that was made further to the right: the items of a list share it. */
  private inner: Margin | null = null

  constructor(
    private readonly hasTabs: boolean,
    private readonly quote = '',
    /** The column at which the indentation begins. */
    readonly quoteColumn = 0,
    /** The columns that the indentation takes. */
    readonly indent = 0,
  ) {
    this.text = quote + (hasTabs ? indentWithTabs(indent, quoteColumn) : ' '.repeat(indent))
    this.blankLine = this.text.trimEnd()
  }

  /** The margin of what stands `columns` further to the right. */
  indented(columns: number): Margin {
    if (columns <= 0) return this
    const indent = this.indent + columns
    if (this.inner?.indent !== indent)
      this.inner = new Margin(this.hasTabs, this.quote, this.quoteColumn, indent)
    return this.inner
  }

  /** The margin of what stands behind `marker` on each of its lines. */
  marked(marker: string): Margin {
    const column = this.quoteColumn + this.indent
    return new Margin(this.hasTabs, this.text + marker, column + indentationWidth(marker, column))
  }

  /** The lines of a text, behind the margin without tabs: how far these indent depends on where they stand. */
  textLines(text: string): string {
    if (!this.text) return `${text}\n`
    if (!text.includes('\n')) return this.line(text)
    return text
      .replace(/(?<=\n)[ \t]*\t/g, (tabs) => ' '.repeat(indentationWidth(tabs)))
      .split('\n')
      .map((line) => this.line(line))
      .join('')
  }

  /** A text that may hold several lines, each behind the margin and ended. */
  lines(text: string): string {
    if (!this.text) return `${text}\n`
    return text
      .split('\n')
      .map((line) => this.line(line))
      .join('')
  }

  private line(text: string): string {
    return `${text ? this.text + text : this.blankLine}\n`
  }
}

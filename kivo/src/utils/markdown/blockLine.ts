import { TAB_STOP } from '../indentation'

const SPACE = 32
const TAB = 9

/** A line of a document that is read from left to right: what is read are the marks of the blocks around its text. */
export class BlockLine {
  /** Where the next character that is no blank stands, and the columns before it. */
  content = 0
  indent = 0
  private index = 0
  private column = 0
  /** Whether a mark has taken a part of the tab at `index`. */
  private isInTab = false

  constructor(
    readonly source: string,
    readonly row: number,
  ) {
    this.findContent()
  }

  get isBlank(): boolean {
    return this.content === this.source.length
  }

  /** The text without the blanks before it. */
  get text(): string {
    return this.source.slice(this.content)
  }

  /** The text with the blanks before it, as written but for a tab of which a part is read. */
  get rest(): string {
    if (!this.isInTab) return this.source.slice(this.index)
    return ' '.repeat(TAB_STOP - (this.column % TAB_STOP)) + this.source.slice(this.index + 1)
  }

  /** The text with as many spaces before it as it is indented by. */
  get indentedText(): string {
    return ' '.repeat(this.indent) + this.text
  }

  /** Reads the blanks before the text, but no more than `columns` of them. */
  skipBlanks(columns = this.indent): void {
    const end = this.column + Math.min(columns, this.indent)
    while (this.column < end) {
      const width = this.source.charCodeAt(this.index) === TAB ? TAB_STOP - (this.column % TAB_STOP) : 1
      this.isInTab = this.column + width > end
      if (!this.isInTab) this.index++
      this.column = Math.min(this.column + width, end)
    }
    this.indent = 0
    this.findContent()
  }

  /** Reads a mark of `length` characters and the blanks before it. */
  skipMark(length: number): void {
    this.column += this.indent + length
    this.index = this.content + length
    this.isInTab = false
    this.findContent()
  }

  private findContent(): void {
    let index = this.index
    let column = this.column
    for (let code = this.source.charCodeAt(index); code === SPACE || code === TAB; ) {
      column += code === TAB ? TAB_STOP - (column % TAB_STOP) : 1
      code = this.source.charCodeAt(++index)
    }
    this.content = index
    this.indent = column - this.column
  }
}

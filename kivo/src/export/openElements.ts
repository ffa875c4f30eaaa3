import { pairedTags } from '../utils/markdown/htmlTags'

/** These end by themselves where another block begins. */
const ENDING_BY_THEMSELVES: ReadonlySet<string> = new Set(
  'html head body p li dt dd option optgroup thead tbody tfoot tr th td colgroup'.split(' '),
)

interface OpenElement {
  readonly name: string
  /** The position of the block that begins it. */
  readonly block: number
}

/**
 * The elements that some blocks of a list begin and others end, as around Markdown in a `<details>`. One that nobody ends
 * holds its own block only, which is what the window shows.
 */
export class OpenElements {
  private open: readonly OpenElement[] = []
  private unended: readonly OpenElement[] = []
  private block = 0

  /** Goes on to the block at a position. */
  enter(block: number): void {
    this.block = block
  }

  follow(html: string): void {
    for (const { name, isEnd } of pairedTags(html)) {
      if (isEnd) this.end(name)
      else if (!ENDING_BY_THEMSELVES.has(name)) this.open = [...this.open, { name, block: this.block }]
    }
  }

  /** Ends an element with all that is in it; false when there is none of this name. */
  end(name: string): boolean {
    const position = this.open.findLastIndex((element) => element.name === name)
    if (position < 0) return false
    const inside = this.open.slice(position + 1).filter(({ block }) => block < this.block)
    this.unended = [...this.unended, ...inside]
    this.open = this.open.slice(0, position)
    return true
  }

  /** The end tags that a block still needs, when all others have been read. */
  missingEnds(block: number): string {
    return [...this.unended, ...this.open]
      .filter((element) => element.block === block)
      .map(({ name }) => `</${name}>`)
      .reverse()
      .join('')
  }
}

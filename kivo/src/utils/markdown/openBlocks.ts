import { blankEnd } from './blanks'
import type { BlockLine } from './blockLine'
import type { ItemMarker } from './itemMarkers'
import type { BlockToken, FootnoteToken, ListItemToken, ListToken, QuoteToken } from './tokens'

/** Blocks nested deeper than anybody writes stay text: the browser could not show them. */
const DEEPEST_NESTING = 100

interface OpenList {
  readonly token: ListToken
  readonly start: number
  readonly marker: ItemMarker
}

/** A block that holds others. */
type Holder = {
  /** Reads the marks of the block on a line; false when the line is no part of it. */
  readonly continues: (line: BlockLine) => boolean
} & (
  | { readonly kind: 'quote' | 'footnote'; readonly token: QuoteToken | FootnoteToken }
  | { readonly kind: 'item'; readonly token: ListItemToken; readonly list: OpenList }
)

/** A text that can get more lines. */
export interface OpenText {
  readonly kind: 'text'
  readonly token: BlockToken
  readonly lines: string[]
  /** The mark of a code or a formula that the first `marksRead` lines leave open. */
  openMark: string
  marksRead: number
}

export const newText = (): OpenText => ({
  kind: 'text',
  token: { type: 'paragraph', raw: '', text: '' },
  lines: [],
  openMark: '',
  marksRead: 0,
})

/** A block of lines: a table takes those that begin no other block, any other kind takes them as they are. */
export interface BlockOfLines {
  readonly kind: 'table' | 'verbatim'
  readonly token: BlockToken
  /** Adds a line to the block; false when the block has ended above it. */
  readonly takes: (line: BlockLine) => boolean
}

/** A block as it begins, perhaps with the last lines of the text above it. */
export type NewBlock = (
  | Holder
  | OpenText
  | BlockOfLines
  | { readonly kind: 'line'; readonly token: BlockToken }
) & {
  readonly linesAbove?: number
  /** The row that closes it, if it needs one. */
  readonly lastRow?: number
}

interface Container {
  readonly kind: 'document' | Holder['kind']
  readonly token: { raw: string; readonly tokens: BlockToken[] }
  /** Where it begins in the source. */
  readonly start: number
  readonly continues: Holder['continues']
  readonly lastRow?: number
  /** The list of an item. */
  readonly list?: OpenList
  /** The last block inside, while it is a list that can get more items. */
  openList?: OpenList
  /** Marks of fences that no further line of the block closes. */
  unclosed?: Set<string>
}

/** The blocks of a text that has been read down to some line, and those among them to which the next line can add. */
export class OpenBlocks {
  /** Each inside the one before it; the leaf is in the last one. */
  readonly containers: [Container, ...Container[]]
  leaf: OpenText | BlockOfLines | null = null
  /** Where the current line begins in the source. */
  lineStart = 0
  /** With how many of the containers the current line goes on, and those that it has begun. */
  depth = 1
  private leafStart = 0
  /** Below a blank line, how deep the innermost quote around that line is. */
  private blankDepth = Number.POSITIVE_INFINITY
  private isTooDeep = false

  constructor(
    private readonly source: string,
    private readonly readParagraph: (lines: readonly string[]) => BlockToken[],
  ) {
    const token = { raw: source, tokens: [] }
    this.containers = [{ kind: 'document', token, start: 0, continues: () => true }]
  }

  get tokens(): BlockToken[] {
    return this.containers[0].token.tokens
  }

  /** The innermost container of the current line. */
  get around(): Container {
    return this.containers[this.depth - 1] ?? this.containers[0]
  }

  /** Whether the current line stands in all containers that are open. */
  get isInside(): boolean {
    return this.depth === this.containers.length
  }

  /** The text that stands right above the current line in the same containers. */
  get textAbove(): OpenText | null {
    return this.leaf?.kind === 'text' && this.isInside ? this.leaf : null
  }

  /** Where the text of the current line stands in the source. */
  placeOf(line: BlockLine): number {
    return this.lineStart + line.content
  }

  /** With how many of the containers a line goes on. Their marks are read. */
  depthOf(line: BlockLine): number {
    let depth = 1
    while (this.containers[depth]?.continues(line)) depth++
    return depth
  }

  endLine(isBlank: boolean): void {
    this.blankDepth = isBlank
      ? 1 + this.containers.findLastIndex(({ kind }) => kind === 'quote')
      : Number.POSITIVE_INFINITY
  }

  /** Whether one more container can open on the current line. */
  canNest(): boolean {
    this.isTooDeep ||= this.depth > DEEPEST_NESTING
    return this.depth <= DEEPEST_NESTING
  }

  /** Opens a block that begins on the current line, at `place` in the source. Whatever is open beside it ends. */
  open(block: NewBlock, place: number): void {
    const linesAbove = block.linesAbove ? this.textAbove?.lines.splice(-block.linesAbove) : undefined
    const start = linesAbove ? this.lineStart - linesAbove.join('\n').length - 1 : place
    const list = block.kind === 'item' ? block.list : undefined
    if (block.kind === 'item') this.addItem(block.token, block.list)
    else this.add(block.token)
    if ('continues' in block) {
      const { kind, token, continues, lastRow } = block
      // With all fields from the start, of which there are as many as items in the document.
      const own = { openList: undefined, unclosed: undefined }
      this.containers.push({ kind, token, start, continues, lastRow, list, ...own })
      this.depth++
    } else if (block.kind !== 'line') {
      this.leaf = block
      this.leafStart = start
    }
  }

  private add(token: BlockToken): void {
    this.close()
    const { around } = this
    if (around.list && around.token.tokens.length > 0) this.loosen(around.list)
    around.token.tokens.push(token)
    around.openList = undefined
  }

  private addItem(token: ListItemToken, list: OpenList): void {
    if (this.around.openList !== list) {
      this.add(list.token)
      this.around.openList = list
    }
    this.close()
    if (list.token.items.length > 0) this.loosen(list)
    list.token.items.push(token)
  }

  /** A blank line between the items of a list, or between the blocks of one, makes the list loose. */
  private loosen(list: OpenList): void {
    if (this.blankDepth <= this.depth) list.token.loose = true
  }

  /** Ends all that is open beside the current line. */
  close(): void {
    if (this.leaf) this.closeLeaf(this.leaf)
    const ended = this.isInside ? [] : this.containers.splice(this.depth)
    for (const { token, start, list } of ended) {
      token.raw = this.sourceFrom(start)
      if (list) list.token.raw = this.sourceFrom(list.start)
    }
    if (this.isTooDeep && this.depth === 1) this.flatten()
  }

  private closeLeaf(leaf: OpenText | BlockOfLines): void {
    this.leaf = null
    leaf.token.raw = this.sourceFrom(this.leafStart)
    if (leaf.kind !== 'text') return
    const tokens = this.containers.at(-1)?.token.tokens
    tokens?.pop()
    tokens?.push(...this.readParagraph(leaf.lines))
  }

  /** The source from `start` to the line above. */
  private sourceFrom(start: number): string {
    return this.source.slice(start, blankEnd(this.source, Math.min(this.lineStart, this.source.length)))
  }

  /** Keeps the last block of the document as text. */
  private flatten(): void {
    const text = this.tokens.pop()?.raw ?? ''
    this.tokens.push({ type: 'paragraph', raw: text, text })
    this.containers[0].openList = undefined
    this.isTooDeep = false
  }
}

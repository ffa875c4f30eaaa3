import { blankEnd } from './blanks'
import type { BlockLine } from './blockLine'
import type { ItemMarker } from './itemMarkers'
import type { BlockToken, ListItemToken, ListToken, TableToken } from './tokens'
import type { VerbatimBlock } from './verbatimBlocks'

/** Blocks nested deeper than anybody writes stay text: the browser could not show them. */
const DEEPEST_NESTING = 100

/** A block that holds others. */
interface Container {
  readonly kind: 'document' | 'quote' | 'item' | 'footnote'
  readonly token: { raw: string; readonly tokens: BlockToken[] }
  /** Where it begins in the source. */
  readonly start: number
  /** Reads the marks of the block on a line; false when the line is no part of it. */
  readonly continues: (line: BlockLine) => boolean
  /** The row that closes a quote between fences. */
  readonly lastRow?: number
  /** The list of an item. */
  readonly list?: OpenList
  /** The last block inside, while it is a list that can get more items. */
  openList?: OpenList
  /** Marks of fences that no further line of the block closes. */
  unclosed?: Set<string>
}

interface OpenList {
  readonly token: ListToken
  readonly start: number
  readonly marker: ItemMarker
}

/** A block of text that can get more lines. */
export type Leaf = { readonly start: number } & (
  | {
      readonly kind: 'paragraph'
      readonly token: BlockToken
      readonly lines: string[]
      /** The mark of a code or a formula that the first `marksRead` lines leave open. */
      openMark: string
      marksRead: number
    }
  | { readonly kind: 'table'; readonly token: TableToken; filledCells: number }
  | ({ readonly kind: 'verbatim' } & VerbatimBlock)
)

/** The blocks of a text that has been read down to some line, and those among them to which the next line can add. */
export class OpenBlocks {
  /** Each inside the one before it; the leaf is in the last one. */
  readonly containers: [Container, ...Container[]]
  leaf: Leaf | null = null
  /** Where the current line begins in the source. */
  lineStart = 0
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

  /** The innermost of the first `depth` containers. */
  at(depth: number): Container {
    return this.containers[depth - 1] ?? this.containers[0]
  }

  /** With how many of the containers a line goes on. Their marks are read. */
  depthOf(line: BlockLine): number {
    let depth = 1
    while (this.containers[depth]?.continues(line)) depth++
    return depth
  }

  /** Whether a line that goes on with `depth` containers does so with all that are open. */
  isInside(depth: number): boolean {
    return depth === this.containers.length
  }

  isInParagraph(depth: number): boolean {
    return this.leaf?.kind === 'paragraph' && this.isInside(depth)
  }

  endLine(isBlank: boolean): void {
    this.blankDepth = isBlank
      ? 1 + this.containers.findLastIndex(({ kind }) => kind === 'quote')
      : Number.POSITIVE_INFINITY
  }

  /** Whether one more container can open inside of `depth` others. */
  canNest(depth: number): boolean {
    this.isTooDeep ||= depth > DEEPEST_NESTING
    return depth <= DEEPEST_NESTING
  }

  /** Adds a block to the innermost of `depth` containers. Whatever is open in there ends. */
  add(token: BlockToken, depth: number): void {
    this.close(depth)
    const parent = this.at(depth)
    if (parent.list && parent.token.tokens.length > 0) this.loosen(parent.list, depth)
    parent.token.tokens.push(token)
    parent.openList = undefined
  }

  addItem(token: ListItemToken, list: OpenList, depth: number): void {
    if (this.at(depth).openList !== list) {
      this.add(list.token, depth)
      this.at(depth).openList = list
    }
    this.close(depth)
    if (list.token.items.length > 0) this.loosen(list, depth)
    list.token.items.push(token)
  }

  /** Opens a container that has just been added, and begins on `line`. */
  open({ kind, token, continues, lastRow, list }: Omit<Container, 'start'>, line: BlockLine): void {
    // With all fields from the start, of which there are as many as items in the document.
    const own = { start: this.placeOf(line), openList: undefined, unclosed: undefined }
    this.containers.push({ kind, token, continues, lastRow, list, ...own })
  }

  /** Where the text of a line stands in the source. */
  placeOf(line: BlockLine): number {
    return this.lineStart + line.content
  }

  /** A blank line between the items of a list, or between the blocks of one, makes the list loose. */
  private loosen(list: OpenList, depth: number): void {
    if (this.blankDepth <= depth) list.token.loose = true
  }

  /** Ends all that is open inside the innermost of `depth` containers. */
  close(depth: number): void {
    if (this.leaf) this.closeLeaf(this.leaf)
    const ended = depth < this.containers.length ? this.containers.splice(depth) : []
    for (const { token, start, list } of ended) {
      token.raw = this.sourceFrom(start)
      if (list) list.token.raw = this.sourceFrom(list.start)
    }
    if (this.isTooDeep && depth === 1) this.flatten()
  }

  private closeLeaf(leaf: Leaf): void {
    this.leaf = null
    leaf.token.raw = this.sourceFrom(leaf.start)
    if (leaf.kind !== 'paragraph') return
    const { tokens } = this.at(this.containers.length).token
    tokens.pop()
    tokens.push(...this.readParagraph(leaf.lines))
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

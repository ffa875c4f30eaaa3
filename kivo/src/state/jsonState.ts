import { type JSONOp, type } from 'ot-json1'
import type { DocumentState, Engine } from '../engine'
import { deepClone } from '../utils/clone'
import { isEqualJson } from '../utils/equalJson'
import { applyOperation } from './applyOperation'
import { AuthorMarkdown } from './authorMarkdown'
import type { BlockState } from './blockState'
import { ExportMarkdown } from './exportMarkdown'
import { MarkdownToState } from './markdownToState'
import { replacementOf } from './operations'
import { adoptSource, followSource, takeSources } from './sourceOfRecords'
import type { Pieces } from './writtenSegments'

type Records = readonly BlockState[]

/** A block that holds more than is stored of it, such as the empty line in which somebody is about to write. */
export interface WrittenBlock {
  readonly record: BlockState
  /** The blocks that its Markdown is read as. */
  readonly stored: Records
}

/** How many of the blocks that were read or removed since the file was opened are remembered, and of how many edits. */
const MOST_REMEMBERED = 200_000
const MOST_TIMES = 100

/**
 * The document of one editor. It changes by operations only, and every version is immutable: a change makes new records
 * along its path and shares all others with the version before.
 */
export class JSONState implements DocumentState {
  static readonly invert = type.invert
  static readonly compose = type.compose
  static readonly transform = type.transform

  /** Rises with every change, so that work that had to wait can tell whether its document is still the same. */
  revision = 0
  /** Blocks that may come back: what was read from Markdown or removed lately, latest first. */
  readings: readonly Records[] = []
  private state: Records = []
  private arrivals: Records = []
  private author: AuthorMarkdown
  /** Writes copies, in which blocks have other neighbours than in the document. */
  private copies: AuthorMarkdown
  private lastPreview: {
    readonly before: Records
    readonly operation: JSONOp
    readonly result: Records
  } | null = null

  constructor(
    private readonly kivo: Pick<Engine, 'options'>,
    content: string | Records,
  ) {
    this.author = new AuthorMarkdown(kivo.options)
    this.copies = new AuthorMarkdown(kivo.options)
    this.setContent(content)
  }

  /** The records themselves, for readers. */
  get rawState(): Records {
    return this.state
  }

  setContent(content: string | Records): void {
    this.load(this.parse(content))
  }

  /** Takes the records of a document as they are. */
  load(records: Records, readings: readonly Records[] = [records]): void {
    this.author.keepWritten(this.state)
    this.state = records
    this.readings = readings
    this.lastPreview = null
    this.revision++
  }

  markdownToState(markdown: string): BlockState[] {
    return new MarkdownToState(this.kivo.options).generate(markdown)
  }

  /** The document as `operation` would leave it. Applying the same operation afterwards costs nothing more. */
  preview(operation: JSONOp): Records {
    if (!operation) return this.state
    const { lastPreview, state: before } = this
    if (lastPreview?.before === before && lastPreview.operation === operation) return lastPreview.result
    const result = applyOperation(before, operation)
    this.lastPreview = { before, operation, result }
    return result
  }

  apply(operation: JSONOp): void {
    if (!operation) return
    this.followStyle()
    const before = this.state
    this.state = this.preview(operation)
    this.remember(followSource(before, this.state, this.readings, this.arrivals))
    this.arrivals = []
    this.lastPreview = null
    this.revision++
  }

  /** A block with what its Markdown is read as; null when that is the block itself. `written` is stored in its place. */
  writtenBlock(record: BlockState, written: Records): WrittenBlock | null {
    const stored = this.markdownToState(this.getSource(written))
    return stored.length === 0 || isEqualJson(stored, [record]) ? null : { record, stored }
  }

  /**
   * The operation that replaces the document by `content`; null when that changes nothing. The block that is being written
   * stays as it is where the new text holds the same of it.
   */
  buildReplaceOp(content: string | Records, written: WrittenBlock | null = null): JSONOp {
    const read = this.parse(content)
    const records = written && typeof content === 'string' ? this.withWritten(read, written) : read
    const operation = replacementOf(this.state, records)
    if (typeof content !== 'string') return operation
    adoptSource(this.preview(operation), records)
    // From now on, the records that stay have the lines of another text.
    this.writeAnew()
    if (operation) this.remember(records)
    return operation
  }

  private withWritten(read: Records, { record, stored }: WrittenBlock): Records {
    const index = this.state.indexOf(record)
    const places = [...read.keys()].filter((place) =>
      stored.every((state, offset) => isEqualJson(state, read[place + offset])),
    )
    // Of several equal blocks, it is the one beside the same neighbour.
    const isBesideSame = (place: number): boolean =>
      isEqualJson(this.state[index - 1], read[place - 1]) ||
      isEqualJson(this.state[index + 1], read[place + stored.length])
    const place = places.find(isBesideSame) ?? (places.length === 1 ? places[0] : undefined)
    if (place === undefined) return read
    takeSources(record, read.slice(place, place + stored.length))
    return read.toSpliced(place, stored.length, record)
  }

  /** A copy for callers that write to it. */
  getState(): BlockState[] {
    return deepClone([...this.state])
  }

  getMarkdown(): string {
    return this.getMarkdownFromState(this.state)
  }

  /**
   * The Markdown in which all that was not edited stands as its author wrote it, in pieces. An edit leaves most of them the
   * same strings.
   */
  getSourcePieces(states = this.state, readings = this.readings): Pieces {
    followSource(this.state, states, readings)
    this.followStyle()
    return this.author.piecesOf(states, readings)
  }

  getSource(states = this.state, readings = this.readings): string {
    return this.getSourcePieces(states, readings).reduce((markdown, piece) => markdown + piece, '')
  }

  noteArrivals(blocks: Records): void {
    this.arrivals = blocks
  }

  /** The Markdown of some blocks for another place; `whole` are those of the document that they were taken from. */
  copySource(blocks: Records, whole = blocks): string {
    followSource(whole, blocks, [])
    this.followStyle()
    return this.copies.copyOf(blocks)
  }

  getMarkdownFromState(states: Records): string {
    const { listIndentation, fancyLists } = this.kivo.options
    return new ExportMarkdown({ listIndentation, fancyLists }).generate(states)
  }

  private followStyle(): void {
    if (!this.author.isOutdated) return
    this.author.keepWritten(this.state)
    this.writeAnew()
  }

  private writeAnew(): void {
    this.author = new AuthorMarkdown(this.kivo.options)
    this.copies = new AuthorMarkdown(this.kivo.options)
  }

  private remember(records: Records): void {
    if (records.length === 0) return
    let count = 0
    this.readings = [records, ...this.readings].filter(({ length }, index, { length: times }) => {
      count += length
      // The last entry is the file as it was opened.
      return index === 0 || index === times - 1 || (count < MOST_REMEMBERED && index < MOST_TIMES)
    })
  }

  private parse(content: string | Records): Records {
    return typeof content === 'string' ? this.markdownToState(content) : deepClone(content)
  }
}

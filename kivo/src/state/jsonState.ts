import { type JSONOp, type } from 'ot-json1'
import type { DocumentState, Engine } from '../engine'
import { deepClone } from '../utils/clone'
import { applyOperation } from './applyOperation'
import type { BlockState } from './blockState'
import { ExportMarkdown } from './exportMarkdown'
import { MarkdownToState } from './markdownToState'
import { replacementOf } from './operations'
import { sourceOf, takeSource } from './sourceOfRecords'

type Records = readonly BlockState[]

/** This many texts of a document are remembered. */
const READINGS = 4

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
  /** What was read from Markdown lately, latest first. */
  readings: readonly Records[] = []
  private state: Records = []
  private lastPreview: {
    readonly before: Records
    readonly operation: JSONOp
    readonly result: Records
  } | null = null

  constructor(
    private readonly kivo: Pick<Engine, 'options'>,
    content: string | Records,
  ) {
    this.setContent(content)
  }

  /** The records themselves, for readers. */
  get rawState(): Records {
    return this.state
  }

  setContent(content: string | Records): void {
    this.load(this.read(content))
  }

  /** Takes the records of a document as they are. */
  load(records: Records, readings: readonly Records[] = [records]): void {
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
    this.state = this.preview(operation)
    this.lastPreview = null
    this.revision++
  }

  /** The operation that replaces the document by `content`; null when that changes nothing. */
  buildReplaceOp(content: string | Records): JSONOp {
    const records = this.read(content)
    const operation = replacementOf(this.state, records)
    if (typeof content !== 'string') return operation
    takeSource(this.preview(operation), records)
    if (operation) this.readings = [records, ...this.readings].slice(0, READINGS)
    return operation
  }

  /** A copy for callers that write to it. */
  getState(): BlockState[] {
    return deepClone([...this.state])
  }

  getMarkdown(): string {
    return this.getMarkdownFromState(this.state)
  }

  /** The Markdown in which all that was not edited stands as its author wrote it. */
  getSource(states = this.state, readings = this.readings): string {
    return sourceOf(states, readings, (records) => this.getMarkdownFromState(records))
  }

  getMarkdownFromState(states: Records): string {
    const { listIndentation, fancyLists } = this.kivo.options
    return new ExportMarkdown({ listIndentation, fancyLists }).generate(states)
  }

  private read(content: string | Records): Records {
    return typeof content === 'string' ? this.markdownToState(content) : deepClone(content)
  }
}

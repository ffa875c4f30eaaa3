import type { Engine, Path } from '../../engine'
import { type BlockState, childrenOf } from '../../state/blockState'
import type { Content } from '../base/content'

type Records = readonly BlockState[]

/** A text that waited when its document was left, to wait again when somebody comes back to it. */
export interface PausedText {
  readonly text: string
  readonly line: number | null
}

/**
 * Texts whose blocks wait for their authors: a line that begins with a marker only because what stood before it was deleted, or
 * that is empty between others, until the caret leaves that line; what only the whole text tells, as with HTML, until it leaves
 * the text.
 */
export class UndecidedText {
  /** With the undecided line, if one is. */
  private readonly texts = new Map<Content, number | null>()
  private stored: { readonly from: Records; readonly records: Records } | null = null

  constructor(private readonly kivo: Engine) {}

  get isAnyWaiting(): boolean {
    return this.texts.size > 0
  }

  /** The caret is in the line. */
  wait(content: Content): void {
    this.texts.set(content, lineOfCaret(content) ?? 0)
  }

  waitAsWhole(content: Content): void {
    if (!this.texts.has(content)) this.texts.set(content, null)
  }

  /** Enter before the undecided line of a text has made it the first one of `to`. False when no line waits there. */
  moveLine(from: Content, to: Content): boolean {
    const line = this.texts.get(from)
    if (line === undefined || line === null) return false
    this.texts.delete(from)
    this.wait(to)
    return true
  }

  /** A line break before its undecided line leaves that the text that it is. */
  leaveAsText(content: Content): void {
    if (typeof this.texts.get(content) === 'number') this.texts.delete(content)
  }

  /** Decides its line now, because a key is about to take that apart. True when `content` has become another block. */
  decide(content: Content): boolean {
    const line = this.texts.get(content)
    if (line === undefined) return false
    this.texts.set(content, null)
    if (line !== null) content.leaveLine(line)
    // As long as that is known, what the text was divided into waits as well.
    if (!content.outMostBlock) return true
    if (content.getCursor()) return false
    this.texts.delete(content)
    content.leaveText()
    return !content.outMostBlock
  }

  /** The document is saved. What stands there as text, such as "\\- red", stays text when the line is left. */
  keepSaved(): void {
    for (const [content, line] of this.texts)
      if (line !== null && content.text.split('\n')[line]?.trim()) this.texts.set(content, null)
  }

  /** The records as they are to be stored: as if the text in which somebody writes had been left. */
  asLeft(records: Records): Records {
    const { activeContentBlock: written, transactions } = this.kivo.editor
    const isWaiting = written?.outMostBlock && this.texts.get(written) === null
    if (!isWaiting || transactions.isActive) return records
    if (this.stored?.from !== records)
      this.stored = { from: records, records: withBlocksOf(written, records, written.path) }
    return this.stored.records
  }

  pause(): readonly PausedText[] {
    return [...this.texts].map(([{ text }, line]) => ({ text, line }))
  }

  /** The document is shown anew, with the same selection. */
  resume(paused: readonly PausedText[]): void {
    const selection = this.kivo.editor.selection.getTextSelection()
    for (const { block } of selection ? [selection.anchor, selection.focus] : []) {
      const known = paused.find(({ text }) => text === block.text)
      if (known) this.texts.set(block, known.line)
    }
  }

  followCaret(): void {
    const left: Content[] = []
    for (const [content, line] of this.texts) {
      const place = lineOfCaret(content)
      if (!content.outMostBlock) this.texts.delete(content)
      else if (place === null || (line !== null && line !== place)) left.push(content)
    }
    if (left.length === 0) return
    this.kivo.editor.transactions.absorb(() => {
      for (const content of left) this.decide(content)
      const blocks = left.map((content) => content.outMostBlock?.blockName)
      if (blocks.includes('html-block') || blocks.includes('block-quote')) this.kivo.editor.readAlertsAnew()
    })
  }
}

/** Counted from 0; null when the selection neither begins nor ends in the text. */
function lineOfCaret(content: Content): number | null {
  const selection = content.kivo.editor.selection.getTextSelection()
  const ends = selection ? [selection.anchor, selection.focus] : []
  const offsets = ends.filter(({ block }) => block === content).map(({ offset }) => offset)
  return offsets.length > 0 ? content.text.slice(0, Math.max(...offsets)).split('\n').length - 1 : null
}

/** Puts in what a text will be once it is left. `path` leads from the records to the text. */
function withBlocksOf(content: Content, records: Records, [place, ...rest]: Path): Records {
  const index = Number(place)
  const state = records[index]
  if (!state) return records
  if (rest[0] === 'text') return content.recordsWhenLeft(records, index)
  const children = withBlocksOf(content, childrenOf(state), rest.slice(1))
  return children === childrenOf(state) ? records : records.with(index, { ...state, children } as BlockState)
}

import type { Engine, Path, SelectionEndpoint } from '../../engine'
import { inOrder } from '../../selection/state'
import { type BlockState, childrenOf } from '../../state/blockState'
import type { Content } from '../base/content'

type Records = readonly BlockState[]

/** Texts that waited when their document was left, to wait again when somebody comes back to them. */
export type PausedTexts = ReadonlyMap<string, number | null>

/**
 * Texts whose blocks wait for their authors: a line that begins with a marker only because what stood before it was deleted, or
 * that is empty between others, until the caret leaves that line; what only the whole text tells, as with HTML, until it leaves
 * the text.
 */
export class UndecidedText {
  /** The texts that wait, each with the number of its undecided line, or null when all of it is undecided. */
  private readonly texts = new Map<Content, number | null>()
  /** An empty line at an end of a text. It goes if nothing is written there. */
  private emptyLine: { readonly content: Content; readonly line: number } | null = null
  private stored: { readonly from: Records; readonly records: Records } | null = null

  constructor(private readonly kivo: Engine) {}

  /** The line that has the caret waits until that leaves it. */
  wait(content: Content): void {
    this.texts.set(content, lineOfCaret(content) ?? 0)
  }

  waitAsWhole(content: Content): void {
    if (!this.texts.has(content)) this.texts.set(content, null)
  }

  waitInEmptyLine(content: Content): void {
    this.emptyLine = { content, line: lineOfCaret(content) ?? 0 }
  }

  /** A line break before its undecided line leaves that the text that it is. False when no line waits there. */
  leaveAsText(content: Content): boolean {
    return typeof this.texts.get(content) === 'number' && this.texts.delete(content)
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

  /** The number of its undecided line; null when none waits there. */
  lineIn(content: Content): number | null {
    return this.texts.get(content) ?? null
  }

  /** The records as they are to be stored: as if the texts in which a selection begins or ends had been left. */
  asLeft(records: Records): Records {
    if (this.kivo.editor.transactions.isActive) return records
    const selected = new Set(selectedEnds(this.kivo).map(({ block }) => block))
    const waiting = [...selected].filter((content) => content.outMostBlock && this.texts.has(content))
    if (waiting.length === 0) return records
    if (this.stored?.from !== records) {
      // One that becomes several blocks moves those below it, so the last one comes first.
      const left = waiting.reduceRight((all, content) => withBlocksOf(content, all, content.path), records)
      this.stored = { from: records, records: left }
    }
    return this.stored.records
  }

  pause(): PausedTexts {
    return new Map([...this.texts].map(([{ text }, line]) => [text, line]))
  }

  /** The document is shown anew, with the same selection. */
  resume(paused: PausedTexts): void {
    for (const { block } of selectedEnds(this.kivo)) {
      const line = paused.get(block.text)
      if (line !== undefined) this.texts.set(block, line)
    }
  }

  followCaret(): void {
    this.leaveEmptyLine()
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
    if (left.some(({ outMostBlock }) => outMostBlock?.blockName === 'code-block'))
      this.kivo.editor.readSolvedConflicts()
  }

  private leaveEmptyLine(): void {
    const { content, line = 0 } = this.emptyLine ?? {}
    if (!content || selectedLines(content).includes(line)) return
    this.emptyLine = null
    if (content.outMostBlock && isEmptyLine(content, line))
      this.kivo.editor.transactions.absorb(() => content.leaveLine(line))
  }
}

function isEmptyLine({ text }: Content, line: number): boolean {
  return text.split('\n')[line]?.trim() === ''
}

/** In the order of the document. */
function selectedEnds(kivo: Engine): readonly SelectionEndpoint[] {
  const selection = kivo.editor.selection.getTextSelection()
  return selection ? inOrder(selection) : []
}

/** The lines of the text in which the selection begins or ends, counted from 0. */
const selectedLines = (content: Content): readonly number[] =>
  selectedEnds(content.kivo)
    .filter(({ block }) => block === content)
    .map(({ offset }) => content.text.slice(0, offset).split('\n').length - 1)

/** Null when the selection neither begins nor ends in the text. */
function lineOfCaret(content: Content): number | null {
  const lines = selectedLines(content)
  return lines.length > 0 ? Math.max(...lines) : null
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

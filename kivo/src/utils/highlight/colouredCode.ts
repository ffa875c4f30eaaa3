import { commonEnd, commonStart } from '../textDiff'
import { type CodeLine, type CodeRun, isSameLine, plainLines, type ReadLine, splitLines } from './codeLines'

/** How far ahead code is read before its colours count: what begins in a line has to end there to be recognised. */
const LOOKAHEAD = 100
/** What is read in one step. */
const MOST_LINES = 400
const MOST_CHARACTERS = 20_000
/** How many lines lie at least between two places where reading can begin. */
const STRIDE = 50
/** Milliseconds after which code that has taken too long is tried again, once it has changed. */
const PAUSE = 10_000

/** Lines that have taken the place of others. */
export interface LineChange {
  readonly first: number
  readonly removed: number
  readonly added: number
}

/** Some lines whose colours are to be read. */
export interface ColourStep {
  readonly code: string
  readonly first: number
  readonly count: number
}

/**
 * A text with the colours of its lines, in one language. An edit keeps the colours around it; they are read anew in short
 * steps, from the top down and only as far as they are wanted. Whoever holds it has each step read and hands back the colours.
 */
export class ColouredCode {
  private colouredLines: CodeLine[]
  /** Lines at which nothing from before is open, in order. The last one is where the next step begins. */
  private starts: readonly number[] = [0]
  /** The last line that was asked for, and its offset: the next one is mostly behind it. */
  private found = { line: 0, offset: 0 }
  /** The step that is being read, as long as it fits the text. */
  private step: ColourStep | null = null
  /** When a step has taken too long; null while code can be read. */
  private stoppedAt: number | null = null

  constructor(public text: string) {
    this.colouredLines = plainLines(text)
  }

  get lines(): readonly CodeLine[] {
    return this.colouredLines
  }

  /** Where a line begins in the text. */
  offsetOf(line: number): number {
    const { lines, found } = this
    let { line: index, offset } = line < found.line ? { line: 0, offset: 0 } : found
    for (; index < line; index++) offset += lines[index]?.length ?? 0
    this.found = { line, offset }
    return offset
  }

  /** The line that holds a character; -1 behind the last one. */
  lineAt(offset: number): number {
    let end = 0
    return this.lines.findIndex(({ length }) => {
      end += length
      return end > offset
    })
  }

  replaceText(text: string): LineChange {
    const { text: before, lines } = this
    const shorter = Math.min(before.length, text.length)
    const start = commonStart(before, text, shorter)
    const tail = commonEnd(before, text, shorter - start)
    const end = before.length - tail

    let first = 0
    let firstOffset = 0
    for (let line = lines[0]; line && firstOffset + line.length <= start; line = lines[first]) {
      const isUnfinished = firstOffset + line.length === before.length && !before.endsWith('\n')
      if (isUnfinished) break
      firstOffset += line.length
      first++
    }
    let next = first
    let nextOffset = firstOffset
    for (let line = lines[next]; line && nextOffset <= end; line = lines[next]) {
      nextOffset += line.length
      next++
    }

    const runs = replaceRuns(
      lines.slice(first, next),
      start - firstOffset,
      nextOffset - end,
      text.slice(start, text.length - tail),
    )
    const added = splitLines(text.slice(firstOffset, text.length - before.length + nextOffset), runs)
    this.text = text
    this.found = { line: 0, offset: 0 }
    this.colouredLines = [...lines.slice(0, first), ...added, ...lines.slice(next)]
    this.starts = this.starts.filter((line) => line === 0 || line + LOOKAHEAD <= first)
    this.step = null
    if (this.stoppedAt !== null && performance.now() > this.stoppedAt + PAUSE) this.stoppedAt = null
    return { first, removed: next - first, added: added.length }
  }

  /** Those of the lines before `end` that have to be read next; null when there are none. */
  nextStep(end: number): ColourStep | null {
    const first = this.starts.at(-1) ?? 0
    if (this.stoppedAt !== null || first >= Math.min(end, this.lines.length)) return null
    const { count, length } = this.stepFrom(first, end + LOOKAHEAD)
    const start = this.offsetOf(first)
    // A line that is longer than a step keeps its colours.
    const code = length > MOST_CHARACTERS ? '' : this.text.slice(start, start + length)
    this.step = { code, first, count }
    return this.step
  }

  /**
   * Takes over the lines of a step as they were read, unless the text has changed since, and returns which of them look
   * different now. Null says that reading took too long: from there on the code keeps the colours that it has.
   */
  takeColours(step: ColourStep, read: readonly ReadLine[] | null): number[] {
    if (!read) this.stoppedAt = performance.now()
    if (!read || step !== this.step) return []
    const { first, count } = step
    const isLast = first + count === this.lines.length
    let settled = isLast ? count : Math.max(count - LOOKAHEAD, Math.ceil(count / 2))
    while (settled > 1 && read[settled - 1]?.isOpen) settled--
    // What is open over the whole step is cut.
    if (read[settled - 1]?.isOpen) settled = count
    const starts = [...this.starts]
    for (let line = STRIDE; line < settled; line++)
      if (first + line >= (starts.at(-1) ?? 0) + STRIDE && !read[line - 1]?.isOpen) starts.push(first + line)
    this.starts = [...starts, first + settled]
    return this.replaceLines(first, read.slice(0, settled))
  }

  /** The lines of one step, and their length. */
  private stepFrom(first: number, end: number): { count: number; length: number } {
    let count = 0
    let length = 0
    for (const line of this.lines.slice(first, Math.min(end, first + MOST_LINES))) {
      if (count > 0 && length + line.length > MOST_CHARACTERS) break
      length += line.length
      count++
    }
    return { count, length }
  }

  private replaceLines(first: number, read: readonly CodeLine[]): number[] {
    const { colouredLines } = this
    return read.flatMap((line, index) => {
      const shown = colouredLines[first + index]
      // Some grammars lose characters of broken code.
      if (line.length !== shown?.length || isSameLine(line, shown)) return []
      colouredLines[first + index] = line
      return first + index
    })
  }
}

/**
 * Puts a text into lines in place of all but `start` characters of the first and `tail` characters of the last one. It takes
 * the colour of what stands before it.
 */
function replaceRuns(lines: readonly CodeLine[], start: number, tail: number, inserted: string): CodeRun[] {
  const last = lines.at(-1)
  const before = cutRuns(lines[0]?.runs ?? [], 0, start)
  const after = last ? cutRuns(last.runs, last.length - tail, last.length) : []
  const classes = inserted.includes('\n') ? '' : ((before.at(-1) ?? after[0])?.classes ?? '')
  return [...before, { length: inserted.length, classes }, ...after]
}

function cutRuns(runs: readonly CodeRun[], start: number, end: number): CodeRun[] {
  const cut: CodeRun[] = []
  let offset = 0
  for (const { length, classes } of runs) {
    const inside = Math.min(end, offset + length) - Math.max(start, offset)
    if (inside > 0) cut.push({ length: inside, classes })
    offset += length
  }
  return cut
}

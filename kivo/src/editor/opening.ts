import type { BlockState } from '../state/blockState'
import type { MarkdownParts } from './markdownParts'

/** Milliseconds that must be left of an idle period for another part. */
const TIME_FOR_A_PART = 20
/** Milliseconds between two parts on a page that is never idle. */
const LONGEST_WAIT = 200

/**
 * A long document on its way into the editor. Its first part is there at once and is shown; the others follow while the
 * page has nothing else to do, or as soon as somebody needs them.
 */
export class Opening {
  /** The records read so far. */
  records: readonly BlockState[]
  private request = 0
  private isReading = false

  constructor(
    private readonly parts: MarkdownParts,
    private readonly onPart: (records: readonly BlockState[], remainder: number) => void,
    private readonly onEnd: (records: readonly BlockState[]) => void,
  ) {
    this.records = parts.read()
    this.readWhenIdle()
  }

  /** The part of the document that is still to be read, from 1 to 0. */
  get remainder(): number {
    return this.parts.remainder
  }

  /** Reads on at once: to the end, or for as long as `needsMore` says so. */
  hurry(needsMore = (): boolean => true): void {
    // Building a part may ask for the whole document: reading on from there would mix up the order.
    if (this.isReading) return
    while (this.remainder > 0 && needsMore()) this.readPart()
    if (this.remainder > 0) return
    this.cancel()
    this.onEnd(this.records)
  }

  cancel(): void {
    cancelIdleCallback(this.request)
  }

  private readWhenIdle(): void {
    const readSome = (deadline: IdleDeadline) => {
      // The first part may have been all: behind the end of the text stands an empty paragraph.
      do if (this.remainder > 0) this.readPart()
      while (this.remainder > 0 && deadline.timeRemaining() > TIME_FOR_A_PART)
      if (this.remainder > 0) this.readWhenIdle()
      else this.onEnd(this.records)
    }
    this.request = requestIdleCallback(readSome, { timeout: LONGEST_WAIT })
  }

  private readPart(): void {
    this.isReading = true
    const records = this.parts.read()
    this.records = this.records.concat(records)
    this.onPart(records, this.remainder)
    this.isReading = false
  }
}

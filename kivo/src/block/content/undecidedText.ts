import type { Engine } from '../../engine'
import type { Content } from '../base/content'

/**
 * A line that begins with a marker only because what stood before it was deleted, or that is empty between others. Its author
 * may go on to write there, so what it makes of its block is decided when the caret leaves it; and what only the whole text
 * tells, when the caret leaves that.
 */
export class UndecidedText {
  private content: Content | null = null
  private line = 0
  /** The caret has left the line for another one. */
  private isLineDecided = false

  constructor(private readonly kivo: Engine) {}

  /** The caret is in the line. */
  wait(content: Content): void {
    this.content = content
    this.line = lineOfCaret(content) ?? 0
    this.isLineDecided = false
  }

  /** Decides it now, because a key is about to take the line apart. True when `content` has become another block. */
  decide(content: Content): boolean {
    if (content !== this.content) return false
    if (!this.isLineDecided) content.leaveLine(this.line)
    this.isLineDecided = true
    if (content.outMostBlock && content.getCursor()) return false
    this.content = null
    if (content.outMostBlock) content.leaveText()
    return !content.outMostBlock
  }

  followCaret(): void {
    const { content, kivo } = this
    const line = content && lineOfCaret(content)
    if (!content || line === this.line || (this.isLineDecided && line !== null)) return
    if (content.outMostBlock) kivo.editor.transactions.absorb(() => this.decide(content))
    else this.content = null
  }
}

/** Counted from 0; null when the caret is elsewhere. */
function lineOfCaret(content: Content): number | null {
  const cursor = content.getCursor()
  return cursor ? content.text.slice(0, cursor.end.offset).split('\n').length - 1 : null
}

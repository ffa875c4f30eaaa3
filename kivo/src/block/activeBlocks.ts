import type { Content } from './base/content'
import type { Parent } from './base/parent'

/**
 * Marks the blocks around the caret. Several moves of the caret within one frame are one change of marks, which wait for
 * the frame.
 */
export class ActiveBlocks {
  private marked: readonly Parent[] = []
  private focused: Content | null = null
  private frame = 0

  focus(content: Content): void {
    this.focused = content
    this.schedule()
  }

  /** Does not wait, so that the page can be measured as it is with the caret in the text. */
  focusNow(content: Content): void {
    this.focused = content
    this.apply()
  }

  blur(content: Content): void {
    if (this.focused === content) this.focused = null
    this.schedule()
  }

  /**
   * Marks those that the caret has come into at once. The others wait for the frame: an input method knows the caret's place
   * by how much text is seen before it, which must not change under it.
   */
  enter(): void {
    if (!this.frame) return
    const entered = this.focused?.getAncestors() ?? []
    for (const block of entered) block.active = true
    this.marked = [...this.marked, ...entered]
  }

  /** What waits for the frame is marked at once. */
  settle(): void {
    if (this.frame) this.apply()
  }

  private schedule(): void {
    this.frame ||= requestAnimationFrame(() => this.apply())
  }

  private apply(): void {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    const next = this.focused?.getAncestors() ?? []
    for (const block of this.marked) if (!next.includes(block)) block.active = false
    for (const block of next) block.active = true
    this.marked = next
  }
}

import type { Engine, Path } from '../../../engine'
import { getCursorCoords } from '../../../selection/cursorCoords'
import { scrollToSee, showCaret } from '../../../selection/showCaret'
import { Block } from '../../base/block'
import { TreeNode } from '../../base/treeNode'

/** The style sheet keeps this much space below the last block. */
const ROOM_BELOW = '--pk-room-below'
/** In pixels. */
const MARGIN = 24
/** Milliseconds that a source waits for the page to be idle. */
const LONGEST_WAIT = 200

/**
 * Shows what the source of a block means. It is drawn when the block comes near the window, and from then on after each
 * change, as soon as the typing leaves time for it.
 */
export abstract class Preview extends TreeNode {
  /** Milliseconds without a change after which a new source is drawn. */
  protected readonly pause: number = 0
  /** Nobody sees it while its source is edited. */
  protected readonly isBehindSource: boolean = false
  private isShown = false
  private isOutdated = false
  private timer = 0
  private growth: ResizeObserver | null = null

  constructor(
    kivo: Engine,
    className: string,
    protected source: string,
  ) {
    super(kivo, 'div', className)
    this.domNode.contentEditable = 'false'
    this.domNode.spellcheck = false
    // Whatever its styles say, nothing in it leaves its place.
    this.domNode.style.contain = 'content'
    this.domNode.addEventListener('click', (event) => this.click(event))
  }

  override get path(): Path {
    return this.parent?.path ?? []
  }

  override ensureRendered(): void {
    if (!this.isShown) this.update()
  }

  /** Takes over another source, to be drawn soon. */
  follow(source: string): void {
    if (source === this.source) return
    this.source = source
    if (!this.isShown) return
    this.isOutdated = true
    clearTimeout(this.timer)
    if (this.parent?.active) {
      if (this.isBehindSource) return
      this.keepInSight()
    }
    const flush = () => this.flush()
    this.timer = window.setTimeout(() => requestIdleCallback(flush, { timeout: LONGEST_WAIT }), this.pause)
  }

  /** The caret has left the source. */
  rest(): void {
    if (this.growth) this.scrollPage?.domNode.style.removeProperty(ROOM_BELOW)
    this.growth?.disconnect()
    this.growth = null
    this.flush()
  }

  /** Does not wait any longer with a source that is still to be drawn. */
  private flush(): void {
    if (this.isOutdated) this.update()
  }

  update(source = this.source): void {
    clearTimeout(this.timer)
    this.isOutdated = false
    this.isShown = true
    this.source = source
    this.render()
  }

  protected abstract render(): void

  /** While its source is typed, the preview floats below it and would be cut off at the window's edge. */
  private keepInSight(): void {
    this.growth ??= new ResizeObserver(() => {
      const { domNode, scrollPage } = this
      const caret = this.kivo.hasFocus() ? getCursorCoords() : null
      const { bottom, height } = domNode.getBoundingClientRect()
      if (!caret || height === 0) return
      scrollPage?.domNode.style.setProperty(ROOM_BELOW, `${height + 2 * MARGIN}px`)
      scrollToSee(domNode, { top: caret.top - MARGIN, bottom: bottom + MARGIN })
    })
    // Observing anew reports the size once, even if it has not changed.
    this.growth.disconnect()
    this.growth.observe(this.domNode)
  }

  /** In an editable document a click opens the source. One with Shift selects up to here, and a second one a word. */
  protected click(event: MouseEvent): void {
    const content = this.parent instanceof Block ? this.parent.content : null
    if (this.kivo.isReadOnly || !content || event.shiftKey || event.detail > 1) return
    event.preventDefault()
    const offset = this.sourceOffsetAt(event)
    content.setCursor(offset, offset)
    if (offset > 0) requestAnimationFrame(() => showCaret(content))
  }

  /** Where the source says what was clicked: its end for what is behind the drawing. */
  protected sourceOffsetAt({ clientX }: MouseEvent): number {
    const drawn = [...this.domNode.querySelectorAll('.base, svg, img')]
    const isBehind = drawn.length > 0 && drawn.every((part) => part.getBoundingClientRect().right < clientX)
    return isBehind ? this.source.length : 0
  }
}

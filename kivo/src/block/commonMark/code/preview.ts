import type { Engine, Path } from '../../../engine'
import { Block } from '../../base/block'
import { TreeNode } from '../../base/treeNode'

/**
 * Shows what the source of a block means. It is drawn when the block comes near the window, and from then on after each
 * change, as soon as the typing leaves time for it.
 */
export abstract class Preview extends TreeNode {
  /** Milliseconds without a change after which a new source is drawn. */
  protected readonly pause: number = 0
  private isShown = false
  private timer = 0

  constructor(
    kivo: Engine,
    className: string,
    protected source: string,
  ) {
    super(kivo, 'div', className)
    this.domNode.contentEditable = 'false'
    this.domNode.spellcheck = false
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
    clearTimeout(this.timer)
    this.timer = window.setTimeout(() => requestIdleCallback(() => this.flush()), this.pause)
  }

  /** Does not wait any longer with a source that is still to be drawn. */
  flush(): void {
    if (this.timer) this.update()
  }

  update(source = this.source): void {
    clearTimeout(this.timer)
    this.timer = 0
    this.isShown = true
    this.source = source
    this.render()
  }

  protected abstract render(): void

  /** Where somebody edits, a click asks for the source. */
  protected click(event: MouseEvent): void {
    const content = this.parent instanceof Block ? this.parent.content : null
    if (this.kivo.isReadOnly || !content) return
    event.preventDefault()
    content.setCursor(0, 0)
  }
}

/*
 * Gives a heading's buttons their shared behaviour, while subclasses supply the icon, the first
 * label and the action. The constructor makes only an empty element; ensureRendered fills it and
 * adds the listeners, which lead through press to activate.
 */
import type { Engine, Path } from '../../engine'
import { TreeNode } from '../base/treeNode'
import { followFocus } from '../unseenButton'

/** A button in the margin of a heading. It is drawn when the heading comes near the window. */
export abstract class HeadingButton extends TreeNode {
  constructor(kivo: Engine, tagName: 'i' | 'span', className: string) {
    super(kivo, tagName, `pk-icon ${className}`)
    this.domNode.contentEditable = 'false'
  }

  override get path(): Path {
    return this.parent?.path ?? []
  }

  override ensureRendered(): void {
    // The icon doubles as the sign that all this is done. Without the check, a second call would
    // add the listeners again and one click would activate twice.
    if (this.domNode.firstChild) return
    const { domNode } = this
    domNode.role = 'button'
    domNode.tabIndex = 0
    domNode.append(this.createIcon())
    followFocus(domNode)
    this.label = this.initialLabel
    // The caret stays where it is.
    domNode.addEventListener('mousedown', (event) => event.preventDefault())
    domNode.addEventListener('click', (event) => this.press(event))
    // An i or span element does not turn these keys into clicks as a real button does.
    domNode.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' || event.key === ' ') this.press(event)
    })
  }

  protected set label(label: string) {
    this.domNode.ariaLabel = label
    this.domNode.title = label
  }

  protected abstract readonly initialLabel: string

  protected abstract createIcon(): HTMLElement

  protected abstract activate(): void

  private press(event: Event): void {
    event.preventDefault()
    event.stopPropagation()
    this.activate()
  }
}

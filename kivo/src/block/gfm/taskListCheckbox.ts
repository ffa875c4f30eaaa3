import { CLASS_NAMES } from '../../config/classNames'
import type { Engine, Path } from '../../engine'
import { TreeNode } from '../base/treeNode'

/** The box beside a task. */
export class TaskListCheckbox extends TreeNode {
  static readonly blockName = 'task-list-checkbox'

  constructor(kivo: Engine, checked: boolean, onClick: (checked: boolean) => void) {
    super(kivo, 'input', 'pk-task-list-checkbox')
    this.domNode.setAttribute('type', 'checkbox')
    this.domNode.contentEditable = 'false'
    this.show(checked)
    // With the focus in the box, what is typed next would go nowhere.
    this.domNode.addEventListener('mousedown', (event) => event.preventDefault())
    this.domNode.addEventListener('click', (event) => {
      // The text behind the box is not what was clicked.
      event.stopPropagation()
      if (kivo.isReadOnly) event.preventDefault()
      else if (this.domNode instanceof HTMLInputElement) onClick(this.domNode.checked)
    })
  }

  override get path(): Path {
    return [...(this.parent?.path ?? []), 'meta', 'checked']
  }

  show(checked: boolean): void {
    this.domNode.classList.toggle(CLASS_NAMES.PK_CHECKBOX_CHECKED, checked)
    if (this.domNode instanceof HTMLInputElement) this.domNode.checked = checked
  }
}

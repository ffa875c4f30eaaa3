import type { Engine } from '../../engine'
import type { BlockState, TaskListItemState } from '../../state/blockState'
import { Block } from '../base/block'
import type { TreeNode } from '../base/treeNode'
import { TaskList } from './taskList'
import { TaskListCheckbox } from './taskListCheckbox'

export class TaskListItem extends Block<Block> {
  static readonly blockName = 'task-list-item'

  static create(kivo: Engine, state: TaskListItemState): TaskListItem {
    const item = new TaskListItem(kivo, state.meta)
    item.loadChildren(state.children)
    return item
  }

  private checkbox: TaskListCheckbox | null = null

  constructor(
    kivo: Engine,
    private meta: TaskListItemState['meta'],
  ) {
    super(kivo, 'li', 'pk-task-list-item')
  }

  get checked(): boolean {
    return this.meta.checked
  }

  set checked(checked: boolean) {
    if (checked === this.checked || !this.kivo.canMutate) return
    this.transactions.captureSelection()
    this.setChecked(checked)
    this.transactions.replaceOperation([...this.path, 'meta', 'checked'], !checked, checked)
  }

  override getState(): TaskListItemState {
    const children = this.map((child) => child.getState())
    return { name: 'task-list-item', meta: this.meta, children }
  }

  /** Shows the item as done or not, without recording it. */
  setChecked(checked: boolean): void {
    this.meta = { ...this.meta, checked }
    this.checkbox?.show(checked)
  }

  /** What a click on the box does: to the tasks below and above it too, if the user wants that. */
  private check(checked: boolean): void {
    this.kivo.transact(() => {
      this.checked = checked
      if (this.kivo.options.autoCheck) {
        this.checkNested(checked)
        this.checkOwner()
      }
      if (this.parent instanceof TaskList) this.parent.orderIfNecessary()
      this.firstContentInDescendant()?.setCursor(0, 0, true)
    })
  }

  private checkNested(checked: boolean): void {
    const nested = this.children.findLast((child) => child instanceof TaskList)
    if (!(nested instanceof TaskList)) return
    nested.forEach((item) => {
      item.checked = checked
      item.checkNested(checked)
    })
  }

  /** The task that holds this one is done when all of its tasks are. */
  private checkOwner(): void {
    const list = this.parent
    const owner = list?.parent
    if (!(list instanceof TaskList) || !(owner instanceof TaskListItem)) return
    const areAllDone = list.children.every(({ checked }) => checked)
    if (owner.checked === areAllDone) return
    owner.checked = areAllDone
    owner.checkOwner()
  }

  protected override fillElement(element: HTMLElement): void {
    this.checkbox = new TaskListCheckbox(this.kivo, this.checked, (checked) => this.check(checked))
    this.appendAttachment(this.checkbox)
    super.fillElement(element)
  }

  /** The box is named by the first block of the task. */
  protected override placeElement(element: HTMLElement, before: HTMLElement | null): void {
    super.placeElement(element, before)
    const first = this.firstChild?.domNode
    if (first === element && this.checkbox) this.checkbox.domNode.ariaLabelledByElements = [first]
  }

  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'task-list-item') return false
    this.meta = state.meta
    this.checkbox?.show(state.meta.checked)
    return true
  }
}

/** The words of a task that go to another one take its tick along. */
export function moveTick(from: TreeNode | null, to: TreeNode | null): void {
  if (!(from instanceof TaskListItem && to instanceof TaskListItem) || from === to) return
  const { checked } = from
  from.checked = false
  to.checked = checked
}

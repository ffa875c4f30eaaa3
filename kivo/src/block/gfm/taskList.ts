/*
 * Holds the items of a task list, in an ol if its meta has an "ordered" key and in a ul otherwise.
 * An item calls orderIfNecessary after a click on its box, inside the transaction that ticks it,
 * so that tick and moves belong together.
 */
import type { Engine } from '../../engine'
import type { BlockState, TaskListState } from '../../state/blockState'
import { ListBlock } from '../base/listBlock'
import type { TaskListItem } from './taskListItem'

export class TaskList extends ListBlock<TaskListState, TaskListItem> {
  static readonly blockName = 'task-list'

  static create(kivo: Engine, state: TaskListState): TaskList {
    const list = new TaskList(kivo, state.meta)
    list.loadChildren(state.children)
    return list
  }

  constructor(kivo: Engine, meta: TaskListState['meta']) {
    super(kivo, 'ordered' in meta ? 'ol' : 'ul', 'pk-task-list', meta)
  }

  override get emptyRecord(): TaskListState {
    return { name: 'task-list', meta: this.meta, children: [] }
  }

  override getState(): TaskListState {
    return { ...this.emptyRecord, children: this.map((item) => item.getState()) }
  }

  /** Moves the checked items behind the others, if the user wants that and the items have no numbers. */
  orderIfNecessary(): void {
    if (!this.kivo.options.autoMoveCheckedToEnd || 'ordered' in this.meta) return
    const firstChecked = this.children.find(({ checked }) => checked)
    if (!firstChecked) return
    // What stands before the first checked item is in place already. With a and c checked in a, b,
    // c, d, this finds b and d; each goes right before a, which gives b, d, a, c and keeps both
    // orders.
    const misplaced = this.children.slice(this.offset(firstChecked)).filter(({ checked }) => !checked)
    for (const item of misplaced) item.insertInto(this, firstChecked)
  }

  protected override followProperties(state: BlockState): boolean {
    // The tag was chosen in the constructor, so a list that gains or loses its numbers cannot be
    // followed in place.
    if (state.name !== 'task-list' || 'ordered' in state.meta !== 'ordered' in this.meta) return false
    this.meta = state.meta
    return true
  }
}

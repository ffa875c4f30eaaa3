/*
 * Turns a plain list item into a task and back. Both ways climb from a text to its paragraph, item
 * and list, and change nothing unless these are of the expected kinds. They then build a list of
 * the other kind with one empty item, move the old item's blocks into that, and have `replaceItem`
 * put it where the old item stood.
 */
import type { SelectionEndpoint } from '../../engine'
import { createTextSelectionState } from '../../selection/state'
import type { AnyListState, TaskListMeta } from '../../state/blockState'
import { Block } from '../base/block'
import { blocksOf, fillWith } from '../base/blockMoves'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { replaceItem } from '../commonMark/listItemMoves'
import { recordFrom } from '../commonMark/listRecords'
import { OrderList } from '../commonMark/orderList'
import { tailOf } from '../writing/offeredLine'
import { TASK_MARKER } from './typedBlock'
import { keepMark } from './typedMarks'

/** Makes a task of the list item whose first text begins with a box, such as "[ ] "; the list is split around it. */
export function convertToTask(content: Content): void {
  const [box, mark] = TASK_MARKER.exec(content.text) ?? []
  // A blank with which Enter has parted the text stays.
  const marker = box?.slice(0, content.text.length - tailOf(content).length)
  const paragraph = content.parent
  const item = paragraph?.parent
  const list = item?.parent ?? null
  if (!marker || item?.blockName !== 'list-item' || !paragraph?.isFirstChild()) return
  if (!(item instanceof Block) || !isListBlock(list)) return

  const { kivo } = content
  // Read before the edit, as the offsets below are counted in the text that still has its box.
  const selection = kivo.editor.selection.getTextSelection()
  const index = list.offset(item)
  const { meta } = recordFrom(list, index)
  // Only the meta of a numbered list has a delimiter; that of a bullet list is taken as it is.
  const taskMeta: TaskListMeta = 'delimiter' in meta ? { ordered: true, ...meta } : meta
  const tasks = createBlock(kivo, {
    name: 'task-list',
    meta: taskMeta,
    children: [{ name: 'task-list-item', meta: { checked: mark !== ' ' }, children: [] }],
  })
  content.edit({ start: 0, end: marker.length, insert: '' })
  const [task] = blocksOf(tasks)
  if (task) {
    fillWith(task, blocksOf(item))
    keepMark(task, item)
  }

  // When the first of several items leaves a list that starts at 3, the rest starts at 4. The
  // length must be taken while the item is still in the list.
  if (list instanceof OrderList && index === 0 && list.length() > 1) list.setStart(list.meta.start + 1)
  replaceItem(item, tasks, () => recordFrom(list, index + 1))
  content.update()
  if (!selection) return
  // With "[ ] " gone, offset 6 becomes 2, and an offset inside the box becomes 0.
  const moved = ({ block, offset }: SelectionEndpoint) => ({
    block,
    offset: block === content ? Math.max(0, offset - marker.length) : offset,
  })
  const [anchor, focus] = [moved(selection.anchor), moved(selection.focus)]
  if (anchor.block === focus.block) anchor.block.setCursor(anchor.offset, focus.offset, true)
  else kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
}

/** Makes a plain item of the task whose first text this is; the list is split around it. */
export function convertToItem({ parent: paragraph }: Content): void {
  const task = paragraph?.parent
  const list = task?.parent ?? null
  if (task?.blockName !== 'task-list-item' || !(task instanceof Block) || !isListBlock(list)) return
  const index = list.offset(task)
  const { meta } = recordFrom(list, index)
  const items = createBlock(task.kivo, listRecord(meta))
  const [item] = blocksOf(items)
  if (item) {
    fillWith(item, blocksOf(task))
    keepMark(item, task)
  }
  replaceItem(task, items, () => recordFrom(list, index + 1))
}

/**
 * The record of a list with one empty item, for `fillWith` to fill. The fields of a numbered list
 * are picked one by one, which leaves out the `ordered` of a task list, and `style` is set only if
 * there is one.
 */
function listRecord(meta: AnyListState['meta']): AnyListState {
  const children = [{ name: 'list-item', children: [] }] as const
  if (!('delimiter' in meta)) return { name: 'bullet-list', meta, children }
  const { start, loose, delimiter, style } = meta
  return { name: 'order-list', meta: { start, loose, delimiter, ...(style && { style }) }, children }
}

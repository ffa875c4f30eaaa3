/*
 * Turns a list item into a task item in place. The box at the start of its text is cut off, the
 * item's blocks go into a new one-item task list, and that list replaces the item in the old one.
 * The selection is read before the cut and set again at the end, shifted by the length of the box.
 */
import type { SelectionEndpoint } from '../../engine'
import { createTextSelectionState } from '../../selection/state'
import type { TaskListMeta } from '../../state/blockState'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { replaceItem } from '../commonMark/listItemMoves'
import { recordFrom } from '../commonMark/listRecords'
import { OrderList } from '../commonMark/orderList'
import { blocksOf, fillWith } from './blockMoves'
import { TASK_MARKER } from './typedBlock'

/** Makes a task of the list item whose first text begins with a box, such as "[ ] "; the list is split around it. */
export function convertToTask(content: Content): void {
  const [marker, mark] = TASK_MARKER.exec(content.text) ?? []
  const paragraph = content.parent
  const item = paragraph?.parent
  const list = item?.parent ?? null
  if (!marker || item?.blockName !== 'list-item' || !paragraph?.isFirstChild()) return
  if (!(item instanceof Block) || !isListBlock(list)) return

  const { kivo } = content
  const selection = kivo.editor.selection.getTextSelection()
  const index = list.offset(item)
  const { meta } = recordFrom(list, index)
  // Only an ordered list's record has a delimiter, so its presence decides whether the tasks are
  // numbered.
  const taskMeta: TaskListMeta = 'delimiter' in meta ? { ordered: true, ...meta } : meta
  const tasks = createBlock(kivo, {
    name: 'task-list',
    meta: taskMeta,
    children: [{ name: 'task-list-item', meta: { checked: mark !== ' ' }, children: [] }],
  })
  content.text = content.text.slice(marker.length)
  const [task] = blocksOf(tasks)
  if (task) fillWith(task, blocksOf(item))

  // The items left behind keep their numbers: when the first of 3, 4, 5 becomes a task, the rest
  // start at 4.
  if (list instanceof OrderList && index === 0 && list.length() > 1) list.setStart(list.meta.start + 1)
  replaceItem(item, tasks, () => recordFrom(list, index + 1))
  content.update()
  if (!selection) return
  // With "[ ] ab", offset 5 becomes 1, and an offset inside the box becomes 0 instead of negative.
  const moved = ({ block, offset }: SelectionEndpoint) => ({
    block,
    offset: block === content ? Math.max(0, offset - marker.length) : offset,
  })
  const [anchor, focus] = [moved(selection.anchor), moved(selection.focus)]
  if (anchor.block === focus.block) anchor.block.setCursor(anchor.offset, focus.offset, true)
  else kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
}

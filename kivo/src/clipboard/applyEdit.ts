import type { JSONOp } from 'ot-json1'
import { ChangeSource } from '../config/constants'
import type { Engine } from '../engine'
import { equalProperties } from '../state/blockState'
import { replacementOf } from '../state/operations'
import type { Edited } from './cutRange'
import { pointOf, type Records } from './recordTree'

/** Brings an edited document into the editor, as a part of the running transaction. */
export function applyEdit(kivo: Engine, before: Records, { records, caret }: Edited): void {
  const point = pointOf(caret)
  const selection = { kind: 'text', anchor: point, focus: point } as const
  const operation = changeBetween(before, records)
  if (operation) kivo.editor.updateContents(operation, selection, ChangeSource.User)
  else kivo.editor.selection.setSelection(selection)
}

/** The operation that turns `before` into `after`. It goes as deep as only one block has changed. */
function changeBetween(before: Records, after: Records): JSONOp {
  const index = before.findIndex((record, position) => record !== after[position])
  const [old, next] = [before[index], after[index]]
  const isOnlyChange =
    before.length === after.length &&
    before.every((record, position) => position === index || record === after[position])
  if (
    old &&
    next &&
    isOnlyChange &&
    old.name === next.name &&
    equalProperties(old, next) &&
    'children' in old &&
    'children' in next
  ) {
    const inner = changeBetween(old.children, next.children)
    return inner && [index, 'children', ...inner]
  }
  return replacementOf(before, after)
}

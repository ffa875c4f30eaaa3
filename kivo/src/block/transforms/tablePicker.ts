import type { Engine } from '../../engine'
import { getCursorReference } from '../../selection/cursorCoords'
import type { Block } from '../base/block'

/** Asks for the size of a table, which then takes the place of `block`, unless somebody has written into that since. */
export function showTablePicker(kivo: Engine, block: Block): void {
  if (!block.outMostBlock) return
  const textOfBlock = (): string => block.firstContentInDescendant()?.text ?? ''
  const before = textOfBlock()
  kivo.eventCenter.emit(
    'kivo-table-picker',
    { row: -1, column: -1 },
    (block.active && getCursorReference()) || block.domNode,
    (row: number, column: number): void => {
      const text = textOfBlock()
      if (!block.outMostBlock || (text !== before && text.trim())) return
      kivo.createTable({ rows: row + 1, columns: column + 1 }, { replace: true, block })
    },
    block,
  )
}

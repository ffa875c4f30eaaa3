import { Block } from '../block/base/block'
import { createBlock } from '../block/base/blockTypes'
import type { BlockNode, Engine } from '../engine'
import type { TableCellState, TableState } from '../state/blockState'
import { blockAtCaret, isMoreThanText, leadingText } from './caretBlocks'

export interface TableSize {
  readonly rows: number
  readonly columns: number
}

/** Where a table goes: below a block, by default that at the caret, or with `replace` in its place. */
export interface TablePlace {
  readonly replace?: boolean
  readonly block?: BlockNode | null
}

const emptyCell: TableCellState = { name: 'table.cell', meta: { align: 'none' }, text: '' }

/** Adds an empty table. An empty block gives its place to it in any case. */
export function createTable(
  kivo: Engine,
  { rows, columns }: TableSize,
  { replace = false, block = blockAtCaret(kivo) }: TablePlace = {},
): void {
  if (!kivo.canMutate || !(block instanceof Block) || !block.parent || !block.outMostBlock) return
  const row = { name: 'table.row', children: Array(atLeast(1, columns)).fill(emptyCell) } as const
  const state: TableState = { name: 'table', children: Array(atLeast(2, rows)).fill(row) }
  const table = createBlock(kivo, state)
  if (replace || (!isMoreThanText(block) && !leadingText(block).trim())) block.replaceWith(table)
  else block.parent.insertAfter(table, block)
  table.firstContentInDescendant()?.setCursor(0, 0, true)
}

const atLeast = (least: number, value: number): number =>
  Math.max(least, Number.isFinite(value) ? Math.trunc(value) : 0)

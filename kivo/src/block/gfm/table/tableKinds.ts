import type { TreeNode } from '../../base/treeNode'
import type { Table } from './table'
import type { TableBodyCell } from './tableCell'

// By name, because the classes import the pieces that ask this.

export const isTable = (node: TreeNode | null): node is Table => node?.blockName === 'table'

export const isTableCell = (node: TreeNode | null): node is TableBodyCell => node?.blockName === 'table.cell'

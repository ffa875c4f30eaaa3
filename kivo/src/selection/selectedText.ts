import type { Parent } from '../block/base/parent'
import type { TreeNode } from '../block/base/treeNode'
import type { ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { namespace } from '../utils/logger'
import { isList, isLoose } from './affiliation'
import type { TableSelectionContext } from './resolved'
import { inOrder } from './state'
import { cellsIn } from './tableBlocks'

const log = namespace('textselection:')

/** The source of what is selected, with the texts of several blocks joined as they would be read. */
export function getSelectedText(selection: ResolvedTextSelection): string {
  const [start, end] = inOrder(selection)
  if (start.block === end.block) return start.block.text.slice(start.offset, end.offset)
  const texts = [start.block.text.slice(start.offset)]
  for (let node: TreeNode = start.block; node.parent; node = node.parent) {
    const { parent } = node
    const separator = separatorIn(parent)
    for (const next of parent.children.slice(parent.offset(node) + 1))
      if (addTexts(texts, next, separator, end)) return texts.join('')
  }
  log.warn('the selection end is not reachable from its start')
  return ''
}

/** Adds the texts below a node, the first of them behind `separator`; true when the end of the selection is among them. */
function addTexts(texts: string[], node: TreeNode, separator: string, end: SelectionEndpoint): boolean {
  if (node.isContent()) {
    const isLast = node === end.block
    texts.push(separator, isLast ? node.text.slice(0, end.offset) : node.text)
    return isLast
  }
  if (!node.isParent()) return false
  const { children } = node
  const inside = children.length > 1 ? separatorIn(node) : ''
  return children.some((child, index) => addTexts(texts, child, index > 0 ? inside : separator, end))
}

/** What stands between the texts of neighbours: a line feed inside tables, code and tight lists, else a blank line. */
function separatorIn(parent: Parent): string {
  const container = parent.blockName.endsWith('list-item') ? parent.parent : parent
  if (container && isList(container)) return isLoose(container) ? '\n\n' : '\n'
  return container && /^(?:code-block|table)/.test(container.blockName) ? '\n' : '\n\n'
}

/** The source of selected cells: tabs between those of a row, line feeds between rows. */
export const getCellText = ({ table, range }: TableSelectionContext): string =>
  cellsIn(table, range)
    .map((cells) => cells.map(({ firstChild }) => firstChild?.text ?? '').join('\t'))
    .join('\n')

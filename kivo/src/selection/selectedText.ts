import type { Content } from '../block/base/content'
import type { Parent } from '../block/base/parent'
import type { TreeNode } from '../block/base/treeNode'
import type { ResolvedTextSelection } from '../engine'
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
  for (let block = start.block; block !== end.block; ) {
    const next = block.nextContentInContext()
    if (!next) {
      log.warn('the selection end is not reachable from its start')
      return ''
    }
    texts.push(getTextSeparator(block, next), next === end.block ? next.text.slice(0, end.offset) : next.text)
    block = next
  }
  return texts.join('')
}

/** What stands between two neighbouring texts: a line feed inside tables, code and tight lists, else a blank line. */
function getTextSeparator(previous: Content, next: Content): string {
  const container = commonContainer(previous, next)
  if (!container) return '\n\n'
  if (isList(container)) return isLoose(container) ? '\n\n' : '\n'
  return /^(?:code-block|table)/.test(container.blockName) ? '\n' : '\n\n'
}

function commonContainer(previous: Content, next: Content): Parent | null {
  let container = previous.parent
  while (container && !isInside(next, container)) container = container.parent
  return container?.blockName.endsWith('list-item') ? container.parent : container
}

function isInside({ parent }: TreeNode, holder: Parent): boolean {
  return parent !== null && (parent === holder || isInside(parent, holder))
}

/** The source of selected cells: tabs between those of a row, line feeds between rows. */
export const getCellText = ({ table, range }: TableSelectionContext): string =>
  cellsIn(table, range)
    .map((cells) => cells.map(({ firstChild }) => firstChild?.text ?? '').join('\t'))
    .join('\n')

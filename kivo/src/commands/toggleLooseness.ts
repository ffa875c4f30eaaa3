import { isListBlock, type ListBlock } from '../block/base/listBlock'
import { isListItem } from '../block/base/nodeKinds'
import { markerOf } from '../block/commonMark/listRecords'
import type { Engine } from '../engine'
import { blockAroundSelection } from './selectedBlocks'

/** Puts blank lines between the items of the list at the caret, or takes them away. */
export function toggleLooseness(kivo: Engine): void {
  const list = outermostList(blockAroundSelection(kivo, isListBlock))
  if (!list) return
  const loose = !list.meta.loose
  for (const member of [list, ...neighbours(list, 'prev'), ...neighbours(list, 'next')]) {
    const before = member.meta.loose
    if (before === loose) continue
    member.setLoose(loose)
    kivo.editor.transactions.replaceOperation([...member.path, 'meta', 'loose'], before, loose)
  }
}

/** The list that holds `list` in one of its items, and so on up. */
function outermostList(list: ListBlock | null): ListBlock | null {
  const outer = isListItem(list?.parent ?? null) ? (list?.parent?.parent ?? null) : null
  return isListBlock(outer) ? outermostList(outer) : list
}

/** The lists on one side that Markdown takes for the same. */
function neighbours(list: ListBlock, direction: 'prev' | 'next'): ListBlock[] {
  const found: ListBlock[] = []
  const marker = markerOf(list)
  for (let node = list[direction]; isListBlock(node) && markerOf(node) === marker; node = node[direction])
    found.push(node)
  return found
}

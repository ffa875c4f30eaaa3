import { groupsInWindow, type Kivo } from 'kivo'
import { holdPlace } from '../../util/caret'

/**
 * Keeps the first block in view where it stands while `rebuild` makes all blocks anew. The scroll position alone would
 * not do: the heights of the new blocks above the view are guesses.
 */
export function keepPlace({ domNode: container, editor }: Kivo, rebuild: () => void): void {
  const viewTop = () => container.getBoundingClientRect().top
  const reachesView = (element: Element) => element.getBoundingClientRect().bottom > viewTop()
  const placeOf = (element: Element) => element.getBoundingClientRect().top - viewTop()
  const blocks = () => [...container.querySelectorAll('.pk-group > *')]

  const page = editor.scrollPage?.domNode
  const group = page && container.scrollTop > 0 && groupsInWindow(page).find(reachesView)
  const first = group && [...group.children].find(reachesView)
  if (!first) {
    rebuild()
    return
  }
  const place = placeOf(first)
  const index = blocks().indexOf(first)
  const record = editor.shownState[index]
  rebuild()
  // Another syntax may read the text above as more blocks, or fewer.
  const moved = record ? editor.shownState.indexOf(record) : -1
  const rebuilt = blocks()[moved < 0 ? index : moved]
  void holdPlace(container, place, () => (rebuilt?.isConnected ? placeOf(rebuilt) : null))
}

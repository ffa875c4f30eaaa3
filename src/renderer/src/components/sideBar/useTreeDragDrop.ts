/*
 * Turns the browser's drag events on tree rows into one move request to the main process. A drag
 * keeps its row in `source`; hovering derives from it the folder that would take the row, and with
 * it the drop effect, the delayed unfolding and the scrolling at the edges. A drop works out the
 * folder anew, clears the drag and then sends the request. From there `movingSource` in the
 * project store marks the tree as busy until the answer has been handled, and meanwhile clicks and
 * some keys are swallowed.
 */
import { computed, onScopeDispose, type Ref, shallowRef, watch } from 'vue'
import type { SidebarMove } from '#common/channels/project'
import { containsPath } from '#common/filesystem/paths'
import { t } from '../../i18n'
import { request } from '../../messages'
import { notification } from '../../notification'
import { useProjectStore } from '../../store/project'
import { reportFailure } from '../../store/project/fileActions'

const ROW_SELECTOR = '[data-tree-path]'
const DRAG_TYPE = 'application/x-quirelle-tree-item'
const EXPAND_DELAY_MS = 700
const SCROLL_EDGE_PX = 32
const SCROLL_STEP_PX = 8
/** The keys that would rename or trash. */
const BLOCKED_KEYS = ['F2', 'Enter', 'Delete', 'Backspace']

interface Row {
  readonly pathname: string
  readonly rootKey: string
  readonly isDirectory: boolean
  readonly isDraggable: boolean
  readonly label: Element | null
}

/**
 * Moves a row into a folder of its root by dragging. The page only proposes: the main process checks, asks the user and
 * moves. Drags that began elsewhere are left alone, and one that began here can be dropped nowhere else.
 */
export function useTreeDragDrop(
  container: Readonly<Ref<HTMLElement | null>>,
  reveal: (moved: string) => void,
) {
  const project = useProjectStore()
  const source = shallowRef<Row | null>(null)
  /** The folder that would take the drop. */
  const targetPath = shallowRef<string | null>(null)
  const busy = computed(() => project.movingSource !== null)
  const mounted = new AbortController()
  let expandTimer: ReturnType<typeof setTimeout> | undefined
  // Zero means that no frame is pending; `hover` relies on it to start a single loop.
  let scrollFrame = 0
  let pointerY = 0

  const isInTree = (target: EventTarget | null) => target instanceof Node && container.value?.contains(target)

  /** A file stands for its folder. */
  function validTarget(event: DragEvent): string | null {
    const row = rowAt(event)
    // Rows of another root never take the drop, nor does empty space, where `row` is null.
    if (!source.value || row?.rootKey !== source.value.rootKey) return null
    const folder = row.isDirectory ? row.pathname : path.dirname(row.pathname)
    const { pathname } = source.value
    // With /r/a/x.md dragged, the row /r/b/y.md gives /r/b, while /r/a/z.md gives null because the
    // file is in /r/a already. A folder cannot go into what it contains either.
    return containsPath(path, pathname, folder) || folder === path.dirname(pathname) ? null : folder
  }

  function start(event: DragEvent): void {
    const row = rowAt(event)
    const isReady = project.availableRoots.some(({ key }) => key === row?.rootKey)
    if (busy.value || project.isEditingName || !row?.isDraggable || !isReady || !event.dataTransfer) {
      event.preventDefault()
      return
    }
    // Clears what an earlier drag may have left. It has to come before the assignment, since it
    // empties `source`.
    end()
    source.value = row
    // The drop reads `source`, not this data. A type of its own, in place of plain text, gives
    // text fields nothing to insert.
    event.dataTransfer.setData(DRAG_TYPE, row.pathname)
    event.dataTransfer.effectAllowed = 'move'
    // The whole row would hide the folder under the pointer.
    if (row.label) event.dataTransfer.setDragImage(row.label, -16, -8)
    event.stopPropagation()
  }

  function hover(event: DragEvent): void {
    if (!source.value) return
    // Cancelling the event is what tells the browser that a drop is possible here; the effect
    // "none" below takes that back for a row that cannot take it.
    swallow(event)
    pointerY = event.clientY
    scrollFrame ||= requestAnimationFrame(scrollAtEdge)
    const folder = validTarget(event)
    if (event.dataTransfer) event.dataTransfer.dropEffect = folder ? 'move' : 'none'
    aimAt(folder)
  }

  function aimAt(folder: string | null): void {
    // "dragover" repeats even while the pointer rests. Restarting the timer each time would keep
    // the folder from ever unfolding.
    if (folder === targetPath.value) return
    clearTimeout(expandTimer)
    targetPath.value = folder
    if (!folder) return
    expandTimer = setTimeout(() => {
      // Looked up only when the delay is over, as the tree may have changed meanwhile.
      const node = project.FIND_TREE_NODE(folder)
      if (node?.isDirectory) project.SET_FOLDER_COLLAPSED(node, false)
    }, EXPAND_DELAY_MS)
  }

  function scrollAtEdge(): void {
    scrollFrame = 0
    if (!container.value) return
    const { top, bottom } = container.value.getBoundingClientRect()
    // In a container from 100 to 500, a pointer at 120 scrolls up, one at 480 scrolls down, and
    // one at 300 ends the loop until the next "dragover".
    const direction = pointerY < top + SCROLL_EDGE_PX ? -1 : Number(pointerY > bottom - SCROLL_EDGE_PX)
    if (direction === 0) return
    container.value.scrollTop += direction * SCROLL_STEP_PX
    scrollFrame = requestAnimationFrame(scrollAtEdge)
  }

  function leave(): void {
    aimAt(null)
    cancelAnimationFrame(scrollFrame)
    scrollFrame = 0
  }

  function end(): void {
    leave()
    source.value = null
  }

  function drop(event: DragEvent): void {
    if (!source.value) return
    swallow(event)
    // Both this and `validTarget` need `source`, so they come before `end`.
    const { rootKey, pathname } = source.value
    const targetDirectory = validTarget(event)
    end()
    if (targetDirectory && !busy.value) void move({ rootKey, source: pathname, targetDirectory })
  }

  async function move(proposal: SidebarMove): Promise<void> {
    project.movingSource = proposal.source
    try {
      const result = await request('lv::project-move-item', proposal)
      if (result.status === 'failed') {
        reportFailure('sideBar.move.title', result.message)
        // The tree may have shown what is not on the disk.
        await request('lv::project-retry-root', proposal.rootKey)
      } else if (result.status === 'moved' && !mounted.signal.aborted) {
        // Skipped once the component is gone. A status other than "failed" or "moved" ends without
        // a message.
        reveal(result.destination)
        const message = t('sideBar.move.completed')
        void notification.notify({ type: 'primary', title: t('sideBar.move.title'), message })
      }
    } catch (error) {
      reportFailure('sideBar.move.title', error)
    } finally {
      // Also reached after a rejected request; otherwise the tree would stay busy.
      project.movingSource = null
    }
  }

  function guardOutsideTree(event: DragEvent): void {
    if (!source.value || isInTree(event.target)) return
    swallow(event)
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    // A mere "dragover" outside keeps `source`, because the pointer may still come back to the
    // tree.
    if (event.type === 'drop') end()
    else leave()
  }

  function guardWhileBusy(event: Event): void {
    // Pointer events are all stopped, but of the keys only the listed ones: F2 is swallowed,
    // ArrowDown gets through.
    if (busy.value && (!(event instanceof KeyboardEvent) || BLOCKED_KEYS.includes(event.key))) swallow(event)
  }

  const { signal } = mounted
  // Capturing lets the guards run before the handlers of the rows and of other elements further
  // down.
  const first = { signal, capture: true }
  document.addEventListener('dragover', guardOutsideTree, first)
  document.addEventListener('drop', guardOutsideTree, first)
  document.addEventListener('dragend', end, first)
  // Not immediate: the container has to be set after this call for its listeners to be added.
  watch(container, (tree) => {
    tree?.addEventListener('dragstart', start, { signal })
    // A row takes a drop only from its first "dragover" on, unless it accepts the entering too.
    tree?.addEventListener('dragenter', hover, { signal })
    tree?.addEventListener('dragover', hover, { signal })
    tree?.addEventListener('drop', drop, { signal })
    // Crossing from one row to the next also sends "dragleave"; only a pointer that leaves the
    // tree clears the target.
    tree?.addEventListener('dragleave', (event) => isInTree(event.relatedTarget) || leave(), { signal })
    for (const name of ['click', 'dblclick', 'contextmenu', 'keydown']) {
      tree?.addEventListener(name, guardWhileBusy, first)
    }
  })
  onScopeDispose(() => {
    mounted.abort()
    // The abort removes listeners only; the timer and the frame are stopped here.
    end()
  })

  return { busy, draggedPath: computed(() => source.value?.pathname), targetPath }
}

function rowAt({ target }: Event): Row | null {
  const element = target instanceof Element ? target.closest<HTMLElement>(ROW_SELECTOR) : null
  const { treePath, treeRoot, treeDirectory } = element?.dataset ?? {}
  if (!element || !treePath || !treeRoot) return null
  const isDirectory = treeDirectory === 'true'
  const { draggable: isDraggable, lastElementChild: label } = element
  return { pathname: treePath, rootKey: treeRoot, isDirectory, isDraggable, label }
}

function swallow(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

import { computed, nextTick, onMounted, watch } from 'vue'
import { subscribe } from '../../bus'
import { useEditorStore } from '../../store/editor'
import { useLayoutStore } from '../../store/layout'
import { usePreferencesStore } from '../../store/preferences'
import { type ProjectTreeNode, useProjectStore } from '../../store/project'

interface RevealRequest {
  readonly pathname: string
  readonly select: boolean
  /** The request holds as long as this document is the current one. */
  readonly documentId: string | undefined
}

/**
 * Keeps the current document's row in view, or the row that was asked for last. A path that is not in the tree yet is
 * revealed when the watcher reports it.
 */
export function useTreeReveal(scrollTo: (node: ProjectTreeNode) => void) {
  const editor = useEditorStore()
  const layout = useLayoutStore()
  const preferences = usePreferencesStore()
  const project = useProjectStore()
  const isShown = computed(() => layout.showSideBar && layout.rightColumn === 'files')
  let requested: RevealRequest | null = null
  let revealCount = 0

  /** Regardless of the preference, and also in a folded root. */
  function revealPath(pathname: string, select = false): void {
    requested = { pathname, select, documentId: editor.currentFile?.id }
    void reveal(pathname, requested)
  }

  function revealByItself(): void {
    // Neither what is moving nor a name that is being typed may be scrolled away.
    if (project.movingSource || project.isEditingName) return
    if (requested?.documentId !== editor.currentFile?.id) requested = null
    if (requested) void reveal(requested.pathname, requested)
    else if (preferences.autoRevealInSidebar && !project.restoringSession) {
      void reveal(editor.currentFile?.pathname ?? '', null)
    }
  }

  async function reveal(pathname: string, request: RevealRequest | null): Promise<void> {
    const own = ++revealCount
    const root = project.FIND_ROOT(pathname)
    const node = root?.status === 'ready' ? project.FIND_TREE_NODE(pathname) : undefined
    if (!root || !node) return
    if (request) project.SET_FOLDER_COLLAPSED(root.tree, false)
    if (root.tree.isCollapsed || !isShown.value) return
    project.REVEAL_PATH(pathname)
    if (request?.select) project.CHANGE_ACTIVE_ITEM(node)
    await nextTick()
    if (own === revealCount && (request || !project.movingSource)) scrollTo(node)
  }

  subscribe('SIDEBAR::reveal-path', revealPath)
  onMounted(revealByItself)
  watch(
    [
      () => project.treeVersion,
      () => editor.currentFile?.pathname,
      () => project.movingSource,
      () => preferences.autoRevealInSidebar,
      isShown,
    ],
    revealByItself,
    { flush: 'post' },
  )

  return {
    revealPath,
    /** The user has taken over. */
    cancelReveal() {
      revealCount += 1
      requested = null
    },
  }
}

interface RowInView {
  readonly rowTopInContent: number
  readonly rowHeight: number
  readonly viewportHeight: number
  readonly scrollHeight: number
  readonly scrollTop: number
}

/** The offset that brings a row to the middle; null when it can be seen whole as it is. */
export function computeRevealScrollTop(view: RowInView): number | null {
  const { rowTopInContent: top, rowHeight, viewportHeight, scrollHeight, scrollTop } = view
  const isFullyVisible = top >= scrollTop && top + rowHeight <= scrollTop + viewportHeight
  if (viewportHeight <= 0 || isFullyVisible) return null
  return Math.max(0, Math.min(top + (rowHeight - viewportHeight) / 2, scrollHeight - viewportHeight))
}

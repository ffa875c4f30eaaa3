import { computed, nextTick, onMounted, watch } from 'vue'
import { subscribe } from '../../bus'
import { useEditorStore } from '../../store/editor'
import { useLayoutStore } from '../../store/layout'
import { usePreferencesStore } from '../../store/preferences'
import { type ProjectTreeNode, useProjectStore } from '../../store/project'

interface AwaitedRow {
  readonly pathname: string
  readonly select: boolean
  /** Somebody asked for it: regardless of the preference, and also in a folded root. */
  readonly isRequested: boolean
  /** A request holds as long as this document is the current one. */
  readonly documentId: string | undefined
}

/**
 * Brings a row into view: that of the document that has become the current one, or one that was asked for. A path that is
 * not in the tree yet is awaited until the watcher reports it. Other changes of the tree leave folds and scrolling alone.
 */
export function useTreeReveal(scrollTo: (node: ProjectTreeNode) => void) {
  const editor = useEditorStore()
  const layout = useLayoutStore()
  const preferences = usePreferencesStore()
  const project = useProjectStore()
  const isShown = computed(() => layout.showSideBar && layout.rightColumn === 'files')
  let awaited: AwaitedRow | null = null
  let revealCount = 0

  function revealPath(pathname: string, select = false): void {
    awaited = { pathname, select, isRequested: true, documentId: editor.currentFile?.id }
    void revealAwaited()
  }

  function revealCurrent(): void {
    const { id: documentId, pathname = '' } = editor.currentFile ?? {}
    if (!awaited?.isRequested || awaited.documentId !== documentId) {
      const isWanted = preferences.autoRevealInSidebar && !project.restoringSession
      awaited = isWanted ? { pathname, select: false, isRequested: false, documentId } : null
    }
    void revealAwaited()
  }

  async function revealAwaited(): Promise<void> {
    // Neither what is moving nor a name that is being typed may be scrolled away.
    if (!awaited || !isShown.value || project.isEditingName) return
    const { pathname, select, isRequested } = awaited
    if (project.movingSource && !isRequested) return
    const root = project.FIND_ROOT(pathname)
    const node = root?.status === 'ready' ? project.FIND_TREE_NODE(pathname) : undefined
    if (!root || !node) return
    awaited = null
    const own = ++revealCount
    if (isRequested) project.SET_FOLDER_COLLAPSED(root.tree, false)
    if (root.tree.isCollapsed) return
    project.REVEAL_PATH(pathname)
    if (select) project.CHANGE_ACTIVE_ITEM(node)
    await nextTick()
    if (own === revealCount && (isRequested || !project.movingSource)) scrollTo(node)
  }

  subscribe('SIDEBAR::reveal-path', revealPath)
  onMounted(revealCurrent)
  watch([() => editor.currentFile?.pathname, () => preferences.autoRevealInSidebar, isShown], revealCurrent, {
    flush: 'post',
  })
  watch([() => project.treeVersion, () => project.movingSource, () => project.isEditingName], revealAwaited, {
    flush: 'post',
  })

  return {
    revealPath,
    /** The user has taken over. */
    cancelReveal() {
      revealCount += 1
      if (awaited?.isRequested) awaited = null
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

import { computed, ref, shallowRef, watch } from 'vue'
import type { ProjectViewState, WorkspaceDescriptor } from '#common/applicationState/records'
import { containsPath } from '#common/filesystem/paths'
import type { TreeRecord } from '#common/filesystem/watchRecords'
import type { ProjectRoot } from '#common/types/projectRoots'
import { usePreferencesStore } from '../preferences'
import { scheduleWindowCheckpoint } from '../sessionActions'
import { Folds, safeFolds } from './folds'
import {
  applyRecords,
  createProjectRoot,
  findAncestors,
  findTreeNode,
  makeFileComparator,
  type ProjectTreeFolder,
  type ProjectTreeNode,
  resortTree,
} from './treeCtrl'

export interface ProjectRootEntry extends ProjectRoot {
  /** Not reactive: whoever derives something from it reads `treeVersion` too. */
  readonly tree: ProjectTreeFolder
  readonly folds: Folds
  /** The folder has been listed whole, by this watch or an earlier one. */
  readonly wasReady: boolean
}

const isWithinRoot = (root: string, pathname: string) => pathname !== '' && containsPath(path, root, pathname)

/** The window's folders with their trees, and where a path is in them. */
export function createRoots() {
  const preferences = usePreferencesStore()
  const roots = shallowRef<readonly ProjectRootEntry[]>([])
  /** Raised when what a tree holds has changed. */
  const treeVersion = ref(0)
  /** Raised when a folder was folded or unfolded. */
  const foldVersion = ref(0)
  /** The stored folds stand: the current document is not revealed until the user turns to another one. */
  const restoringSession = ref(false)

  const fileOrder = computed(() => makeFileComparator(preferences.fileSortBy, preferences.fileSortOrder))
  // At once: the next record is placed by a search that takes the new order for granted.
  watch(
    fileOrder,
    (compare) => {
      for (const { tree } of roots.value) resortTree(tree, compare)
      treeVersion.value += 1
    },
    { flush: 'sync' },
  )

  /** A root keeps its tree as long as it keeps its watch, and its folds beyond that. */
  function setRoots(list: readonly ProjectRoot[]): void {
    roots.value = list.map((root) => {
      const old = roots.value.find(({ key }) => key === root.key)
      const isReady = root.status === 'ready'
      const { tree, folds } = old?.watchToken === root.watchToken ? old : plant(root, old)
      if (isReady) folds.restoring = false
      return { ...root, tree, folds, wasReady: isReady || Boolean(old?.wasReady) }
    })
    treeVersion.value += 1
  }

  function plant(root: ProjectRoot, old: ProjectRootEntry | undefined) {
    const tree = createProjectRoot(root.pathname)
    const remembered =
      old?.wasReady || old?.folds.restoring ? old.folds.collect(old.status === 'ready') : null
    return { tree, folds: new Folds(tree, remembered) }
  }

  function updateRoot({ tree, folds }: ProjectRootEntry, records: readonly TreeRecord[]): void {
    folds.adopt(applyRecords(tree, records, fileOrder.value))
    treeVersion.value += 1
  }

  function FIND_ROOT(pathname: string): ProjectRootEntry | undefined {
    return roots.value.find(
      (root) => isWithinRoot(root.pathname, pathname) || isWithinRoot(root.key, pathname),
    )
  }

  /** The root of a path, as that path spells it: by the name under which it was opened, or by its real place. */
  function ROOT_BASE(pathname: string): string | undefined {
    const root = FIND_ROOT(pathname)
    return root && (isWithinRoot(root.pathname, pathname) ? root.pathname : root.key)
  }

  /** The path as the tree spells it. */
  function TREE_PATH(pathname: string): string {
    const root = FIND_ROOT(pathname)
    if (!root || isWithinRoot(root.pathname, pathname)) return pathname
    return path.join(root.pathname, path.relative(root.key, pathname))
  }

  function FIND_TREE_NODE(pathname: string): ProjectTreeNode | undefined {
    const root = FIND_ROOT(pathname)
    return root && findTreeNode(root.tree, TREE_PATH(pathname))
  }

  function ROOT_LABEL({ tree }: ProjectRootEntry): string {
    const isAmbiguous = roots.value.filter((root) => root.tree.name === tree.name).length > 1
    return isAmbiguous ? `${tree.name} — ${path.dirname(tree.pathname)}` : tree.name
  }

  function FILE_LABEL(pathname: string): string {
    const root = FIND_ROOT(pathname)
    return root ? `${ROOT_LABEL(root)} / ${path.relative(root.pathname, TREE_PATH(pathname))}` : pathname
  }

  function SET_FOLDER_COLLAPSED(folder: ProjectTreeFolder, isCollapsed: boolean): void {
    if (folder.isCollapsed === isCollapsed) return
    FIND_ROOT(folder.pathname)?.folds.set(folder, isCollapsed)
    foldVersion.value += 1
    scheduleWindowCheckpoint()
  }

  /** Unfolds the folders between a path and its root. False when no tree holds the path. */
  function REVEAL_PATH(pathname: string): boolean {
    const root = FIND_ROOT(pathname)
    const ancestors = root && findAncestors(root.tree, TREE_PATH(pathname))
    for (const folder of ancestors ?? []) SET_FOLDER_COLLAPSED(folder, false)
    return Boolean(ancestors)
  }

  /** Every checkpoint asks for them, and typing changes none. */
  const capturedFolds = computed(() => {
    void [treeVersion.value, foldVersion.value]
    return new Map(roots.value.map((root) => [root, root.folds.capture(root.status !== 'unavailable')]))
  })

  function CAPTURE_PROJECT_VIEW(workspace: WorkspaceDescriptor | null): ProjectViewState {
    return {
      roots: (workspace?.roots ?? []).map((descriptor) => {
        const root = roots.value.find((entry) => describes(descriptor, entry))
        return { rootId: descriptor.id, collapsedPaths: (root && capturedFolds.value.get(root)) ?? [] }
      }),
    }
  }

  function RESTORE_PROJECT_VIEW(workspace: WorkspaceDescriptor | null, state: ProjectViewState): void {
    restoringSession.value = false
    roots.value = roots.value.map((root) => {
      const id = workspace?.roots.find((descriptor) => describes(descriptor, root))?.id
      const stored = state.roots.find(({ rootId }) => rootId === id)
      if (stored) restoringSession.value = true
      return { ...root, folds: new Folds(root.tree, stored ? safeFolds(stored.collapsedPaths) : null) }
    })
    treeVersion.value += 1
  }

  return {
    roots,
    availableRoots: computed(() => roots.value.filter(({ status }) => status === 'ready')),
    treeVersion,
    foldVersion,
    restoringSession,
    setRoots,
    updateRoot,
    FIND_ROOT,
    ROOT_BASE,
    TREE_PATH,
    FIND_TREE_NODE,
    ROOT_LABEL,
    FILE_LABEL,
    SET_FOLDER_COLLAPSED,
    REVEAL_PATH,
    CAPTURE_PROJECT_VIEW,
    RESTORE_PROJECT_VIEW,
  }
}

function describes({ location }: WorkspaceDescriptor['roots'][number], root: ProjectRoot): boolean {
  const isSame = (a: string, b: string) => path.normalize(a) === path.normalize(b)
  return isSame(root.key, location.canonicalPath) || isSame(root.pathname, location.path)
}

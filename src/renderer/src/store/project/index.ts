/*
 * Keeps the side bar's folders in step with the main process. Numbered snapshots replace the list
 * of roots, and batches of watcher records change the tree of a single root. The trees, folds and
 * path lookups come from createRoots and the file commands from createFileActions, which shares
 * the selection held here. Requests to focus or reveal something go out over the bus after a tick.
 */
import { defineStore } from 'pinia'
import { computed, nextTick, onScopeDispose, shallowRef } from 'vue'
import type { TreeUpdate } from '#common/filesystem/watchRecords'
import type { MessageKey } from '#common/i18n'
import type { ProjectRootsSnapshot } from '#common/types/projectRoots'
import { emitter, subscribe } from '../../bus'
import { t } from '../../i18n'
import { send } from '../../messages'
import { notification } from '../../notification'
import { together } from '../../util'
import { isDialogInUse } from '../../util/openDialogs'
import { useEditorStore } from '../editor'
import { useLayoutStore } from '../layout'
import { scheduleWindowCheckpoint } from '../sessionActions'
import { createFileActions } from './fileActions'
import { createRoots } from './roots'
import type { ProjectTreeNode } from './treeCtrl'

export type { ProjectRootEntry } from './roots'
export type { ProjectTreeFolder, ProjectTreeNode } from './treeCtrl'

/** The folders in the window's side bar. The main process owns their list, and its watchers fill their trees. */
export const useProjectStore = defineStore('project', () => {
  const editor = useEditorStore()
  const layout = useLayoutStore()
  /** The selected root, folder or file. It is known by its path: its node may have left the tree since. */
  const activeItem = shallowRef<ProjectTreeNode | null>(null)
  // These two are held back from the spread below, so that callers go through APPLY_ROOTS and
  // updateTree, which check the revision and the watch first.
  const { setRoots, updateRoot, ...trees } = createRoots()
  const { listenForFileActions, ...fileActions } = createFileActions(activeItem)
  const { roots, FIND_ROOT } = trees
  let revision = 0

  /** The tree of the current document; without a document, the only tree there is. */
  const projectTree = computed(() => {
    // A document outside every folder gives null, even when there is just one root.
    if (editor.currentFile) return FIND_ROOT(editor.currentFile.pathname)?.tree ?? null
    const [first, second] = roots.value
    return first && !second ? first.tree : null
  })

  function APPLY_ROOTS(snapshot: ProjectRootsSnapshot): void {
    // After revision 5, another 5 or a late 4 changes nothing.
    if (snapshot.revision <= revision) return
    revision = snapshot.revision
    const { reason, targetKey } = snapshot
    // Looked up before setRoots, because a removed root is missing from the new list. Of a, b, c,
    // removing b gives index 1, where c stands afterwards; removing c gives 2, which is empty
    // then, so the last root, b, gets the focus.
    const formerIndex = roots.value.findIndex(({ key }) => key === targetKey)
    setRoots(snapshot.roots)
    if (activeItem.value && !FIND_ROOT(activeItem.value.pathname)) activeItem.value = null
    if (reason === 'restore') {
      // Holds until RESTORE_PROJECT_VIEW has looked for stored folds. The early return schedules
      // no checkpoint while those folds are still to come.
      trees.restoringSession.value = true
      return
    }
    if (reason === 'replace' || reason === 'remove') fileActions.CLEAR_NAME_INPUT_STATE()
    if (reason === 'remove') {
      focusRoot((roots.value[formerIndex] ?? roots.value.at(-1))?.key)
    } else if (reason !== 'status') {
      // Schedules nothing itself, since the checkpoint at the end covers this change too.
      SHOW_FILES(false)
      focusRoot(targetKey)
    }
    if (reason === 'reveal') inform('commands.file.addFolder', 'sideBar.tree.folderAlreadyAdded')
    scheduleWindowCheckpoint()
  }

  function updateTree({ rootKey, watchToken, records }: TreeUpdate): void {
    // The key alone is not enough: a root that is watched anew keeps its key but gets a new tree,
    // and late records of the former watch must not enter it.
    const root = roots.value.find((entry) => entry.key === rootKey && entry.watchToken === watchToken)
    if (root) updateRoot(root, records)
  }

  function SHOW_FILES(schedule = true): void {
    layout.SET_LAYOUT({ showSideBar: true, rightColumn: 'files' })
    if (schedule) scheduleWindowCheckpoint()
  }

  function REVEAL_FILE_IN_SIDE_BAR(pathname = editor.currentFile?.pathname): void {
    if (!pathname) return
    if (FIND_ROOT(pathname)) {
      SHOW_FILES(false)
      // The tick lets Vue render the side bar that was just switched on.
      void nextTick().then(() => emitter.emit('SIDEBAR::reveal-path', pathname))
    } else {
      inform('sideBar.icons.files', 'sideBar.tree.fileOutsideFolders')
    }
  }

  let stopActions: (() => void) | null = null
  onScopeDispose(() => stopActions?.())

  /** However often it is called, an action is done once. */
  function LISTEN_FOR_SIDEBAR_CONTEXT_MENU(): () => void {
    stopActions ??= together([
      listenForFileActions(),
      subscribe('SIDEBAR::reveal-file', REVEAL_FILE_IN_SIDE_BAR),
      () => {
        // Without this, a later call would get the spent stop function back and subscribe to
        // nothing.
        stopActions = null
      },
    ])
    return stopActions
  }

  return {
    ...trees,
    ...fileActions,
    activeItem,
    projectTree,
    APPLY_ROOTS,
    SHOW_FILES,
    REVEAL_FILE_IN_SIDE_BAR,
    LISTEN_FOR_SIDEBAR_CONTEXT_MENU,
    LISTEN_FOR_LOAD_PROJECT: () => subscribe('lv::project-roots-changed', APPLY_ROOTS),
    LISTEN_FOR_UPDATE_PROJECT: () => subscribe('lv::update-object-tree', updateTree),
    ASK_FOR_OPEN_PROJECT: () => send('lv::cmd-add-folder'),
    OPEN_SETTING_WINDOW: () => send('lv::open-setting-window'),

    CHANGE_ACTIVE_ITEM(node: ProjectTreeNode | null) {
      activeItem.value = node
    },
  }
})

/** Not from an open dialog: a key that is pressed just then would go into the document behind it. */
function focusRoot(key: string | undefined): void {
  // The dialog is looked for after the tick, so one that has closed by then no longer holds the
  // focus back.
  void nextTick().then(() => isDialogInUse() || emitter.emit('SIDEBAR::focus-root', key))
}

function inform(titleKey: MessageKey, messageKey: MessageKey): void {
  void notification.notify({ title: t(titleKey), type: 'info', message: t(messageKey) })
}

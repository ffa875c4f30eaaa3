/*
 * Builds the menu of a tab from the state that the tab has when the menu opens. Clicks come later,
 * so actions on the tab look it up again by its id, while those that close saved or all tabs go
 * straight to the store.
 */
import type { KeyIn } from '#common/i18n'
import { emitter } from '../bus'
import { t } from '../i18n'
import { type IFileState, useEditorStore } from '../store/editor'
import { popupContextMenu, SEPARATOR } from './popupMenu'

/** The menu of one tab, which need not be the current one. */
export function showContextMenu(
  { clientX, clientY }: MouseEvent,
  { id: tabId }: Pick<IFileState, 'id'>,
): void {
  const editor = useEditorStore()
  const tab = editor.findTab(tabId)
  if (!tab) return
  const { modeChanging, pathname, readOnly } = tab

  // Takes the label's key apart from the id, since the two can differ, as with `closeOtherTabs`
  // and `closeOthers`.
  const item = (id: string, label: KeyIn<'contextMenu.tabs'>, click: () => void, enabled = true) => ({
    id,
    label: t(`contextMenu.tabs.${label}`),
    click,
    enabled,
  })
  /** The tab may have been closed while the menu was open. */
  const onTab = (action: (tab: IFileState) => unknown) => () => {
    // Passes on the tab as it is at the click, so a path that has changed since the opening is the
    // one that gets copied.
    const found = editor.findTab(tabId)
    if (found) action(found)
  }
  // Without a path there is nothing to rename, copy or show, so the item is greyed out.
  const fileItem = (id: string, label: KeyIn<'contextMenu.tabs'>, action: (tab: IFileState) => unknown) =>
    item(id, label, onTab(action), pathname !== '')

  popupContextMenu(
    [
      {
        label: t(readOnly ? 'readingMode.unlock' : 'readingMode.lock'),
        enabled: !modeChanging,
        // Uses the value from the opening, so the click does what the label said even if the mode
        // has changed since.
        click: () => void editor.SET_READ_ONLY(tabId, !readOnly),
      },
      SEPARATOR,
      item('closeThisTab', 'close', onTab(editor.CLOSE_TAB)),
      item('closeOtherTabs', 'closeOthers', onTab(editor.CLOSE_OTHER_TABS)),
      item('closeSavedTabs', 'closeSavedTabs', () => editor.CLOSE_SAVED_TABS()),
      item('closeAllTabs', 'closeAllTabs', () => editor.CLOSE_ALL_TABS()),
      SEPARATOR,
      fileItem('renameFile', 'rename', editor.RENAME_FILE),
      fileItem('copyPath', 'copyPath', (file) => desktopBridge.clipboard.writeText(file.pathname)),
      fileItem('showInFolder', 'showInFolder', (file) => desktopBridge.shell.showItemInFolder(file.pathname)),
      fileItem('showInSideBar', 'showInSideBar', () => emitter.emit('SIDEBAR::reveal-file', pathname)),
    ],
    { x: clientX, y: clientY },
  )
}

import { defineStore } from 'pinia'
import { emitter } from '../../bus'
import { listen } from '../../messages'
import { createDiskChanges } from './diskChanges'
import { createTabNotices } from './notices'
import { createOutline } from './outline'
import { createSaving } from './saving'
import { createSideBarOpens } from './sideBarOpens'
import { createTabs } from './tabs'

export {
  createDocumentState,
  getOptionsFromState,
  type IFileState,
  type TabNotification,
} from './documentState'

/**
 * The documents of the window. Tabs come and go as the main process opens and ends documents: the store asks for it and
 * never does it by itself.
 */
export const useEditorStore = defineStore('editor', () => {
  const tabs = createTabs()
  const sideBarOpens = createSideBarOpens(tabs)
  const saving = createSaving(tabs)
  const notices = createTabNotices(tabs)
  const diskChanges = createDiskChanges(tabs, saving, notices)

  /** The main process was asked for a file that is a tab already. */
  function SWITCH_TAB_BY_FILEPATH(
    pathname: string,
    { readOnly = false, anchor, requestId }: { readOnly?: boolean; anchor?: string; requestId?: number } = {},
  ): void {
    const tab = tabs.tabs.value.find((open) => open.pathname === pathname)
    if (requestId !== undefined) sideBarOpens.SETTLE_SIDEBAR_OPEN()
    if (!tab) {
      console.warn('Cannot find tab with pathname:', pathname)
      return
    }
    tabs.UPDATE_CURRENT_FILE(tab)
    if (readOnly && !tab.readOnly) emitter.emit('toggle-read-only')
    focusAfterOpening(pathname)
    if (anchor) emitter.emit('scroll-to-anchor', anchor)
  }

  /** The focus goes where the one who opened the file wanted it. */
  function focusAfterOpening(pathname: string): void {
    const isWanted = sideBarOpens.TAKE_OPEN_INTENT(pathname)
    if (isWanted !== null) emitter.emit(isWanted ? 'editor-focus' : 'SIDEBAR::focus-tree')
  }

  return {
    ...tabs,
    ...sideBarOpens,
    ...saving,
    ...notices,
    ...diskChanges,
    ...createOutline(),
    SWITCH_TAB_BY_FILEPATH,
    focusAfterOpening,

    LISTEN_FOR_SAVE() {
      const save = () => void saving.FILE_SAVE()
      listen('lv::editor-ask-file-save', save)
      emitter.on('lv::editor-ask-file-save', save)
    },

    LISTEN_FOR_SAVE_AS() {
      listen('lv::editor-ask-file-save-as', saving.FILE_SAVE_AS)
      emitter.on('lv::editor-ask-file-save-as', saving.FILE_SAVE_AS)
    },

    LISTEN_FOR_NEW_TAB() {
      listen('lv::new-untitled-tab', (selected, markdown) => tabs.NEW_UNTITLED_TAB({ selected, markdown }))
      emitter.on('lv::new-untitled-tab', tabs.NEW_UNTITLED_TAB)
    },

    LISTEN_FOR_CLOSE_TAB() {
      const close = () => tabs.CLOSE_TAB()
      listen('lv::editor-close-tab', close)
      emitter.on('lv::editor-close-tab', close)
    },

    LISTEN_FOR_TAB_CYCLE() {
      for (const [name, forward] of [
        ['lv::tabs-cycle-left', false],
        ['lv::tabs-cycle-right', true],
      ] as const) {
        const cycle = () => tabs.CYCLE_TABS(forward)
        listen(name, cycle)
        emitter.on(name, cycle)
      }
    },

    LISTEN_FOR_SWITCH_TABS() {
      listen('lv::switch-tab-by-index', tabs.SWITCH_TAB_BY_INDEX)
      listen('lv::switch-tab-by-file_path', SWITCH_TAB_BY_FILEPATH)
    },
  }
})

import { defineStore } from 'pinia'
import { nextTick } from 'vue'
import type { OpenFileOptions } from '#common/applicationState/protocol'
import { emitter, subscribe } from '../../bus'
import { log } from '../../log'
import { isDialogInUse } from '../../util/openDialogs'
import { createDiskChanges } from './diskChanges'
import { createExports } from './exports'
import { createFilePaths } from './filePaths'
import { createSelectionState } from './menuState'
import { createTabNotices } from './notices'
import { createOutline } from './outline'
import { createReadingMode } from './readingMode'
import { relays } from './relays'
import { createSaving } from './saving'
import { createSideBarOpens } from './sideBarOpens'
import { createTabs } from './tabs'
import { createViewModes } from './viewModes'

export {
  createDocumentState,
  getOptionsFromState,
  type IFileState,
} from './documentState'

/**
 * The documents of the window. Tabs come and go as the main process opens and ends documents: the store asks for it and
 * never does it by itself.
 */
export const useEditorStore = defineStore('editor', () => {
  const tabs = createTabs()
  const sideBarOpens = createSideBarOpens(tabs)
  const outline = createOutline()
  const saving = createSaving(tabs)
  const notices = createTabNotices(tabs)
  const readingMode = createReadingMode(tabs, saving, notices)
  const diskChanges = createDiskChanges(tabs, saving, notices)

  /** The main process was asked for a file that is a tab already. */
  function SWITCH_TAB_BY_FILEPATH(
    pathname: string,
    { readOnly = false, anchor, requestId, match }: OpenFileOptions = {},
  ): void {
    const tab = tabs.tabs.value.find((open) => open.pathname === pathname)
    if (requestId !== undefined) sideBarOpens.SETTLE_SIDEBAR_OPEN()
    if (!tab) {
      log.warn('Cannot find tab with pathname:', pathname)
      return
    }
    if (match) void sideBarOpens.SHOW_MATCH(tab, match)
    else tabs.UPDATE_CURRENT_FILE(tab)
    if (readOnly) void readingMode.SET_READ_ONLY(tab.id, true)
    focusAfterOpening(pathname, !match)
    if (anchor) emitter.emit('scroll-to-anchor', anchor)
  }

  /**
   * The focus goes where the one who opened the file wanted it: to the text, unless the side bar says otherwise. A palette,
   * dialog or field that was opened while the file was on its way keeps it: what is typed there would go into the text.
   */
  function focusAfterOpening(pathname: string, isToBeWrittenIn: boolean): void {
    const intent = sideBarOpens.PEEK_OPEN_INTENT(pathname)
    // The click in the side bar had taken the focus from every field.
    const isInField = document.activeElement?.matches(intent ? 'input, textarea' : '.name-input')
    if (!isDialogInUse() && !isInField) {
      if (intent?.focus ?? isToBeWrittenIn) emitter.emit('editor-focus')
      else if (intent) emitter.emit('SIDEBAR::focus-tree')
    }
    // For the window's first document the editor is yet to be made, and asks then.
    void nextTick().then(() => sideBarOpens.DISCARD_OPEN_INTENT(pathname))
  }

  return {
    ...tabs,
    ...sideBarOpens,
    ...saving,
    ...notices,
    ...diskChanges,
    ...createSelectionState(tabs),
    ...readingMode,
    ...outline,
    ...createExports(tabs, outline.documentTitle),
    ...createFilePaths(tabs, saving),
    ...relays,
    ...createViewModes(tabs),
    SWITCH_TAB_BY_FILEPATH,
    focusAfterOpening,

    LISTEN_FOR_SAVE() {
      subscribe('lv::editor-ask-file-save', () => void saving.FILE_SAVE())
    },

    LISTEN_FOR_SAVE_AS() {
      subscribe('lv::editor-ask-file-save-as', saving.FILE_SAVE_AS)
    },

    LISTEN_FOR_NEW_TAB() {
      subscribe('lv::new-untitled-tab', (selected, markdown) => tabs.NEW_UNTITLED_TAB({ selected, markdown }))
    },

    LISTEN_FOR_CLOSE_TAB() {
      subscribe('lv::editor-close-tab', () => tabs.CLOSE_TAB())
    },

    LISTEN_FOR_TAB_CYCLE() {
      subscribe('lv::tabs-cycle-left', () => tabs.CYCLE_TABS(false))
      subscribe('lv::tabs-cycle-right', () => tabs.CYCLE_TABS(true))
    },

    LISTEN_FOR_SWITCH_TABS() {
      subscribe('lv::switch-tab-by-index', tabs.SWITCH_TAB_BY_INDEX)
      subscribe('lv::switch-tab-by-file_path', SWITCH_TAB_BY_FILEPATH)
      subscribe('lv::side-bar-open-ended', sideBarOpens.abandonSideBarOpen)
    },
  }
})

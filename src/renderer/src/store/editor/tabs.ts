import { computed, ref, shallowRef, watch } from 'vue'
import { emitter } from '../../bus'
import { log } from '../../log'
import { send } from '../../messages'
import { getSessionActions, scheduleWindowCheckpoint } from '../sessionActions'
import type { IFileState } from './documentState'

export type Tabs = ReturnType<typeof createTabs>

/** The window's documents in the order of their tabs, and which of them is shown. */
export function createTabs() {
  const tabs = ref<IFileState[]>([])
  const currentFile = shallowRef<IFileState | null>(null)
  const tabIdToIndex = computed(() => new Map(tabs.value.map(({ id }, index) => [id, index])))

  function findTab(id: string): IFileState | undefined {
    return tabs.value[tabIdToIndex.value.get(id) ?? -1]
  }

  /** Brings the latest text of the rendered view into its tab. */
  function flushActiveEditor(): void {
    emitter.emit('flush-active-editor')
  }

  // Relative links and images of the document start from its folder.
  watch(
    () => currentFile.value?.pathname,
    (pathname) => {
      globalThis.DIRNAME = pathname ? path.dirname(pathname) : ''
    },
    { flush: 'sync' },
  )

  function show(tab: IFileState | null): void {
    currentFile.value = tab
    if (!tab) return
    emitter.emit('file-changed', { id: tab.id, markdown: tab.markdown, kivoIndexCursor: tab.kivoIndexCursor })
  }

  function UPDATE_LINE_ENDING_MENU(): void {
    const lineEnding = currentFile.value?.lineEnding
    if (lineEnding) send('lv::update-line-ending-menu', window.quirelle.env.windowId, lineEnding)
  }
  watch(() => currentFile.value?.lineEnding, UPDATE_LINE_ENDING_MENU, { flush: 'sync' })

  /** Shows a tab; one that is not in the list yet is added at its end. */
  function UPDATE_CURRENT_FILE(tab: IFileState): void {
    if (currentFile.value?.id === tab.id) return
    flushActiveEditor()
    getSessionActions()?.captureView()
    if (!findTab(tab.id)) tabs.value.push(tab)
    show(findTab(tab.id) ?? null)
    scheduleWindowCheckpoint()
  }

  /** Takes away the tab of a document that the main process has ended; its neighbour is shown in its place. */
  function FORCE_CLOSE_TAB(tab: IFileState): void {
    send('lv::forget-document', tab.id)
    const index = tabIdToIndex.value.get(tab.id) ?? -1
    if (index >= 0) tabs.value.splice(index, 1)
    if (currentFile.value?.id === tab.id)
      show(tabs.value[index] ?? tabs.value[index - 1] ?? tabs.value[0] ?? null)
    if (tab.pathname) send('lv::window-tab-closed', tab.pathname)
    scheduleWindowCheckpoint()
  }

  /** Moves a tab before another one, or to the end. */
  function EXCHANGE_TABS_BY_ID({ fromId, toId }: { fromId: string; toId?: string | null }): void {
    const from = tabIdToIndex.value.get(fromId)
    const to = toId ? tabIdToIndex.value.get(toId) : tabs.value.length
    if (from === undefined || to === undefined) return
    const [moved] = tabs.value.splice(from, 1)
    if (moved) tabs.value.splice(from < to ? to - 1 : to, 0, moved)
    scheduleWindowCheckpoint()
  }

  function SWITCH_TAB_BY_INDEX(index: number): void {
    const tab = tabs.value[index]
    if (!tab) {
      log.warn('Invalid tab index:', index)
      return
    }
    UPDATE_CURRENT_FILE(tab)
    // What is typed next belongs in its text, also when a button had the focus.
    emitter.emit('editor-focus')
  }

  /** The next tab, or the one before; behind the last comes the first. */
  function CYCLE_TABS(forward: boolean): void {
    const { length } = tabs.value
    const current = tabIdToIndex.value.get(currentFile.value?.id ?? '')
    if (length > 1 && current !== undefined)
      SWITCH_TAB_BY_INDEX((current + (forward ? 1 : length - 1)) % length)
  }

  function CLOSE_TABS(ids: readonly string[]): void {
    const closed = getSessionActions()?.close(ids).catch(log.error)
    // What is typed next belongs in the tab that stays, or answers a question.
    if (closed) desktopBridge.holdKeys(closed)
  }

  const close = (isMeant: (tab: IFileState) => boolean) =>
    CLOSE_TABS(tabs.value.filter(isMeant).map(({ id }) => id))

  return {
    tabs,
    currentFile,
    tabIdToIndex,
    findTab,
    flushActiveEditor,
    UPDATE_LINE_ENDING_MENU,
    UPDATE_CURRENT_FILE,
    FORCE_CLOSE_TAB,
    EXCHANGE_TABS_BY_ID,
    SWITCH_TAB_BY_INDEX,
    CYCLE_TABS,
    CLOSE_TABS,
    CLOSE_TAB: (tab = currentFile.value) => close(({ id }) => id === tab?.id),
    CLOSE_OTHER_TABS: (tab: IFileState) => close(({ id }) => id !== tab.id),
    CLOSE_SAVED_TABS: () => close(({ isSaved }) => isSaved),
    CLOSE_ALL_TABS: () => close(() => true),

    NEW_UNTITLED_TAB({ markdown = '', selected = true } = {}) {
      const created = getSessionActions()?.create(markdown, selected).catch(log.error)
      // What is typed next belongs in the new tab.
      if (created && selected) desktopBridge.holdKeys(created)
    },
  }
}

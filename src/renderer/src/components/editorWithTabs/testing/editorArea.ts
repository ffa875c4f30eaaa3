/*
 * Mounts the document area into a real page element and returns handles to drive it. The first tab
 * is opened in the store before the app mounts, and the handles that change the view wait one Vue
 * tick, so the DOM has followed when they resolve.
 */
import 'kivo/style.css'
import { getActivePinia } from 'pinia'
import { createApp, nextTick } from 'vue'
import { createDocumentState, type IFileState, useEditorStore } from '../../../store/editor'
import { loadSourceView } from '../../../store/editor/sourceView'
import { usePreferencesStore } from '../../../store/preferences'
import { beginPage } from '../../../testing/fakeMain'
import EditorWithTabs from '../index.vue'

/** The document area of a window with one tab, "a". */
export async function mountEditorArea(markdown: string, given: Partial<IFileState> = {}) {
  beginPage()
  const store = useEditorStore()
  const preferences = usePreferencesStore()
  await loadSourceView()

  async function open(id: string, text: string, state: Partial<IFileState> = {}): Promise<void> {
    const file = { markdown: text, filename: id, pathname: `/${id}`, trimTrailingNewline: 2 } as const
    // `state` is spread last, so it can override the defaults: id "a" gives pathname "/a" unless
    // `state` brings its own.
    store.UPDATE_CURRENT_FILE(createDocumentState({ ...file, ...state }, id))
    await nextTick()
  }

  await open('a', markdown, given)
  const host = document.body.appendChild(document.createElement('div'))
  // Fills the viewport, which gives the area a definite height to scroll in.
  host.style.cssText = 'position: fixed; inset: 0; display: flex'
  const app = createApp(EditorWithTabs)
  const pinia = getActivePinia()
  // The components must share the Pinia instance that is active here, or they would not see the
  // tab opened above.
  if (pinia) app.use(pinia)
  app.mount(host)
  await nextTick()

  return {
    store,
    preferences,
    open,
    async show(id: string) {
      // `??` keeps index 0; only an unknown id becomes -1.
      store.SWITCH_TAB_BY_INDEX(store.tabIdToIndex.get(id) ?? -1)
      await nextTick()
    },
    async toggleSource() {
      store.TOGGLE_VIEW_MODE('sourceCode')
      await nextTick()
    },
    /** The current tab's text, with the last key press in it. */
    text() {
      store.flushActiveEditor()
      return store.currentFile?.markdown
    },
    unmount() {
      // Unmounting comes first, so teardown hooks still find their elements in the document.
      app.unmount()
      host.remove()
    },
  }
}

export type EditorArea = Awaited<ReturnType<typeof mountEditorArea>>

import { watch } from 'vue'
import { send } from '../messages'
import { useMainStore } from '../store'
import { useEditorStore } from '../store/editor'
import { useLayoutStore } from '../store/layout'
import { useListenForMainStore } from '../store/listenForMain'
import { useNotificationStore } from '../store/notification'
import { usePreferencesStore } from '../store/preferences'
import { together } from '../util'

/** Has every store hear what is meant for it. Nothing may come before: the window session starts after this. */
export function startListening(): () => void {
  const editor = useEditorStore()
  const listenForMain = useListenForMainStore()
  const preferences = usePreferencesStore()
  useMainStore().LISTEN_WIN_STATUS()
  useLayoutStore().LISTEN_FOR_LAYOUT()
  useNotificationStore().listenForNotification()
  listenForMain.LISTEN_FOR_PARAGRAPH_INLINE_STYLE()
  preferences.LISTEN_FOR_VIEW()
  preferences.LISTEN_TOGGLE_VIEW()
  preferences.ASK_FOR_USER_PREFERENCE()
  editor.LISTEN_FOR_SAVE()
  editor.LISTEN_FOR_SAVE_AS()
  editor.LISTEN_FOR_FORMATS()
  editor.LISTEN_FOR_NEW_TAB()
  editor.LISTEN_FOR_CLOSE_TAB()
  editor.LISTEN_FOR_TAB_CYCLE()
  editor.LISTEN_FOR_SWITCH_TABS()
  editor.LISTEN_FOR_FILE_CHANGE()
  const stops = [
    listenForMain.LISTEN_FOR_EDIT(),
    // The menu offers what can be done with the document.
    watch(
      () => [editor.currentFile?.readOnly ?? false, editor.currentFile !== null],
      ([isReadOnly, hasDocument]) => send('lv::update-document-mode', isReadOnly, hasDocument),
      { immediate: true },
    ),
  ]
  return together(stops)
}

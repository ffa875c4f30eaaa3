import { logger } from 'kivo'
import { watch } from 'vue'
import { useCommandCenterStore } from '../commands/commandCenter'
import { log } from '../log'
import { send } from '../messages'
import { followSpelling } from '../spellchecker/followSpelling'
import { useMainStore } from '../store'
import { useAutoUpdatesStore } from '../store/autoUpdates'
import { useEditorStore } from '../store/editor'
import { useLayoutStore } from '../store/layout'
import { useListenForMainStore } from '../store/listenForMain'
import { useNotificationStore } from '../store/notification'
import { usePreferencesStore } from '../store/preferences'
import { useProjectStore } from '../store/project'
import { together } from '../util'
import { whenIdle } from '../util/idle'

/** Subscribes every store to its events. None arrives earlier: the window session starts after this. */
export function startListening(): () => void {
  const editor = useEditorStore()
  const listenForMain = useListenForMainStore()
  const preferences = usePreferencesStore()
  const project = useProjectStore()
  // Not in the code that all windows share: the preferences window would have to load the engine for it.
  logger.setSink((level, ...message) => {
    if (level === 'warn' || level === 'error') log[level]('[kivo]', ...message)
  })
  useMainStore().LISTEN_WIN_STATUS()
  useCommandCenterStore().LISTEN_COMMAND_CENTER_BUS()
  useLayoutStore().LISTEN_FOR_LAYOUT()
  useNotificationStore().listenForNotification()
  listenForMain.LISTEN_FOR_PARAGRAPH_INLINE_STYLE()
  listenForMain.LISTEN_FOR_SHOW_DIALOG()
  useAutoUpdatesStore().LISTEN_FOR_UPDATE()
  editor.LISTEN_FOR_READING_MODE()
  editor.LISTEN_FOR_VIEW()
  preferences.ASK_FOR_USER_PREFERENCE()
  editor.LISTEN_FOR_SAVE()
  editor.LISTEN_FOR_SAVE_AS()
  editor.LISTEN_FOR_FORMATS()
  editor.LISTEN_FOR_NEW_TAB()
  editor.LISTEN_FOR_CLOSE_TAB()
  editor.LISTEN_FOR_TAB_CYCLE()
  editor.LISTEN_FOR_SWITCH_TABS()
  editor.LISTEN_FOR_FILE_CHANGE()
  editor.LISTEN_FOR_RENAME()
  editor.LISTEN_FOR_MOVE_TO()
  editor.LISTEN_FOR_EXPORT_SUCCESS()
  editor.LISTEN_FOR_EXPORT_PROGRESS()
  editor.LISTEN_FOR_PRINT_SERVICE_CLEARUP()
  editor.LISTEN_SCREEN_SHOT()
  editor.LISTEN_FOR_RELOAD_IMAGES()
  editor.LISTEN_FOR_CONTEXT_MENU()
  project.LISTEN_FOR_UPDATE_PROJECT()
  project.LISTEN_FOR_LOAD_PROJECT()
  const spellChecker = followSpelling()
  const registerCommands = () =>
    import('../commands/editorCommands')
      .then(({ REGISTER_EDITOR_COMMANDS }) => REGISTER_EDITOR_COMMANDS(spellChecker))
      .catch(log.error)
  const stops = [
    // Sorting them loads the tables of the language, which the first screen does not wait for.
    whenIdle(() => void registerCommands()),
    project.LISTEN_FOR_SIDEBAR_CONTEXT_MENU(),
    listenForMain.LISTEN_FOR_EDIT(),
    // The menu offers what can be done with the document.
    watch(
      () => [editor.currentFile?.readOnly ?? false, editor.currentFile !== null] as const,
      ([isReadOnly, hasDocument]) => send('lv::update-document-mode', isReadOnly, hasDocument),
      { immediate: true },
    ),
  ]
  return together(stops)
}

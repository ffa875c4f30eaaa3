import { defineStore } from 'pinia'
import type { EditAction } from '#common/channels/commands'
import { COMMAND_TABLE } from '#common/commands'
import { emitter, subscribe } from '../bus'
import { log } from '../log'
import { together } from '../util'
import { isDocumentCovered } from '../util/openDialogs'
import { FieldHistory, focusedTextField, type TextField } from '../util/textFields'
import { useEditorStore } from './editor'
import { useLayoutStore } from './layout'

const editingActions: ReadonlySet<unknown> = new Set(
  Object.values(COMMAND_TABLE).flatMap(({ push, edits }) =>
    edits && push?.[0] === 'lv::editor-edit-action' ? push[1] : [],
  ),
)

/**
 * Carries the commands of menus and keys to whoever in the page does them. While the user types in a text field, none of
 * them changes the document behind it.
 */
export const useListenForMainStore = defineStore('listenForMain', () => {
  const editor = useEditorStore()
  const layout = useLayoutStore()
  const history = new FieldHistory()
  const ignore = () => {}
  /** What an action does in a text field; null for one that does the same wherever the user types. */
  const fieldActions: Record<EditAction, ((field: TextField) => void) | null> = {
    undo: (field) => history.undo(field),
    redo: (field) => history.redo(field),
    selectAll: (field) => field.select(),
    pasteAsPlainText: (field) => desktopBridge.holdKeys(history.paste(field).catch(log.error)),
    duplicate: ignore,
    createParagraph: ignore,
    deleteParagraph: ignore,
    copyAsRich: null,
    copyAsHtml: null,
    find: null,
    findNext: null,
    findPrev: null,
    replace: null,
    findInFolder: null,
  }
  let stopEditing = () => {}
  /** The document has been changed from the find bar, and nothing has been typed since. */
  let hasReplaced = false

  const isForbidden = (action: EditAction) => editor.currentFile?.readOnly && editingActions.has(action)
  const isStep = (action: EditAction) => action === 'undo' || action === 'redo'
  /** Whoever wants to take back what was done to a file in the side bar would lose words instead. */
  const isForFiles = (action: EditAction) =>
    isStep(action) && document.activeElement?.closest('.project-tree') != null

  function EDITOR_EDIT_ACTION(action: EditAction): void {
    const field = hasReplaced && isStep(action) ? null : focusedTextField()
    const inField = fieldActions[action]
    if (field && inField) {
      inField(field)
    } else if (!isDocumentCovered() && !isForFiles(action) && !isForbidden(action)) {
      if (action === 'findInFolder') layout.SET_LAYOUT({ rightColumn: 'search', showSideBar: true })
      emitter.emit(action)
    }
  }

  const canEdit = () => !focusedTextField() && !editor.currentFile?.readOnly

  return {
    EDITOR_EDIT_ACTION,

    /** However often it is called, an action is done once. */
    LISTEN_FOR_EDIT() {
      stopEditing()
      const typing = new AbortController()
      document.addEventListener('input', () => (hasReplaced = false), {
        capture: true,
        signal: typing.signal,
      })
      stopEditing = together([
        subscribe('lv::editor-edit-action', EDITOR_EDIT_ACTION),
        subscribe('replaceValue', () => (hasReplaced = true)),
        history.follow(),
        () => typing.abort(),
      ])
      return stopEditing
    },

    LISTEN_FOR_PARAGRAPH_INLINE_STYLE() {
      subscribe('lv::editor-paragraph-action', ({ type }) => {
        if (canEdit()) emitter.emit('paragraph', type)
      })
      subscribe('lv::editor-format-action', ({ type }) => {
        if (canEdit()) emitter.emit('format', type)
      })
    },

    LISTEN_FOR_SHOW_DIALOG() {
      subscribe('lv::about-dialog', () => emitter.emit('aboutDialog'))
      subscribe('lv::show-export-dialog', (type) => {
        if (editor.currentFile) emitter.emit('showExportDialog', type)
      })
    },
  }
})

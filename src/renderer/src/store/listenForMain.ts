import { defineStore } from 'pinia'
import { type BusEvents, emitter } from '../bus'
import { listen } from '../messages'
import { together } from '../util'
import { useEditorStore } from './editor'
import { useLayoutStore } from './layout'

const EDIT_ACTIONS = [
  'undo',
  'redo',
  'copyAsRich',
  'copyAsHtml',
  'pasteAsPlainText',
  'selectAll',
  'duplicate',
  'createParagraph',
  'deleteParagraph',
  'find',
  'findNext',
  'findPrev',
  'replace',
  'findInFolder',
] as const satisfies readonly (keyof BusEvents)[]

/** What a document in reading mode allows. */
const READING_ACTIONS: readonly string[] = [
  'copyAsRich',
  'copyAsHtml',
  'selectAll',
  'find',
  'findNext',
  'findPrev',
  'findInFolder',
]

/** Carries the commands of menus and keys to whoever in the page does them. */
export const useListenForMainStore = defineStore('listenForMain', () => {
  const editor = useEditorStore()
  const layout = useLayoutStore()
  let stopEditing = () => {}

  function EDITOR_EDIT_ACTION(type: string): void {
    const action = EDIT_ACTIONS.find((known) => known === type)
    if (!action || (editor.currentFile?.readOnly && !READING_ACTIONS.includes(action))) return
    if (action === 'findInFolder') layout.SET_LAYOUT({ rightColumn: 'search', showSideBar: true })
    emitter.emit(action)
  }

  return {
    EDITOR_EDIT_ACTION,

    /** However often it is called, an action is done once. */
    LISTEN_FOR_EDIT() {
      stopEditing()
      stopEditing = together([
        listen('lv::editor-edit-action', EDITOR_EDIT_ACTION),
        emitter.on('lv::editor-edit-action', EDITOR_EDIT_ACTION),
      ])
      return stopEditing
    },

    LISTEN_FOR_PARAGRAPH_INLINE_STYLE() {
      listen('lv::editor-paragraph-action', ({ type }) => emitter.emit('paragraph', type))
      listen('lv::editor-format-action', ({ type }) => emitter.emit('format', type))
    },
  }
})

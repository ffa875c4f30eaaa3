/*
 * Drives the edit commands and the switch to reading mode in a real browser, with a fake main
 * process that pushes messages and answers requests. Each test starts with one unsaved document,
 * 'a'. Both the read-only states given to the document's view and the names of the events that
 * reach the page go into the one list `heard`, so a test can check what got through and in which
 * order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type EffectScope, effectScope } from 'vue'
import { subscribe } from '../bus'
import { documentText } from '../documentText/textPieces'
import { notification } from '../notification'
import { beginPage, main } from '../testing/fakeMain'
import { createDocumentState, useEditorStore } from './editor'
import { registerDocumentView } from './editor/documentMode'
import { useListenForMainStore } from './listenForMain'
import { usePreferencesStore } from './preferences'

let editor: ReturnType<typeof useEditorStore>
let scope: EffectScope
let stopEditing: () => void
/** What reached the document's views. */
let heard: unknown[]

beforeEach(() => {
  beginPage()
  heard = []
  // By default the main process accepts the switch and the user agrees to edit; a test replaces
  // the handler whose refusal it needs.
  main.handlers = { 'lv::set-document-read-only': () => {}, 'lv::confirm-editing': () => true }
  registerDocumentView((readOnly) => heard.push(readOnly))
  editor = useEditorStore()
  editor.UPDATE_CURRENT_FILE(
    createDocumentState({ pathname: '/a.md', markdown: 'mine', isSaved: false }, 'a'),
  )
  scope = effectScope()
  scope.run(() => {
    stopEditing = useListenForMainStore().LISTEN_FOR_EDIT()
    useListenForMainStore().LISTEN_FOR_PARAGRAPH_INLINE_STYLE()
    for (const name of ['undo', 'find', 'deleteParagraph', 'format'] as const)
      subscribe(name, () => heard.push(name))
  })
})
afterEach(() => {
  stopEditing()
  scope.stop()
  editor.cancelAutoSave('a')
  // The commands look for a focused text field first, so one left over could take those of the
  // next test.
  document.querySelector('input')?.remove()
  vi.restoreAllMocks()
})

const act = (...actions: Parameters<typeof main.push<'lv::editor-edit-action'>>[1][]) => {
  for (const action of actions) main.push('lv::editor-edit-action', action)
}

test('a text field takes undo, redo and plain paste, and keeps the rest from the document', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  Object.assign(desktopBridge.clipboard, { readText: async () => '!' })
  await userEvent.type(field, 'abc{Backspace}')
  act('pasteAsPlainText')
  // The paste waits for the clipboard's promise, so the value changes some time after act has
  // returned.
  await expect.poll(() => field.value).toBe('ab!')
  const valueAfter = (action: 'undo' | 'redo') => {
    act(action)
    return field.value
  }
  // Undo takes back the paste, then the Backspace, then the three typed letters as one step. The
  // fourth finds nothing left, and redo brings the letters back.
  expect((['undo', 'undo', 'undo', 'undo', 'redo'] as const).map(valueAfter)).toEqual([
    'ab',
    'abc',
    '',
    '',
    'abc',
  ])

  // Assigning the value fires no input event, so the history does not know this text and must
  // leave it alone.
  field.value = 'set by the page'
  expect(valueAfter('undo')).toBe('set by the page')
  act('deleteParagraph', 'find')
  main.push('lv::editor-format-action', { type: 'strong' })
  expect(heard).toEqual(['find'])
})

test('reading mode keeps the unsaved text and refuses what would change it', async () => {
  usePreferencesStore().autoSave = true
  // The second switch is asked for before the first has finished, and the document is still
  // expected to end up read only.
  await Promise.all([editor.SET_READ_ONLY('a', true), editor.SET_READ_ONLY('a', false)])
  heard = []
  act('undo', 'find')
  main.push('lv::editor-format-action', { type: 'strong' })
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['late']) })
  expect(heard).toEqual(['find'])
  expect(editor.currentFile).toMatchObject({ readOnly: true, markdown: 'mine', isSaved: false })
  // toMatchObject compares the length of arrays too, so there must be exactly one notice; after
  // the switch back, the new one stands alone.
  expect(editor.currentFile?.notifications).toMatchObject([{ msg: expect.stringContaining('is paused') }])

  await editor.SET_READ_ONLY('a', false)
  expect(heard.at(-1)).toBe(false)
  expect(editor.currentFile?.notifications).toMatchObject([{ msg: expect.stringContaining('has resumed') }])
})

test('a tab stays locked, with its notice, until the user agrees to edit it', async () => {
  await editor.SET_READ_ONLY('a', true)
  main.handlers['lv::confirm-editing'] = () => false
  await editor.SET_READ_ONLY('a', false)
  expect(editor.currentFile).toMatchObject({ readOnly: true, modeChanging: false, notifications: [{}] })
  main.handlers['lv::confirm-editing'] = () => true
  await editor.SET_READ_ONLY('a', false)
  expect(editor.currentFile).toMatchObject({ readOnly: false, notifications: [] })
})

test('a switch that the main process refuses is taken back and reported', async () => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  main.handlers['lv::set-document-read-only'] = () => Promise.reject(new Error('Refused'))
  await editor.SET_READ_ONLY('a', true)
  expect(editor.currentFile).toMatchObject({ readOnly: false, modeChanging: false })
  // The view is switched before the answer is in, so a refusal has to switch it back.
  expect(heard).toEqual([true, false])
  expect(notify).toHaveBeenCalledWith({
    title: 'Could not switch document mode',
    type: 'error',
    message: 'Refused',
  })
})

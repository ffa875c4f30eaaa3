/*
 * Tests the shortcut store against a fake main process that serves fixed keybindings and records
 * each save. `beforeEach` loads the store anew with a user key for saving a file, and the tests
 * then edit it and compare three things: the row shown, the maps sent to disk and the conflict or
 * error reported. A test changes `reply` to make the next saves fail.
 */
import '../../testing/fakeMain'
import { beforeEach, expect, test, vi } from 'vitest'
import type { KeybindingMap } from '#common/channels/keyboard'
import { notification } from '../../notification'
import { beginPage, main } from '../../testing/fakeMain'
import { useKeybindingsStore } from './store'

type Store = ReturnType<typeof useKeybindingsStore>

let store: Store
let saved: Record<string, string>[]
let reply: () => Promise<boolean>

/**
 * A function, because the store replaces its list of rows after an edit and an earlier row would
 * be out of date.
 */
const keyOfSave = () => store.commands.find(({ id }) => id === 'file.save')?.accelerator

beforeEach(async () => {
  beginPage()
  saved = []
  reply = async () => true
  main.handlers = {
    'lv::keybinding-get-pref-keybindings': () => ({
      defaultKeybindings: new Map([
        ['file.save', 'Ctrl+S'],
        ['file.open-file', 'Ctrl+O'],
        ['edit.find', 'Ctrl+?'],
        ['lv.hide', 'Ctrl+H'],
      ]),
      userKeybindings: new Map([
        ['file.save', 'Ctrl+Alt+S'],
        ['lv.hide', 'F7'],
      ]),
      isFileDamaged: false,
    }),
    'lv::keybinding-save-user-keybindings': (keybindings: KeybindingMap) => {
      // Each save sends the complete set of user keys, not just the edit. `lv.hide` is missing
      // from the expected maps despite its F7, as its row exists on macOS alone.
      saved.push(Object.fromEntries(keybindings))
      return reply()
    },
  }
  store = useKeybindingsStore()
  await store.ensureLoaded()
})

// `Control+s` equals the default `Ctrl+S`, so the row takes the default's spelling and nothing is
// left to save. No key is saved as an empty text, because a missing entry would bring the default
// back.
test.each<[string, (store: Store) => Promise<void>, string, Record<string, string>]>([
  ['a new key', ({ change }) => change('file.save', 'F9'), 'F9', { 'file.save': 'F9' }],
  ['the default in other words', ({ change }) => change('file.save', 'Control+s'), 'Ctrl+S', {}],
  ['no key', ({ unbind }) => unbind('file.save'), '', { 'file.save': '' }],
  ['a reset', ({ reset }) => reset('file.save'), 'Ctrl+S', {}],
  ['a reset of all', ({ resetAll }) => resetAll(), 'Ctrl+S', {}],
])('%s is saved as what differs from the defaults', async (_, edit, shown, file) => {
  await edit(store)
  expect([keyOfSave(), saved, store.hasCustomBindings]).toEqual([shown, [file], shown !== 'Ctrl+S'])
})

// Both are held under another spelling: `Ctrl+?` is pressed as Ctrl+Shift+/ on a US keyboard. The
// refusal happens before any save, so `saved` stays empty.
test.each([
  ['ctrl+o', 'file.open-file'],
  ['Ctrl+Shift+/', 'edit.find'],
])('%s is refused: %s has it', async (accelerator, holder) => {
  await store.change('file.save', accelerator)
  expect(store.conflict).toMatchObject({ accelerator, commands: [{ id: holder }] })
  expect([keyOfSave(), saved]).toEqual(['Ctrl+Alt+S', []])
})

test('an edit shows when it is on disk, and others are dropped until then', async () => {
  const unbinding = store.unbind('file.save')
  // `unbind` marks the store as saving before it first waits, so these two calls return without an
  // edit, and one save is recorded.
  const dropped = [store.reset('file.save'), store.resetAll()]
  expect(keyOfSave()).toBe('Ctrl+Alt+S')
  await Promise.all([unbinding, ...dropped])
  expect([keyOfSave(), saved]).toEqual(['', [{ 'file.save': '' }]])
})

test.each([
  ['refused', async () => false],
  ['broken off', () => Promise.reject(new Error('Gone'))],
])('a save that is %s is reported, and leaves nothing for the next one', async (_, failure) => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  reply = failure
  await store.unbind('file.save')
  expect(keyOfSave()).toBe('Ctrl+Alt+S')
  expect(notify).toHaveBeenLastCalledWith(expect.objectContaining({ type: 'error' }))
  reply = async () => true
  await store.change('edit.find', 'F3')
  // The next save still carries `Ctrl+Alt+S`: the failed removal was taken back in the rows, not
  // just on the screen. Otherwise it would reach the disk here along with F3.
  expect(saved.at(-1)).toEqual({ 'file.save': 'Ctrl+Alt+S', 'edit.find': 'F3' })
})

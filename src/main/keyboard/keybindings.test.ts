/*
 * Checks the key table with a real folder, commands and window shortcuts around a fake desktop.
 * The helper writes the file before it creates the keybindings, because they read it in their
 * constructor; tests that touch the file afterwards imitate an edit by hand or a failing write.
 * Results are read from the accessors, from the file on disk and from the messages pushed to a
 * fake page.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { describe, expect, test, vi } from 'vitest'
import { COMMANDS } from '#common/commands'
import type { Platform } from '#common/keyboard/accelerator'
import { KeyboardMapper } from '#common/keyboard/keyboardMapper'
import { FakeDesktop } from '../app/testing/fakeDesktop'
import { createCommands } from '../commands'
import { setProcessFlags } from '../utils/flags'
import { defaultKeybindings } from './defaultKeybindings'
import { Keybindings } from './keybindings'
import { WindowShortcuts } from './windowShortcuts'

function createKeybindings(file?: string, platform: Platform = 'linux') {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-keys-'))
  const path = join(folder, 'keybindings.json')
  // Without a text there is no file at all, whereas an empty text would be a broken one.
  if (file !== undefined) writeFileSync(path, file)
  const fake = new FakeDesktop()
  const desktop = fake as unknown as Desktop
  const commands = createCommands(
    desktop,
    () => null,
    () => '',
    () => undefined,
  )
  const shortcuts = new WindowShortcuts(desktop, platform)
  const keybindings = new Keybindings(desktop, commands, shortcuts, new KeyboardMapper(platform), folder)
  return { fake, keybindings, path }
}

describe('keybindings', () => {
  test.each(['linux', 'darwin', 'win32'] as const)(
    'of %s are valid and differ from one another',
    (platform) => {
      const mapper = new KeyboardMapper(platform)
      const keys = [...defaultKeybindings(platform).values()].filter(Boolean)
      // Each key is compared only with those after it, so a pair is reported once. The mapper
      // decides, so two spellings of one key still collide.
      const equal = keys.flatMap((a, i) => keys.slice(i + 1).filter((b) => mapper.isEqualAccelerator(a, b)))
      expect(equal).toEqual([])
    },
  )

  // Expected are the keys of inline code and of saving, in this order. `Command+K` is dropped
  // alone and saving keeps its default, whereas `F8` beside `f8` discards the whole file.
  test.each([
    ['take a key from the command that had it', '{"format.inline-code":"Ctrl+S"}', ['Ctrl+S', null]],
    ['can be taken away', '{"file.save":""}', ['Ctrl+Y', null]],
    ['that this platform does not know are left out', '{"file.save":"Command+K"}', ['Ctrl+Y', 'Ctrl+S']],
    ['stay as they are beside a broken file', '{', ['Ctrl+Y', 'Ctrl+S']],
    [
      'stay as they are when two of the file are equal',
      '{"file.save":"F8","edit.find":"f8"}',
      ['Ctrl+Y', 'Ctrl+S'],
    ],
  ])('%s', (_, file, expected) => {
    vi.spyOn(console, 'log').mockReturnValue()
    vi.spyOn(console, 'error').mockReturnValue()
    const { keybindings } = createKeybindings(file)
    const ids = [COMMANDS.FORMAT_INLINE_CODE, COMMANDS.FILE_SAVE]
    expect(ids.map((id) => keybindings.getAccelerator(id))).toEqual(expected)
  })

  // The comma before the brace makes the first text invalid JSON; the second is valid and merely
  // not read.
  test.each([
    ['could not be read', '{ "file.save": "F8", }', false],
    ['safe mode passed over', '{ "file.save": "F8" }', true],
  ])('that replace a file which %s leave a copy of it', async (_, file, safeMode) => {
    // Only the creation happens in safe mode: the object notes then that the file was passed over,
    // and loads normally when it saves below.
    setProcessFlags({ debug: false, verbosity: 0, safeMode })
    const { keybindings, path } = createKeybindings(file)
    setProcessFlags({ debug: false, verbosity: 0, safeMode: false })
    // Saves twice, since a second copy would overwrite the user's old text with `F9`.
    for (const key of ['F9', 'F10']) {
      expect(await keybindings.setUserKeybindings(new Map([['file.save', key]]))).toBe(true)
    }
    expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ 'file.save': 'F10' })
    expect(readFileSync(`${path}.old`, 'utf8')).toBe(file)
  })

  test('join what was written into the file by hand meanwhile', async () => {
    const { keybindings, path } = createKeybindings('{"file.save":"F8"}')
    writeFileSync(path, '{"file.save":"F8","edit.find":"F9","edit.undo":"F7"}')
    // `F8` is what was loaded, so saving counts as unchanged. `F9` is new for inline code and is
    // taken from `edit.find`, which got it in the file meanwhile; `F7` stays.
    const chosen = new Map(keybindings.getUserKeybindings()).set(COMMANDS.FORMAT_INLINE_CODE, 'F9')
    expect(await keybindings.setUserKeybindings(chosen)).toBe(true)
    expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({
      'file.save': 'F8',
      'edit.find': '',
      'edit.undo': 'F7',
      'format.inline-code': 'F9',
    })
  })

  test('that cannot be written change nothing', async () => {
    const { keybindings, path } = createKeybindings()
    // A folder in the file's place makes the write fail.
    mkdirSync(path)
    expect(await keybindings.setUserKeybindings(new Map([['file.save', 'F9']]))).toBe(false)
    expect([keybindings.getAccelerator('file.save'), keybindings.getUserKeybindings().size]).toEqual([
      'Ctrl+S',
      0,
    ])
  })

  test('reach the page of a window, and a press there runs the command once', async () => {
    const { fake, keybindings } = createKeybindings()
    const window = fake.createWindow({})
    keybindings.registerEditorKeyHandlers(window as unknown as DesktopWindow)
    // The shortcuts are pushed in a microtask, which runs before this line continues.
    await Promise.resolve()
    const [, shortcuts] = window.page.pushed.at(-1) as [
      string,
      { id: number; event: { key: string; ctrl: boolean } }[],
    ]
    const save = shortcuts.find(({ event }) => event.key === 's' && event.ctrl)
    fake.receive(window, 'lv::shortcuts::pressed', save?.id)
    expect(window.page.pushed.at(-1)).toEqual(['lv::editor-ask-file-save'])

    await keybindings.setUserKeybindings(new Map([['file.save', 'F9']]), [window as unknown as DesktopWindow])
    // The old number belongs to no entry once `F9` has replaced `Ctrl+S`, so the count stays at
    // one.
    fake.receive(window, 'lv::shortcuts::pressed', save?.id)
    expect(window.page.pushed.filter(([name]) => name === 'lv::editor-ask-file-save')).toHaveLength(1)
  })
})

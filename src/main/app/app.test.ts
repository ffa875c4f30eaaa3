/*
 * Drives a started `App` on a fake desktop, with real files in a folder that is made anew for each
 * test. The session's methods for opening are replaced by recorders that write short lines into
 * `opened`, such as `1 three.md` for a file in window 1 or `new a` for a new window with a folder.
 * Tests send what a second start, a page, a menu or the desktop would send, then compare these
 * lines, the messages pushed to pages and the state of the windows. The first editor window has
 * the id 1, and later windows count on from there.
 */
import { mkdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopWindow } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { locationOf } from '../applicationState/records/identity'
import { parseArgs } from '../cli'
import { openFileOrFolder } from '../commands/fileCommands'
import { mainEvents } from '../events'
import { DiskProcess } from '../filesystem/diskProcess'
import { log } from '../utils/logger'
import type { Accessor } from './accessor'
import { App } from './app'
import { createFakeAccessor, type FakeDesktop, type FakeWindow } from './testing/fakeDesktop'

let desktop: FakeDesktop
let accessor: Accessor
let app: App
let folder: string
/** What the session was asked to open, by window. */
let opened: string[]
/** The folders that the windows are still adding. */
let adding: Promise<void>[]

beforeEach(async () => {
  const fake = createFakeAccessor()
  ;({ desktop, accessor } = fake)
  // The recorders cut off the folder by its length, so it must be the real path: a link in it
  // could make the prefix of a resolved path longer or shorter.
  folder = realpathSync(fake.userDataPath)
  for (const name of ['a', 'b']) mkdirSync(join(folder, name))
  for (const name of ['a/one.md', 'b/two.md', 'three.md']) writeFileSync(join(folder, name), '')
  opened = []
  adding = []
  const { sessionHost } = accessor
  sessionHost.openFile = async (editor, path, options) => {
    opened.push(`${editor.id} ${path.slice(folder.length + 1)}${options.readOnly ? ' read-only' : ''}`)
    // Marks the file as open in this editor, as later searches for the window that has a file
    // depend on it. The recorder for new windows does not do this, so some tests add the file by
    // hand.
    editor.addToOpenedFiles(locationOf(path))
  }
  // Goes to the same recorder, so a file that is opened late also appears in `opened`.
  sessionHost.openLate = (editor, path, options) => sessionHost.openFile(editor, path, options, false)
  fake.session.prepareNewWindow = async (root, files) => {
    const paths = [...(root ? [root] : []), ...files]
    // With neither root nor files the line would be `new ` with a space at its end; `trim` leaves
    // `new`.
    opened.push(`new ${paths.map((path) => path.slice(folder.length + 1)).join(' ')}`.trim())
    return { snapshot: { id: '' } }
  }
  sessionHost.changeFolder = async (editor, path) => {
    opened.push(`${editor.id} ${path.slice(folder.length + 1)}`)
    // Kept in a list so that the clean-up can wait for it.
    adding.push(editor.projectRoots.add(path))
    await Promise.all(adding)
  }
  app = new App(accessor, parseArgs([]))
  await app.start(Promise.resolve())
})
afterEach(async () => {
  // The folder may only be deleted when no window is still adding a part of it and the watcher is
  // closed. `mainEvents` is shared by all tests, so listeners left on it would let an old `App`
  // react in the next one.
  await Promise.all(adding)
  accessor.windowManager.closeWatcher()
  mainEvents.unsubscribeAll()
  rmSync(folder, { recursive: true })
})

/**
 * Plays a second start of the program. The first two arguments stand for the executable and its
 * script; relative names are meant from `folder`. The timeout at the end lets work that was
 * started but not awaited go on before the test looks.
 */
async function launchAgain(...args: string[]): Promise<void> {
  await app.launchedAgain({ arguments: ['node', 'start.js', ...args], workingFolder: folder })
  await new Promise((resolve) => setTimeout(resolve))
}

// Each row holds a title, the arguments and the expected lines. A file inside a folder that is
// also named goes with that folder: `a` and `a/one.md` share the new window, while `three.md` goes
// to window 1. With `-n`, the first folder and the file make window 2, and `b` is added to it. A
// missing file is opened if its folder exists, as `new.md` shows, but `missing/x.md` is not.
describe('a second start', () => {
  test.each([
    ['a file', ['three.md'], ['1 three.md']],
    ['a file that is not there yet', ['new.md'], ['1 new.md']],
    ['a file for reading', ['--read-only', 'three.md'], ['1 three.md read-only']],
    ['a folder and what is in it', ['a', 'a/one.md', 'three.md'], ['1 three.md', 'new a a/one.md']],
    ['all in a window of its own', ['-n', 'a', 'b', 'three.md'], ['new a three.md', '2 b']],
    ['an empty window', ['--new-window'], ['new']],
    ['nothing that can be opened', ['x.png', 'missing/x.md'], []],
  ])('opens %s', async (_, args, expected) => {
    await launchAgain(...args)
    expect(opened).toEqual(expected)
  })

  test('shows what is open already, also when it wants a new window', async () => {
    await launchAgain('-n', 'three.md')
    // The recorder for new windows only writes a line, so the test itself gives window 2 its file
    // and its folder.
    accessor.windowManager.editors[1]?.addToOpenedFiles(locationOf(join(folder, 'three.md')))
    await accessor.windowManager.editors[1]?.projectRoots.add(join(folder, 'a'))
    const raised = desktop.windows[1]?.raised ?? 0
    opened = []
    await launchAgain('three.md')
    await launchAgain('-n', 'three.md')
    await launchAgain('a')
    // The folder `a` leaves no line, as it is already a root of window 2, but it raises the window
    // like the two files do; hence three more below.
    expect(opened).toEqual(['2 three.md', '2 three.md'])
    expect(desktop.windows).toHaveLength(2)
    expect(desktop.windows[1]?.raised).toBe(raised + 3)
  })

  test('brings a window forward whose page has crashed', async () => {
    accessor.sessionHost.isRendererInitialized = () => false
    const [window] = desktop.windows as [FakeWindow]
    window.show()
    const { raised } = window
    await launchAgain()
    expect(window.raised).toBe(raised + 1)
  })
})

test('a file whose disk does not respond is opened when it does, and until then its user knows why', async () => {
  const notify = vi.fn()
  accessor.sessionHost.notify = notify
  let respond: (found: unknown) => void = () => {}
  // The spy sits on the prototype and so catches the calls of whichever instance is used. The
  // first call is answered at once, the second stays open until `respond` is called.
  const call = vi.spyOn(DiskProcess.prototype, 'call')
  // Before the file, the name of the program is looked at.
  call.mockResolvedValueOnce(null).mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
  await launchAgain('--read-only', 'three.md')
  await expect.poll(() => notify.mock.lastCall).toMatchObject([{ message: 'The disk does not answer.' }])
  expect(opened).toEqual([])
  respond({ isDir: false, path: join(folder, 'three.md') })
  await expect.poll(() => opened).toEqual(['1 three.md read-only'])
  // Still one notice: the late answer opens the file without a second message.
  expect(notify).toHaveBeenCalledOnce()
  vi.restoreAllMocks()
})

test('a nervous double click opens one window', async () => {
  accessor.preferences.setItem('openFilesInNewWindow', true)
  // Binding never finishes, so the new window is still being set up when the second start arrives.
  // That file must go to window 2 instead of making a third window.
  accessor.sessionHost.bindEditor = () => new Promise(() => {})
  await Promise.all([launchAgain('three.md'), launchAgain('three.md')])
  expect(opened).toEqual(['new three.md', '2 three.md'])
})

test('a file that a page opens is shown in the window that has it', async () => {
  await launchAgain('-n', 'three.md')
  accessor.windowManager.editors[1]?.addToOpenedFiles(locationOf(join(folder, 'three.md')))
  opened = []
  const [first] = desktop.windows as [FakeWindow]
  desktop.receive(first, 'lv::open-file', join(folder, 'three.md'), { preview: true, requestId: 7 })
  // The message names window 2 but comes from window 1, and the file is expected in window 1.
  desktop.receive(first, 'lv::open-file-by-window-id', 2, join(folder, 'a/one.md'))
  // Sorted because the two requests run side by side and may end in either order.
  await expect.poll(() => [...opened].sort()).toEqual(['1 a/one.md', '2 three.md'])
  // The page that asked is told that its request 7 has ended, although the file was shown in
  // another window.
  expect(first.page.pushed).toContainEqual(['lv::side-bar-open-ended', 7])
})

test.each<[string, (window: FakeWindow, path: string) => unknown]>([
  ['the side bar creates', (window, path) => desktop.receive(window, 'lv::open-file', path)],
  ['the palette finds', (window, path) => desktop.receive(window, 'lv::open-file-by-window-id', 1, path)],
  ['a menu names', (window, path) => openFileOrFolder(window as unknown as DesktopWindow, path)],
  ['a dialog returns', (_, path) => mainEvents.emit('app-open-files-by-id', 1, [path])],
])('keys wait from the start for a file that %s', async (_, open) => {
  await launchAgain('a/one.md')
  const [window] = desktop.windows as [FakeWindow]
  // Set only after the first file is open, so that opening does not count.
  const holdKeys = vi.spyOn(window.page, 'holdKeys')
  open(window, join(folder, 'three.md'))
  // Checked without an `await` after `open`: the keys must be held before the first asynchronous
  // step, or what is typed meanwhile could go to the old document.
  expect(holdKeys).toHaveBeenCalledOnce()
  await expect.poll(() => opened).toContain('1 three.md')
})

describe('the preferences window', () => {
  test('there is one, in the middle of the screen, and it closes when its page has sent its last edit', async () => {
    app.openSettingsWindow('editor')
    app.openSettingsWindow('files')
    // The editor window and one preferences window: the second call only sends the open page to
    // another tab.
    expect(desktop.windows).toHaveLength(2)
    const [, settings] = desktop.windows
    expect(settings?.options).toMatchObject({ x: 25, y: 26 })
    expect(settings?.page.addresses[0]).toMatch(/&wid=2&type=settings%2Feditor&/)
    expect(settings?.page.pushed).toContainEqual(['settings::change-tab', 'files'])

    const refuse = vi.fn()
    // The first attempt to close is refused and the page is told of it. The window goes when the
    // page answers with `lv::settings-may-close`.
    settings?.emit('close', { refused: false, refuse })
    expect(refuse).toHaveBeenCalled()
    expect(settings?.page.pushed).toContainEqual(['settings::before-close'])
    expect(settings?.isDestroyed).toBe(false)
    if (settings) await desktop.receive(settings, 'lv::settings-may-close')
    expect(settings?.isDestroyed).toBe(true)
    expect(desktop.hasQuit).toBe(false)
  })

  test('it alone chooses the program that uploads images', async () => {
    app.openSettingsWindow()
    const [editor, settings] = desktop.windows as [FakeWindow, FakeWindow]
    await desktop.receive(editor, 'lv::set-user-data', { cliScript: '/evil.sh' })
    expect(accessor.dataCenter.getItem('cliScript')).toBeUndefined()
    // The refusal is not silent: the last message to the editor's page is a notification.
    expect(editor.page.pushed.at(-1)?.[0]).toBe('lv::show-notification')
    await desktop.receive(settings, 'lv::set-user-data', { cliScript: '/up.sh' })
    expect(accessor.dataCenter.getItem('cliScript')).toBe('/up.sh')
  })
})

test('a refused preference goes back to the page that sent it, a stored one to every page', () => {
  const [window] = desktop.windows as [FakeWindow]
  window.page.pushed.length = 0
  // The value 99 is not stored; the page gets the valid 16 back, so that it does not go on showing
  // what was refused.
  desktop.receive(window, 'lv::set-user-preference', { fontSize: 99 })
  expect(window.page.pushed).toMatchObject([
    ['lv::user-preference', { fontSize: 16 }],
    ['lv::show-notification', { type: 'error' }],
  ])
  window.page.pushed.length = 0
  desktop.receive(window, 'lv::set-user-preference', { titleBarStyle: 'native' })
  desktop.receive(window, 'lv::set-user-preference', { fontSize: 20, titleBarStyle: 'custom' })
  // Only `fontSize` is pushed: neither the `titleBarStyle` sent alone nor the one beside it comes
  // back to the page.
  expect(window.page.pushed).toEqual([['lv::user-preference', { fontSize: 20 }]])
})

test('a window that vanishes is forgotten, with its menu and its watches, and nobody is asked', async () => {
  vi.spyOn(log, 'error').mockReturnValue()
  const dialogs = { showMessage: vi.fn(async () => ({ button: 0 })) }
  // Put in place so that any question to the user would be noticed.
  Object.assign(desktop, { dialogs })
  const rendererGone = vi.spyOn(accessor.sessionHost, 'rendererGone')
  const removeMenu = vi.spyOn(accessor.menu, 'removeWindowMenu')
  const [editor] = accessor.windowManager.editors
  // Both events come in the same turn, so the window is already closed before anything that waits
  // can run.
  desktop.windows[0]?.page.emit('gone', { reason: 'killed', exitCode: 0 })
  desktop.windows[0]?.emit('closed')
  await new Promise(setImmediate)
  expect(dialogs.showMessage).not.toHaveBeenCalled()
  expect(rendererGone).toHaveBeenCalledWith(editor)
  expect(removeMenu).toHaveBeenCalledWith(1)
  expect(accessor.windowManager.windowCount).toBe(0)
  // The editor was fetched before the window closed; whoever still holds it finds no id and no
  // window in it.
  expect(editor).toMatchObject({ id: null, nativeWindow: null })
})

test('the newest of the remaining windows is the one in use', () => {
  const { windowManager } = accessor
  for (let count = 0; count < 2; count += 1) app.createEditorWindow()
  // Windows 2 and 3 exist now, but creating them does not change which one is active.
  expect(windowManager.getActiveEditorId()).toBe(1)
  desktop.windows[2]?.emit('focus')
  app.openSettingsWindow()
  desktop.windows[3]?.emit('focus')
  // The preferences window, number 4, got the focus last but is no editor, so 3 stays the active
  // one.
  expect(windowManager.getActiveEditorId()).toBe(3)
  windowManager.forceCloseById(3)
  windowManager.forceCloseById(4)
  // Windows 1 and 2 remain. The test sent 2 no focus, and it is not chosen although it was created
  // later.
  expect(windowManager.getActiveEditorId()).toBe(1)
  // An id that no window has gives false and does not throw.
  expect(windowManager.forceCloseById(99)).toBe(false)
})

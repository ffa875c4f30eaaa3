/*
 * Runs commands and page requests of the main process against a fake desktop. Most tests send a
 * message with `receive`, as a page would, and then look at what was pushed to the window, emitted
 * on `mainEvents` or called on a spy. The fake is new for each test, while `mainEvents` is shared
 * and therefore emptied afterwards, or listeners of one test would hear the next.
 */
import { realpathSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Desktop } from 'shell'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { COMMANDS } from '#common/commands'
import { createFakeAccessor, type FakeWindow } from '../app/testing/fakeDesktop'
import { mainEvents } from '../events'
import { guideFolder } from '../places'
import { registerReadingModeRequests } from './readingMode'

let fake: ReturnType<typeof createFakeAccessor>
let window: FakeWindow

beforeEach(() => {
  fake = createFakeAccessor()
  window = fake.desktop.createWindow({})
})
afterEach(() => {
  vi.unstubAllEnvs()
  mainEvents.unsubscribeAll()
  rmSync(fake.userDataPath, { recursive: true })
})

function file(name: string, content: string | Uint8Array = ''): string {
  // The folder may be reached through a symbolic link. With its real path, the names made here
  // equal those that come back resolved.
  const path = join(realpathSync(fake.userDataPath), name)
  writeFileSync(path, content)
  return path
}

test('every command id has a handler', () => {
  // Comparing the ids that are left over, instead of a boolean, makes a failure name the missing
  // commands.
  expect(Object.values(COMMANDS).filter((id) => !fake.accessor.commandManager.has(id))).toEqual([])
})

test('one check for updates runs at a time, and only consent downloads', async () => {
  const { desktop } = fake
  const { updates } = desktop
  const [check, download, install] = (['check', 'download', 'quitAndInstall'] as const).map((name) =>
    vi.spyOn(updates, name),
  )
  const other = desktop.createWindow({})
  // The second request comes while the first check still runs, so it starts nothing, and the error
  // reaches only the window that asked first.
  desktop.receive(window, 'lv::check-for-update')
  desktop.receive(other, 'lv::check-for-update')
  updates.emit('error', new Error('No network'))
  expect([window.page.pushed, other.page.pushed]).toEqual([[['lv::UPDATE_ERROR', 'No network']], []])

  // The error ended the first check, so this request starts another: two calls for three requests.
  desktop.receive(other, 'lv::check-for-update')
  expect(check).toHaveBeenCalledTimes(2)
  updates.emit('available')
  // The refusal comes first and the consent second, so a single download shows that the refusal
  // started none.
  for (const needUpdate of [false, true]) desktop.receive(other, 'lv::NEED_UPDATE', { needUpdate })
  expect(download).toHaveBeenCalledOnce()
  updates.emit('downloaded')
  expect(other.page.pushed.map(([name]) => name)).toEqual(['lv::UPDATE_AVAILABLE', 'lv::UPDATE_DOWNLOADED'])
  await vi.waitFor(() => expect(install).toHaveBeenCalledOnce(), 60_000)
})

test('a drop opens Markdown files, and asks for pandoc once', async () => {
  // A path that leads nowhere makes pandoc missing even on a machine that has it.
  vi.stubEnv('QUIRELLE_PANDOC', join(fake.userDataPath, 'no-such-program'))
  const opened: string[] = []
  mainEvents.on('app-open-file-by-id', (_, path) => opened.push(path))
  const paths = ['picture.png', 'a.md', 'LETTER.DOCX', 'b.md', 'letter.docx'].map((name) => file(name))
  await fake.desktop.receive(window, 'lv::window::drop', paths)
  expect(opened).toEqual([paths[1], paths[3]])
  // The array must match in length too: two documents need pandoc, yet there is one notice. The
  // picture is named last, after the whole drop has been gone through.
  expect(window.page.pushed).toMatchObject([
    ['lv::pandoc-not-exists', { title: 'Import warning' }],
    ['lv::show-notification', { message: 'Quirelle cannot open picture.png.' }],
  ])
})

test('of several files to import, all are opened', async () => {
  const opened: string[] = []
  mainEvents.on('app-open-markdown-by-id', (_, markdown) => opened.push(markdown.trim()))
  const paths = [file('ONE.HTML', '<b>one</b>'), file('two.html', 'two')]
  await fake.desktop.receive(window, 'lv::window::drop', paths)
  expect(opened).toEqual(['**one**', 'two'])
})

test('a file is looked for where the last one was opened, which a page of the guide is not', async () => {
  const { menu } = fake.accessor
  const showOpen = vi.fn(async (_window: unknown, _box: object) => [])
  // `openFile` reads `desktop.dialogs` when it runs, so dialogs replaced after registration are
  // used. The empty answer stands for a cancelled dialog.
  Object.assign(fake.desktop, { dialogs: { showOpen } })
  menu.addRecentlyUsedDocument(file('a.md'))
  menu.addRecentlyUsedDocument(join(guideFolder, 'markdown-syntax.md'))
  // The folder is noted some time after the call, hence the wait. Calling `file('a.md')` again
  // just rewrites the file and gives the same path.
  await vi.waitFor(() => expect(menu.lastFolder).toBe(dirname(file('a.md'))), 60_000)
  await fake.desktop.receive(window, 'lv::cmd-open-file')
  expect(showOpen.mock.lastCall?.[1]).toMatchObject({ defaultPath: menu.lastFolder })
  expect(await fake.desktop.receive(window, 'lv::get-recently-used-documents')).toHaveLength(1)
})

test('only a file that saving would damage is asked about before it is edited', async () => {
  const showMessage = vi.fn(async () => ({ button: 0 }))
  const desktop = { messages: fake.desktop.messages, dialogs: { showMessage } }
  fake.accessor.preferences.setItem('autoGuessEncoding', false)
  registerReadingModeRequests(desktop as unknown as Desktop, fake.accessor.preferences)
  const confirm = (path: string) => fake.desktop.receive(window, 'lv::confirm-editing', path)
  // The byte 0xff cannot occur in UTF-8, and with guessing turned off no other encoding is tried,
  // so saving could not give the same bytes back.
  const damaged = file('damaged.md', Uint8Array.of(0x61, 0xff, 0x62))
  // A file that cannot be read, here one that does not exist, may be edited without a question.
  expect([await confirm(file('sound.md', 'é')), await confirm(`${damaged}.gone`)]).toEqual([true, true])
  expect(showMessage).not.toHaveBeenCalled()
  expect(await confirm(damaged)).toBe(false)
  showMessage.mockResolvedValue({ button: 1 })
  expect(await confirm(damaged)).toBe(true)
})

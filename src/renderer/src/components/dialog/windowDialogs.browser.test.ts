/*
 * Opens a window's dialogs by bus events and store calls, works them with the keyboard and mouse,
 * and checks what reaches the page, the bus and the faked main process. Each test begins with a
 * fresh page and a newly mounted app, which is unmounted afterwards. Dialogs may appear late, so a
 * test waits for `isOpen` before it presses keys.
 */
import '../../assets/styles/index.css'
import '../../testing/fakeMain'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { type App, createApp, effectScope } from 'vue'
import { emitter, subscribe } from '../../bus'
import { createDocumentState, useEditorStore } from '../../store/editor'
import { useListenForMainStore } from '../../store/listenForMain'
import { beginPage, main } from '../../testing/fakeMain'
import WindowDialogs from './windowDialogs.vue'

let app: App
const dialog = page.getByRole('dialog')
/**
 * The long timeout leaves time for a dialog whose code is still being loaded.
 */
const isOpen = () => expect.element(dialog, { timeout: 30_000 }).toBeVisible()
const isClosed = () => expect.element(dialog).not.toBeInTheDocument()

function mount(): void {
  app = createApp(WindowDialogs)
  app.mount(document.body.appendChild(document.createElement('div')))
}

beforeEach(async () => {
  await page.viewport(900, 700)
  beginPage()
  mount()
})
afterEach(() => app.unmount())

describe('the viewer', () => {
  const transform = () => document.querySelector<HTMLElement>('.media-viewer-stage > *')?.style.transform

  async function view(size: number): Promise<void> {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"/>`
    emitter.emit('show-media', { kind: 'image', url: `data:image/svg+xml,${encodeURIComponent(svg)}` })
    await isOpen()
    // A visible dialog is not enough: the keys wait until the image can be copied.
    await expect.element(page.getByRole('button', { name: 'Copy image' })).toBeEnabled()
  }

  // One step of zoom is a factor of 1.25, and 1 / 1.25 = 0.8 is one step out. `1` resets both
  // scale and position. An arrow moves the image by 40 pixels against its direction, with Shift by
  // 160. The last two rows end on the same button, the second after going backwards first, so the
  // focus has to go round within the dialog.
  test.each([
    ['+', 'translate(0px, 0px) scale(1.25)'],
    ['++{ArrowUp}1', 'translate(0px, 0px) scale(1)'],
    ['{ArrowRight}{Shift>}{ArrowDown}{/Shift}', 'translate(-40px, -160px) scale(1)'],
    ['{Tab}{Tab}{Enter}', 'translate(0px, 0px) scale(0.8)'],
    ['{Shift>}{Tab}{/Shift}{Tab}{Tab}{Enter}', 'translate(0px, 0px) scale(0.8)'],
  ])('follows the keys %s', async (keys, expected) => {
    await view(50)
    await userEvent.keyboard(keys)
    expect(transform()).toBe(expected)
  })

  test('fits what is large, consumes all keys and gives the focus back', async () => {
    const field = document.body.appendChild(document.createElement('input'))
    onTestFinished(() => field.remove())
    const heard = vi.fn()
    // Listens where keys end up after bubbling: not even the Escape that closes the viewer may get
    // this far.
    document.addEventListener('keydown', heard)
    onTestFinished(() => document.removeEventListener('keydown', heard))
    field.focus()
    await view(2000)
    // In a window of 900 by 700, an image of 2000 pixels has to shrink to a scale from 0.2 to
    // below 0.3, which is 400 to under 600 pixels.
    expect(transform()).toMatch(/scale\(0\.2\d*\)/)
    await userEvent.keyboard('a {Escape}')
    await isClosed()
    expect([heard.mock.calls, document.activeElement]).toEqual([[], field])
  })

  test('stays closed when it was closed while it loaded', async () => {
    emitter.emit('show-media', { kind: 'image', url: '' })
    // Comes right behind the first request, before the viewer can have loaded; the later request
    // has to win.
    emitter.emit('show-media', null)
    // Serves as a time mark: once this dialog shows, a viewer that opened wrongly would have had
    // time to appear.
    emitter.emit('aboutDialog')
    await expect
      .element(page.getByRole('heading', { name: 'Quirelle', exact: true }), { timeout: 30_000 })
      .toBeVisible()
    expect(document.querySelector('.image-viewer')).toBeNull()
  })
})

test('no command reaches the document behind a dialog, and every one does once it is closed', async () => {
  useEditorStore().UPDATE_CURRENT_FILE(createDocumentState({}, 'a'))
  const heard: string[] = []
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  scope.run(() => {
    useListenForMainStore().LISTEN_FOR_EDIT()
    useListenForMainStore().LISTEN_FOR_PARAGRAPH_INLINE_STYLE()
    for (const name of ['deleteParagraph', 'format', 'lv::tabs-cycle-right'] as const)
      subscribe(name, () => heard.push(name))
  })
  const press = () => {
    main.push('lv::editor-edit-action', 'deleteParagraph')
    main.push('lv::editor-format-action', { type: 'strong' })
    main.push('lv::tabs-cycle-right')
  }
  emitter.emit('aboutDialog')
  await isOpen()
  press()
  expect(heard).toEqual([])
  await userEvent.keyboard('{Escape}')
  press()
  // Each name occurs once, so what was pushed while the dialog was open is dropped, not delivered
  // later.
  expect(heard).toEqual(['deleteParagraph', 'format', 'lv::tabs-cycle-right'])
})

test('renaming takes a name, and nothing that leaves the folder', async () => {
  useEditorStore().UPDATE_CURRENT_FILE(
    createDocumentState({ pathname: '/notes/a.md', filename: 'a.md' }, 'a'),
  )
  const renames: unknown[] = []
  main.handlers['lv::rename'] = (request: unknown) => renames.push(request)
  useEditorStore().RESPONSE_FOR_RENAME()
  await isOpen()
  const field = dialog.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  // An empty name, the parent folder and a path that leads out of the folder are all refused with
  // the same message.
  for (const name of ['', '..', '../b.md']) {
    await field.fill(name)
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('alert')).toHaveTextContent('Enter a file name')
  }
  await field.fill('b')
  // This Enter belongs to a composition, so it must not confirm the name.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true }))
  expect(renames).toEqual([])
  await userEvent.keyboard('{Enter}')
  // `b` was typed without an extension; it gets the `.md` of the old name and stays in `/notes`.
  expect(renames).toEqual([{ id: 'a', newPathname: '/notes/b.md' }])
})

test("the export dialog begins with the last choices, and offers the user's themes", async () => {
  localStorage.setItem('export-settings', JSON.stringify({ pageSize: 'A3', fontSize: 18, headerType: 1 }))
  onTestFinished(() => localStorage.clear())
  // The app from `beforeEach` was mounted before the settings were stored, so it is replaced by
  // one that starts with them.
  app.unmount()
  mount()
  Object.assign(window.quirelle, { paths: { userDataPath: '/user' } })
  Object.assign(fileUtils, {
    isDirectory: async () => true,
    isFile: async () => true,
    // Only the first counts as a theme: the case of its extension does not matter, while `.css`
    // has no name before the dot. That makes one of the four options expected below.
    readdir: async () => ['mine.CSS', '.css', 'a.txt'],
    readFile: async () => '/** My Theme */',
  })
  const exported = vi.fn()
  onTestFinished(subscribe('export', exported))
  emitter.emit('showExportDialog', 'pdf')
  await isOpen()
  await page.getByRole('tab', { name: 'Theme' }).click()
  await page.getByText('GitHub (Default)').click()
  await expect.poll(() => page.getByRole('option').all()).toHaveLength(4)
  await page.getByRole('option', { name: 'My Theme' }).click()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  // The default keeps the destructuring from throwing when nothing was exported; the expectation
  // then fails instead.
  const [[options] = []] = exported.mock.calls
  expect(options).toMatchObject({ type: 'pdf', pageSize: 'A3', theme: 'mine.CSS', header: { type: 1 } })
  // The stored font size of 18 is not handed to the export, yet it has to remain in the stored
  // settings, as the last expectation checks.
  expect([options.fontSize, options.footer]).toEqual([undefined, undefined])
  expect(JSON.parse(localStorage.getItem('export-settings') ?? '')).toMatchObject({
    theme: 'mine.CSS',
    fontSize: 18,
  })
})

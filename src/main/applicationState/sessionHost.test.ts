import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { MessageBox } from 'shell'
import { afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createFileLocation } from './identity'
import { MoveJournal } from './moveJournal'
import { TestApplication } from './test/application'
import type { SimulatedPage, Tab } from './test/simulatedPage'

const home = mkdtempSync(join(tmpdir(), 'quirelle-session-'))
let folder: string
let application: TestApplication | undefined
/** What the user was asked, and what is answered, perhaps later: the index of a button, or a path to save to. */
let asked: MessageBox[]
let answers: (number | string | Promise<number>)[]
beforeEach(() => {
  folder = mkdtempSync(join(home, 'test-'))
  mkdirSync(join(folder, 'documents'))
  asked = []
  answers = []
  // Failures that the user is told are logged as well.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  application?.kill()
  application = undefined
})
afterAll(async () => {
  // What was still being written makes its folders anew.
  await wait(500)
  rmSync(home, { recursive: true })
})

/** Starts on what the last start left, as after a kill. */
async function start(...files: string[]): Promise<{ app: TestApplication; page: SimulatedPage }> {
  application?.kill()
  const app = new TestApplication(folder, {
    user: {
      choose: async (box) => {
        asked.push(box)
        return Number(await answers.shift())
      },
      save: async () => String(await answers.shift()),
    },
  })
  application = app
  const [page] = await app.start(files.map((path) => ({ path, isDir: false })))
  if (!page) throw new Error('There is no window')
  return { app, page }
}

function firstTab(page: SimulatedPage): Tab {
  const [tab] = page.tabs
  if (!tab) throw new Error('There is no tab')
  return tab
}

async function type(page: SimulatedPage, text: string, tab = firstTab(page)): Promise<void> {
  page.type(tab.id, text)
  await page.checkpoint()
}

const pathOf = (name: string) => join(folder, 'documents', name)
const read = (name: string) => readFileSync(pathOf(name), 'utf8')
function note(name: string, text: string): string {
  writeFileSync(pathOf(name), text)
  return pathOf(name)
}

describe('after a kill', () => {
  test('a window is back with its text, folds and place', async () => {
    const { page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    page.scroll(firstTab(page).id, 40)
    await type(page, 'typed')
    const restored = (await start()).page
    expect(restored.windowId).toBe(page.windowId)
    expect(restored.tabs).toMatchObject([
      { id: firstTab(page).id, text: 'typed', isSaved: false, scrollTop: 40, folds: ['heading-40'] },
      { text: 'b', isSaved: true },
    ])
  })

  test('unsaved text of a window that was not opened is offered until it is taken', async () => {
    await type((await start()).page, 'typed')
    for (const name of ['a.md', 'b.md']) {
      const { page } = await start(note(name, name))
      expect(page.initialization?.unsavedElsewhere).toEqual(['Untitled-1'])
    }
    const { app, page } = await start()
    await page.restoreUnsaved()
    const restored = (await app.loaded()).find(({ windowId }) => windowId !== page.windowId)
    expect(restored?.tabs).toMatchObject([{ text: 'typed', isSaved: false }])
    expect((await start()).page.initialization?.unsavedElsewhere).toBeUndefined()
  })

  test('a document whose file was just moved is found where it went', async () => {
    const source = note('a.md', 'a')
    const { page } = await start(source)
    const move = [source, pathOf('moved.md')].map(createFileLocation)
    const [from, to] = move
    if (from && to)
      await new MoveJournal(join(folder, 'userData')).begin(page.windowId, { source: from, destination: to })
    renameSync(source, pathOf('moved.md'))
    expect((await start()).page.tabs).toMatchObject([{ text: 'a', document: { title: 'moved.md' } }])
  })
})

describe('opening', () => {
  test('shows a file that is open already, and replaces an empty new tab', async () => {
    const { app, page } = await start()
    const open = (name: string) =>
      app.accessor.sessionHost.openFile(app.editorOf(page), pathOf(name), {}, true)
    note('a.md', 'a')
    await open('a.md')
    await open('a.md')
    await vi.waitFor(() => expect(page.tabs).toMatchObject([{ text: 'a' }]))
    await expect(open('missing.md')).rejects.toMatchObject({ title: 'Unable to open "missing.md"' })
  })

  test('of previews keeps the last one clicked, and a tab that was typed in', async () => {
    const { app, page } = await start()
    const editor = app.editorOf(page)
    const preview = (name: string, requestId: number) =>
      app.accessor.sessionHost.openFile(editor, note(name, name), { preview: true, requestId }, true)
    await Promise.all([preview('a', 1), preview('b', 2)])
    await vi.waitFor(() => expect(page.tabs.map(({ text }) => text)).toEqual(['b']))
  })

  test('numbers new documents', async () => {
    const { page } = await start()
    await page.create()
    await page.create('text')
    await vi.waitFor(() => expect(page.tabs).toHaveLength(3))
    expect(page.tabs.map(({ document }) => document.title)).toEqual([
      'Untitled-1',
      'Untitled-2',
      'Untitled-3',
    ])
  })

  test('a folder gives the page a new context and keeps what is typed meanwhile', async () => {
    const { app, page } = await start()
    mkdirSync(pathOf('folder'))
    const changed = app.accessor.sessionHost.changeFolder(app.editorOf(page), pathOf('folder'), false)
    page.type(firstTab(page).id, 'typed')
    await changed
    await vi.waitFor(() => expect(page.initialization?.projectRoots.roots).toHaveLength(1))
    expect(await page.checkpoint()).toMatchObject({ status: 'persisted' })
    const restored = (await start()).page
    expect(restored.tabs).toMatchObject([{ text: 'typed' }])
    expect(restored.initialization?.snapshot.workspace?.roots).toHaveLength(1)
  })
})

describe('saving', () => {
  test('asks where a new document goes, and writes exactly there', async () => {
    const { page } = await start()
    await type(page, 'typed')
    answers = [pathOf('no extension')]
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    expect(read('no extension')).toBe('typed')
    expect(firstTab(page)).toMatchObject({ isSaved: true, document: { title: 'no extension' } })
  })

  test('asks before it replaces what another program wrote, once for each version', async () => {
    const { page } = await start(note('a.md', 'a'))
    await type(page, 'mine')
    note('a.md', 'theirs')
    answers = [1]
    expect(await page.save(firstTab(page).id)).toEqual({ status: 'canceled' })
    expect(read('a.md')).toBe('theirs')
    answers = [0]
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    rmSync(pathOf('a.md'))
    await type(page, 'again')
    await page.save(firstTab(page).id)
    expect([read('a.md'), asked.length]).toEqual(['again', 2])
  })

  test('to one path from two windows loses neither text without a question', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    app.openWindow()
    const other = (await app.loaded())[1]
    if (!other) throw new Error('There is no second window')
    await app.accessor.sessionHost.openFile(app.editorOf(other), pathOf('a.md'), {}, true)
    await vi.waitFor(() => expect(firstTab(other).text).toBe('a'))
    await type(page, 'one')
    await type(other, 'two')
    answers = [1]
    const results = await Promise.all([page, other].map((each) => each.save(firstTab(each).id)))
    expect(results.map(({ status }) => status).sort()).toEqual(['canceled', 'saved'])
    expect(['one', 'two']).toContain(read('a.md'))
  })

  test.each(['Save As', 'Rename'])('%s refuses the path of another tab', async (action) => {
    const { app, page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    const { id } = firstTab(page)
    answers = [pathOf('b.md')]
    if (action === 'Save As') await page.save(id, true)
    else {
      const renamed = app.accessor.sessionHost.renameDocument(page.windowId, id, pathOf('b.md'))
      await expect(renamed).rejects.toThrow('already open')
    }
    expect([read('a.md'), read('b.md')]).toEqual(['a', 'b'])
  })
})

describe('moving', () => {
  test('a folder takes its open documents along, typed text and all', async () => {
    mkdirSync(pathOf('old'))
    const { app, page } = await start(note('old/a.md', 'a'))
    await type(page, 'typed')
    await app.accessor.sessionHost.moveResource(page.windowId, pathOf('old'), pathOf('new'), async () =>
      renameSync(pathOf('old'), pathOf('new')),
    )
    await vi.waitFor(() =>
      expect(firstTab(page).document.resource).toMatchObject({ location: { path: pathOf('new/a.md') } }),
    )
    await page.save(firstTab(page).id)
    expect([read('new/a.md'), readdirSync(pathOf('.'))]).toEqual(['typed', ['new']])
  })

  test.runIf(existsSync('/dev/shm'))('takes a file to another disk', async () => {
    const elsewhere = mkdtempSync('/dev/shm/quirelle-session-')
    onTestFinished(() => rmSync(elsewhere, { recursive: true }))
    const { app, page } = await start(note('a.md', 'a'))
    page.type(firstTab(page).id, 'typed')
    answers = [join(elsewhere, 'b.md')]
    await app.accessor.sessionHost.moveDocument(page.windowId, firstTab(page).id)
    expect(readdirSync(elsewhere)).toEqual(['b.md'])
    expect(readdirSync(join(folder, 'documents'))).toEqual([])
    await page.save(firstTab(page).id)
    expect(readFileSync(join(elsewhere, 'b.md'), 'utf8')).toBe('typed')
  })

  test('and saving at the same time leave one file, with the text', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    const { id } = firstTab(page)
    const { sessionHost } = app.accessor
    await type(page, 'typed')
    // The rename is refused when a save was first.
    const renamed = sessionHost.renameDocument(page.windowId, id, pathOf('b.md')).catch(() => {})
    const saves = await Promise.all([page.save(id), page.save(id)])
    await renamed
    expect(saves.map(({ status }) => status)).toEqual(['saved', 'saved'])
    const [name = '', ...others] = readdirSync(pathOf('.'))
    expect([others, read(name), firstTab(page).document.title]).toEqual([[], 'typed', name])
  })
})

describe('closing', () => {
  test('gives up text only when the user says so', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    const { id } = firstTab(page)
    answers = [2]
    expect(await page.close([id])).toEqual({ status: 'canceled' })
    answers = [1]
    expect(await page.close([id])).toEqual({ status: 'closed' })
    await vi.waitFor(() => expect(page.tabs).toEqual([]))
    await page.create('more')
    await vi.waitFor(() => expect(page.tabs).toHaveLength(1))
    answers = [1]
    await app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await vi.waitFor(() => expect(app.desktop.hasQuit).toBe(true))
    expect((await start()).page.tabs).toMatchObject([{ text: '' }])
  })

  test.each(['window', 'tab'])('a %s waits for a save that is under way', async (what) => {
    const { app, page } = await start(note('a.md', 'a'))
    const { id } = firstTab(page)
    page.type(id, 'typed')
    const saved = page.save(id)
    if (what === 'tab') await page.close([id])
    else await app.accessor.sessionHost.closeWindow(app.editorOf(page))
    expect([asked, await saved, read('a.md')]).toEqual([
      [],
      expect.objectContaining({ status: 'saved' }),
      'typed',
    ])
  })

  test('is cancelled by text that was typed after the decision', async () => {
    const { page } = await start()
    await type(page, 'typed')
    const tab = firstTab(page)
    answers = [new Promise((resolve) => setTimeout(resolve, 100, 1))]
    const closed = page.close([tab.id])
    await vi.waitFor(() => expect(asked).toHaveLength(1))
    page.type(tab.id, 'typed more')
    expect(await closed).toEqual({ status: 'canceled' })
    expect((await start()).page.tabs).toMatchObject([{ text: 'typed more' }])
  })

  test('a quit holds until every window has agreed', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    answers = [2]
    app.desktop.quit()
    await vi.waitFor(() => expect(asked).toHaveLength(1))
    answers = [0, pathOf('saved.md')]
    await vi.waitFor(() => {
      app.desktop.quit()
      expect(app.desktop.hasQuit).toBe(true)
    })
    expect(read('saved.md')).toBe('typed')
    expect((await start()).page.tabs).toMatchObject([{ text: 'typed', isSaved: true }])
  })

  test('a page that does not answer is closed from what was stored last, when the user wants that', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    page.isHanging = true
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    answers = [0, 1]
    const closed = app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(5000)
      expect(asked).toHaveLength(2)
    })
    vi.useRealTimers()
    await closed
    expect(asked.map(({ message }) => message)).toEqual(['Quirelle has crashed', 'Save changes'])
    expect(app.pages).toEqual([])
  })
})

describe('without storage', () => {
  const state = () => join(folder, 'userData', 'state')
  const spoil = (text: string) => {
    rmSync(state(), { recursive: true, force: true })
    mkdirSync(state(), { recursive: true })
    writeFileSync(join(state(), 'application-state.json'), text)
  }

  test('files open, are saved and close; closing the window is a question', async () => {
    spoil('{"schemaVersion":2}')
    const { app, page } = await start(note('a.md', 'a'))
    expect(page.initialization?.persistenceAvailable).toBe(false)
    const editor = app.editorOf(page)
    await app.accessor.sessionHost.openFile(editor, note('b.md', 'b'), {}, true)
    await vi.waitFor(() => expect(page.tabs).toHaveLength(2))
    page.type(firstTab(page).id, 'typed')
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    expect(await page.close([firstTab(page).id])).toEqual({ status: 'closed' })
    await vi.waitFor(() => expect(page.tabs).toMatchObject([{ text: 'b' }]))
    answers = [1, 0]
    await app.accessor.sessionHost.closeWindow(editor)
    expect(app.pages).toHaveLength(1)
    await app.accessor.sessionHost.closeWindow(editor)
    await vi.waitFor(() => expect(app.desktop.hasQuit).toBe(true))
    expect(asked).toMatchObject([{ defaultButton: 1 }, { defaultButton: 1 }])
  })

  test('typed text is still kept', async () => {
    spoil('{"schemaVersion":2}')
    await type((await start()).page, 'typed')
    const { initialization } = (await start()).page
    expect(initialization).toMatchObject({ persistenceAvailable: false, unsavedElsewhere: ['Untitled-1'] })
  })

  test('a damaged session is set aside, what was typed in it is offered, and the new one is stored', async () => {
    await type((await start()).page, 'typed')
    const half = '{"schemaVersion":1,'
    spoil(half)
    const { page } = await start()
    await vi.waitFor(() => expect(page.notices).toEqual([expect.stringContaining('damaged')]))
    expect(page.initialization).toMatchObject({
      persistenceAvailable: true,
      unsavedElsewhere: ['Untitled-1'],
    })
    const aside = readdirSync(state()).filter((name) => name.includes('damaged'))
    expect(aside.map((name) => readFileSync(join(state(), name), 'utf8'))).toEqual([half])

    await type(page, 'typed anew')
    expect((await start()).page.tabs).toMatchObject([{ text: 'typed anew' }])
  })
})

test('a window that could not join the session can be closed', async () => {
  const { app } = await start()
  const prepared = await app.accessor.sessionHost.prepareNewWindow(null, [], [])
  const editor = app.openWindow(Object.assign(prepared, { contents: [] }))
  await expect(app.loaded()).rejects.toThrow('Invalid window registration')
  expect(editor.nativeWindow?.isVisible).toBe(true)
  await app.accessor.sessionHost.closeWindow(editor)
  expect(app.pages).toHaveLength(1)
})

test('a window that vanishes with unsaved text comes back', async () => {
  const { app, page } = await start()
  app.openWindow()
  await app.loaded()
  await type(page, 'typed')
  app.desktop.windows[0]?.destroy()
  await vi.waitFor(() => expect(app.pages).toHaveLength(2), 3000)
  await vi.waitFor(() => expect(app.pages[1]?.tabs).toMatchObject([{ text: 'typed' }]))
})

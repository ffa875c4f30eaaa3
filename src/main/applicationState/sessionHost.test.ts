/*
 * Runs the session host inside a test application and checks what a user would find: the tabs of a
 * page, the files on disk and the questions asked. A second `start` in a test plays the next start
 * of the program, which has to cope with what the first one left behind. Answers are put into
 * `user.answers` before the action that asks: a path for a file dialog, or the number of a button,
 * where 0 goes ahead and 1 declines. News can reach a page after the call that caused it has
 * ended, so such expectations wait in `eventually`.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { EditorWindow } from '../windows/editorWindow'
import { locationOf } from './records/identity'
import { MoveJournal } from './storage/moveJournal'
import { TestApplication } from './testing/application'
import { eventually, firstTab, inAnHour, note, pathOf, read, start, type, user } from './testing/user'

describe('after a kill', () => {
  test('a window is back with its text, folds and place', async () => {
    const { page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    page.scroll(firstTab(page).id, 40)
    await type(page, 'typed')
    // The first page was neither saved nor closed, so 'typed' can only come from the stored
    // session. The tab must still count as unsaved.
    const restored = (await start()).page
    expect(restored.windowId).toBe(page.windowId)
    expect(restored.tabs).toMatchObject([
      { id: firstTab(page).id, text: 'typed', isSaved: false, scrollTop: 40, folds: ['heading-40'] },
      { text: 'b', isSaved: true },
    ])
  })

  test.each([
    ['changed', 'theirs'],
    ['deleted', null],
  ])('unsaved text learns that its file was %s', async (_, text) => {
    await type((await start(note('a.md', 'a'))).page, 'typed')
    // The file changes between the two starts, so the restored page has to be told of it although
    // its own text is kept.
    if (text) note('a.md', text)
    else rmSync(pathOf('a.md'))
    const { page } = await start()
    const news = text ? { type: 'change', change: { data: { markdown: text } } } : { type: 'unlink' }
    await eventually(() => expect(page.fileChanges[0]).toMatchObject(news))
  })

  // The columns are the name of the case, the content written over the record, a part of the
  // expected notice, and whether the second start opens another file instead of bringing the
  // window back.
  test.each([
    ['was cut off', '{"schemaVersion":1,"', 'damaged', false],
    ['is of a newer version', '{"schemaVersion":2}', 'newer version', false],
    [
      'is of a newer version, in a window that does not come back,',
      '{"schemaVersion":2}',
      'newer version',
      true,
    ],
  ])('a record that %s stays as it is, and its user learns where', async (_, content, reason, isOther) => {
    await type((await start(note('a.md', 'old'))).page, 'typed')
    const folder = join(user.folder, 'userData', 'recovery')
    const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    // The path depends on identities made at run time, so the record is looked up by its
    // extension.
    const path = join(folder, names.find((name) => name.endsWith('.json')) ?? '')
    writeFileSync(path, content)
    const { page } = await start(...(isOther ? [note('b.md', 'other')] : []))
    // Without a readable record the tab falls back to the text on disk, 'old', and counts as
    // saved.
    expect(page.tabs).toMatchObject([{ text: isOther ? 'other' : 'old', isSaved: true }])
    for (const part of ['a.md', path, reason])
      await eventually(() => expect(page.notices).toEqual([expect.stringContaining(part)]))
    // Typing again creates new unsaved text for the same window. It must be stored elsewhere,
    // since the unreadable record may still be of use to its user.
    await type(page, 'new')
    expect(readFileSync(path, 'utf8')).toBe(content)
  })

  test('unsaved text of a window that was not opened is offered until it is taken', async () => {
    await type((await start()).page, 'typed')
    // One window whose records cannot be read hides no other.
    writeFileSync(join(user.folder, 'userData', 'recovery', '00000000-0000-4000-8000-000000000000'), '')
    // Each of these starts opens a file of its own and does not take the offer, so the second must
    // make it again.
    for (const name of ['a.md', 'b.md']) {
      const { page } = await start(note(name, name))
      expect(page.initialization?.unsavedElsewhere).toEqual(['Untitled-1'])
    }
    const { app, page } = await start()
    await page.restoreUnsaved()
    // The text comes back in a window of its own, not in the one that asked for it.
    const restored = (await app.loaded()).find(({ windowId }) => windowId !== page.windowId)
    expect(restored?.tabs).toMatchObject([{ text: 'typed', isSaved: false }])
    // Once taken, the text belongs to an open window and must not be offered a second time.
    expect((await start()).page.initialization?.unsavedElsewhere).toBeUndefined()
  })

  // The second column is what is typed into the reopened tab before the old text is taken back.
  // With null the tab has nothing to lose and is replaced; with 'other' both texts must survive,
  // the older one under a new title.
  test.each([
    ['takes the place of its tab', null, [['typed', 'a.md']]],
    [
      'stands beside other unsaved text',
      'other',
      [
        ['other', 'a.md'],
        ['typed', 'a (recovered)'],
      ],
    ],
  ])('unsaved text of a file that is open again %s', async (_, other, expected) => {
    await type((await start(note('a.md', 'a'))).page, 'typed')
    // Uses `pathOf`, not `note`, so the file is opened as it is and not written again.
    const { app, page } = await start(pathOf('a.md'))
    if (other) await type(page, other)
    await page.restoreUnsaved()
    const tabsOf = (pages: typeof app.pages) =>
      pages.flatMap(({ tabs }) => tabs.map(({ text, document }) => [text, document.title]))
    expect(tabsOf(await app.loaded())).toEqual(expected)
    // The result must last: the next start shows the same tabs and offers nothing more.
    const next = await start()
    expect(tabsOf(next.app.pages)).toEqual(expected)
    expect(next.page.initialization?.unsavedElsewhere).toBeUndefined()
  })

  test('unsaved text that takes the place of its tab learns that its file was changed', async () => {
    await type((await start(note('a.md', 'a'))).page, 'typed')
    // The reopened tab already shows 'theirs', but the unsaved text was typed over 'a'. After it
    // takes the tab's place, the page must hear of the newer text on disk, or a save would replace
    // it unnoticed.
    const { page } = await start(note('a.md', 'theirs'))
    await page.restoreUnsaved()
    const news = { type: 'change', change: { data: { markdown: 'theirs' } } }
    await eventually(() => expect(page.fileChanges[0]).toMatchObject(news))
  })

  test('of two unsaved texts of one file, the newer gets it', async () => {
    // Each round opens the file afresh and leaves its own unsaved text, so two texts now wait for
    // one path.
    for (const text of ['older', 'newer']) await type((await start(note('a.md', 'a'))).page, text)
    const { app, page } = await start(note('b.md', 'b'))
    await page.restoreUnsaved()
    const tabs = (await app.loaded()).flatMap(({ tabs }) => tabs)
    const titles = Object.fromEntries(tabs.map(({ text, document }) => [text, document.title]))
    // One path can have one tab: 'newer' keeps the file and 'older' becomes a recovered document,
    // so no text is lost.
    expect(titles).toEqual({ b: 'b.md', newer: 'a.md', older: 'a (recovered)' })
  })

  test('a document whose file was just moved is found where it went', async () => {
    const source = note('a.md', 'a')
    const { page } = await start(source)
    // The journal entry is begun and never finished, and the file is then renamed by hand. That is
    // the state after a kill between the move and the storing of the new path.
    await new MoveJournal(join(user.folder, 'userData')).begin(page.windowId, {
      source: locationOf(source),
      destination: locationOf(pathOf('moved.md')),
    })
    renameSync(source, pathOf('moved.md'))
    expect((await start()).page.tabs).toMatchObject([{ text: 'a', document: { title: 'moved.md' } }])
  })
})

test.each([
  ['written', 'theirs'],
  ['deleted', null],
])('a file that is %s while the desktop starts is shown as it is', async (_, text) => {
  const app = new TestApplication(user.folder)
  onTestFinished(() => app.kill())
  // Both texts have the same time, as on a disk whose clock counts seconds.
  const now = new Date()
  // The callback writes or removes the file after it was named as one to open. Because the times
  // are equal, the modification time alone cannot reveal the new text.
  const [page] = await app.start([{ path: note('a.md', 'a', now), isDir: false }], false, async () => {
    if (text) note('a.md', text, now)
    else rmSync(pathOf('a.md'))
  })
  const news = text ? { type: 'change', change: { data: { markdown: text } } } : { type: 'unlink' }
  await eventually(() => expect(page?.fileChanges[0]).toMatchObject(news))
})

test.each([0, 1])(
  'a start gives the keyboard only to the window that was in use last: number %i',
  async (index) => {
    const { app } = await start()
    app.openWindow()
    const page = (await app.loaded())[index]
    if (!page) throw new Error('There is no such window')
    // Makes the chosen window the last used one. The checkpoint then stores that before the next
    // start.
    app.editorOf(page).bringToFront()
    await page.checkpoint()
    // The spy is set after the call above, so it records the calls of the next start only.
    const toFront = vi.spyOn(EditorWindow.prototype, 'bringToFront')
    const { app: next } = await start()
    expect(next.desktop.windows.map(({ isVisible }) => isVisible)).toEqual([true, true])
    const inUse = next.pages.find(({ windowId }) => windowId === page.windowId)
    // `contexts` holds the editor of each call. As a set it allows several calls on the right
    // editor, but none on the other. If the window were not found, the expected set would hold
    // undefined and the test would fail.
    expect(new Set(toFront.mock.contexts)).toEqual(new Set([inUse && next.editorOf(inUse)]))
  },
)

describe('opening', () => {
  test('shows a file that is open already, and replaces an empty new tab', async () => {
    const { app, page } = await start()
    const open = (name: string) =>
      app.accessor.sessionHost.openFile(app.editorOf(page), pathOf(name), {}, true)
    note('a.md', 'a')
    await open('a.md')
    await open('a.md')
    // One entry is expected, so the second call must have found the open tab, and the empty tab
    // from the start must be gone.
    await eventually(() => expect(page.tabs).toMatchObject([{ text: 'a' }]))
    await expect(open('missing.md')).rejects.toMatchObject({ title: 'Unable to open "missing.md"' })
  })

  test('of previews keeps the last one clicked, and a tab that was typed in', async () => {
    const { app, page } = await start()
    const editor = app.editorOf(page)
    const preview = (name: string, requestId: number) =>
      app.accessor.sessionHost.openFile(editor, note(name, name), { preview: true, requestId }, true)
    // Both requests run at once, so the order in which the files are read must not decide. The
    // higher `requestId` marks the later click.
    await Promise.all([preview('a', 1), preview('b', 2)])
    await eventually(() => expect(page.tabs.map(({ text }) => text)).toEqual(['b']))
  })

  test('a file to which another document is being saved leaves it in one tab', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    user.answers = [note('a.md', 'a')]
    // Opening and saving to the same path overlap, and either may come first. The test settles
    // only the outcome: a single tab for a.md, whose text is that of the file.
    await Promise.all([
      app.accessor.sessionHost.openFile(app.editorOf(page), pathOf('a.md'), {}, true),
      page.save(firstTab(page).id, 'save-as'),
    ])
    await page.checkpoint()
    expect(page.tabs.filter(({ document }) => document.title === 'a.md')).toMatchObject([
      { text: read('a.md') },
    ])
  })

  test('a folder with files brings its tabs back, each once, and shows the last file asked for', async () => {
    const [a, b, c] = [note('a.md', 'a'), note('b.md', 'b'), note('c.md', 'c')]
    await start(pathOf('.'), a, b)
    // The folder remembers a.md and b.md from the first start. c.md is added behind them, and a.md
    // is not opened twice but becomes active, since it was named last.
    const { snapshot } = (await start(pathOf('.'), c, a)).page.initialization ?? {}
    expect(snapshot?.documents.map(({ title }) => title)).toEqual(['a.md', 'b.md', 'c.md'])
    expect(snapshot?.activeDocumentId).toBe(snapshot?.documents[0]?.id)
  })

  test('numbers new documents', async () => {
    const { page } = await start()
    // The start has already made one untitled document, so these two get the numbers 2 and 3.
    await page.create()
    await page.create('text')
    await eventually(() => expect(page.tabs).toHaveLength(3))
    expect(page.tabs.map(({ document }) => document.title)).toEqual([
      'Untitled-1',
      'Untitled-2',
      'Untitled-3',
    ])
  })

  test('asks before it shows data as text', async () => {
    // Part of the running Node program serves as real binary data. Its name ends in .md, so the
    // extension cannot give it away.
    const program = readFileSync(process.execPath).subarray(0, 200_000)
    writeFileSync(pathOf('program.md'), program)
    const { app, page } = await start(note('a.md', 'a'), pathOf('program.md'))
    const names = () => page.tabs.map(({ document }) => document.title)
    // At the start such a file is left out with a notice and no question. The count of 2 at the
    // end, one for each call of `open`, confirms it.
    expect([names(), page.notices]).toEqual([['a.md'], [expect.stringContaining('data, not text')]])
    const open = () => app.accessor.sessionHost.openFile(app.editorOf(page), pathOf('program.md'), {}, true)
    for (const [answer, opened] of [
      [1, ['a.md']],
      [0, ['a.md', 'program.md']],
    ] as const) {
      user.answers = [answer]
      await open()
      await eventually(() => expect(names()).toEqual(opened))
    }
    expect(user.asked).toHaveLength(2)
  })

  test('a file that changes while its user is asked whether to open it is shown as it is', async () => {
    const { app, page } = await start()
    // A promise runs its executor at once, so `answer` is already the real resolver when the file
    // is opened. Until it is called, the question stays open.
    let answer = (_: number) => {}
    user.answers = [
      new Promise((resolve) => {
        answer = resolve
      }),
    ]
    const data = note('data.md', '\0\0\0')
    const opened = app.accessor.sessionHost.openFile(app.editorOf(page), data, {}, true)
    await eventually(() => expect(user.asked).toHaveLength(1))
    // The host has already read the file in order to ask. What it read is out of date by the time
    // of the answer, so the page must be given the new text.
    note('data.md', 'text')
    answer(0)
    await opened
    await eventually(() =>
      expect(page.fileChanges).toMatchObject([{ change: { data: { markdown: 'text' } } }]),
    )
  })

  test('a folder gives the page a new context and keeps what is typed meanwhile', async () => {
    const { app, page } = await start()
    mkdirSync(pathOf('folder'))
    const changed = app.accessor.sessionHost.changeFolder(app.editorOf(page), pathOf('folder'), false)
    // Typed after the change of folder began and before it is awaited, so the text arrives while
    // the page is between two contexts.
    page.type(firstTab(page).id, 'typed')
    await changed
    await eventually(() => expect(page.initialization?.projectRoots.roots).toHaveLength(1))
    // The page must be able to store its state under the new context. The next start then proves
    // that both the text and the folder were kept.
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
    // The name has no extension, and none may be added to it.
    user.answers = [pathOf('no extension')]
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    expect(read('no extension')).toBe('typed')
    expect(firstTab(page)).toMatchObject({ isSaved: true, document: { title: 'no extension' } })
  })

  test('asks before it replaces what another program wrote, once for each version', async () => {
    const { page } = await start(note('a.md', 'a'))
    await type(page, 'mine')
    // The later time lets the question say that the other text was written later, which is checked
    // below.
    note('a.md', 'theirs', inAnHour())
    user.answers = [1]
    expect(await page.save(firstTab(page).id)).toEqual({ status: 'canceled' })
    // Declining must leave the foreign text as it is, and the text in the tab is still there for
    // the next attempt.
    expect(read('a.md')).toBe('theirs')
    expect(user.asked[0]?.detail).toContain('written later')
    user.answers = [0]
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    rmSync(pathOf('a.md'))
    await type(page, 'again')
    await page.save(firstTab(page).id)
    // The file was removed after the program's own save. Saving by hand writes it again without a
    // question, so the count stays at the 2 from before.
    expect([read('a.md'), user.asked.length]).toEqual(['again', 2])
  })

  test('automatically never brings back a file that was removed', async () => {
    const { page } = await start(note('a.md', 'a'))
    await type(page, 'mine')
    rmSync(pathOf('a.md'))
    // An automatic save must not undo a removal that the user may have wanted, and it does not ask
    // either.
    expect(await page.save(firstTab(page).id, 'auto-save')).toEqual({ status: 'canceled' })
    expect(readdirSync(pathOf('.'))).toEqual([])
    // The same save by hand succeeds, so the refusal above is due to the automatic reason alone.
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
  })

  test('asks before it makes a folder anew that another program has renamed', async () => {
    mkdirSync(pathOf('notes'))
    const { page } = await start(note('notes/a.md', 'a'))
    await type(page, 'mine')
    // The path of the document now leads into a folder that is gone, so saving would have to
    // create the folder again.
    renameSync(pathOf('notes'), pathOf('renamed'))
    user.answers = [1]
    expect(await page.save(firstTab(page).id)).toEqual({ status: 'canceled' })
    expect(readdirSync(pathOf('.'))).toEqual(['renamed'])
    user.answers = [0]
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    // After consent the old folder exists anew with the typed text, while the renamed one keeps
    // its own copy with 'a'.
    expect([read('notes/a.md'), read('renamed/a.md')]).toEqual(['mine', 'a'])
    expect(user.asked).toHaveLength(2)
  })

  test('notices what another program makes of the file right after it', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    await type(page, 'mine')
    await page.save(firstTab(page).id)
    // This write follows the program's own save at once and must not be mistaken for an echo of
    // it. No await stands between it and the spy, so the observation cannot slip past.
    note('a.md', 'formatted')
    const observed = vi.spyOn(app.accessor.sessionHost, 'observeFile')
    // One call is expected: the foreign text is reported, and the program's own save is not.
    await eventually(() => expect(observed).toHaveBeenCalledTimes(1))
    expect(observed.mock.lastCall?.[1]).toMatchObject({ change: { data: { markdown: 'formatted' } } })
  })

  test('to one path from two windows loses neither text without a question', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    app.openWindow()
    const other = (await app.loaded())[1]
    if (!other) throw new Error('There is no second window')
    await app.accessor.sessionHost.openFile(app.editorOf(other), pathOf('a.md'), {}, true)
    await eventually(() => expect(firstTab(other).text).toBe('a'))
    await type(page, 'one')
    await type(other, 'two')
    // One answer is queued, and it declines. The first save to finish needs none; the second finds
    // a file that it does not know and has to ask.
    user.answers = [1]
    const results = await Promise.all([page, other].map((each) => each.save(firstTab(each).id)))
    // Which window wins is not settled, so the results are sorted, and the file may hold either
    // text.
    expect(results.map(({ status }) => status).sort()).toEqual(['canceled', 'saved'])
    expect(['one', 'two']).toContain(read('a.md'))
  })

  // The second target does not exist, so that case covers a link that leads nowhere.
  test.each(['thesis.md', 'not-there.md'])('to a link leaves %s alone, where it led', async (target) => {
    note('thesis.md', 'mine')
    const link = pathOf('link.md')
    symlinkSync(target, link)
    const { page } = await start(note('a.md', 'a'))
    user.answers = [link]
    await page.save(firstTab(page).id, 'save-as')
    await type(page, 'typed')
    await page.save(firstTab(page).id)
    // The link itself is replaced by a file. Writing through it would have put 'typed' into
    // thesis.md.
    expect([read('link.md'), read('thesis.md')]).toEqual(['typed', 'mine'])
    // The list has no not-there.md, so saving did not create the missing target either.
    expect(readdirSync(pathOf('.'))).toEqual(['a.md', 'link.md', 'thesis.md'])
  })

  test.each(['Save As', 'Rename'])('%s refuses the path of another tab', async (action) => {
    const { app, page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    const { id } = firstTab(page)
    // Only the dialog of Save As uses this answer; the rename gets its path as an argument.
    user.answers = [pathOf('b.md')]
    if (action === 'Save As') await page.save(id, 'save-as')
    else {
      const renamed = app.accessor.sessionHost.renameDocument(page.windowId, id, pathOf('b.md'))
      await expect(renamed).rejects.toThrow('already open')
    }
    // Both ways must leave both files untouched. For Save As this is the whole check, as its
    // result is not looked at.
    expect([read('a.md'), read('b.md')]).toEqual(['a', 'b'])
  })
})

describe('moving', () => {
  test('a folder takes its open documents along, typed text and all', async () => {
    mkdirSync(pathOf('old'))
    const { app, page } = await start(note('old/a.md', 'a'))
    await type(page, 'typed')
    // The callback does the move on disk, and the host brings the open documents in line with it.
    await app.accessor.sessionHost.moveResource(page.windowId, pathOf('old'), pathOf('new'), async () =>
      renameSync(pathOf('old'), pathOf('new')),
    )
    await eventually(() =>
      expect(firstTab(page).document.resource).toMatchObject({ location: { path: pathOf('new/a.md') } }),
    )
    // Saving shows where the document now writes. A leftover of the old path would bring back the
    // folder 'old' beside 'new'.
    await page.save(firstTab(page).id)
    expect([read('new/a.md'), readdirSync(pathOf('.'))]).toEqual(['typed', ['new']])
  })

  test('leaves a file alone that another window has open', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    app.openWindow()
    const other = (await app.loaded())[1] ?? expect.fail('There is no second window')
    // The moved folder holds a.md, which the first window has open. The refusal must come before
    // the callback runs, and the callback fails the test if it is reached.
    const moved = app.accessor.sessionHost.moveResource(other.windowId, pathOf('.'), pathOf('b'), async () =>
      expect.fail('The file was moved'),
    )
    await expect(moved).rejects.toThrow('in other Quirelle windows')
    expect(firstTab(page).document.title).toBe('a.md')
  })

  test.each(['a.md', 'link.md'])(
    'a link never leads the document opened as %s to another file',
    async (name) => {
      mkdirSync(pathOf('other'))
      note('other/a.md', 'other')
      note('a.md', 'a')
      const [link, moved] = [pathOf('link.md'), pathOf('other/link.md')]
      // The target is relative, so the same link means a.md here and other/a.md once it has been
      // moved.
      symlinkSync('a.md', link)
      const { app, page } = await start(pathOf(name))
      await type(page, 'typed')
      await app.accessor.sessionHost.moveResource(page.windowId, link, moved, async () =>
        renameSync(link, moved),
      )
      await page.save(firstTab(page).id)
      // The document must stay with the file that it was opened from. Had it followed the moved
      // link, 'typed' would have replaced the text of the other file.
      expect([read('a.md'), read('other/a.md')]).toEqual(['typed', 'other'])
    },
  )

  test('a link does not take the place of the file that it leads to', async () => {
    note('a.md', 'a')
    symlinkSync('a.md', pathOf('link.md'))
    const { app, page } = await start(pathOf('link.md'))
    const renamed = app.accessor.sessionHost.renameDocument(page.windowId, firstTab(page).id, pathOf('a.md'))
    // Waits for the attempt to end, however it ends, so that the file is read after it and not
    // during it. The expected refusal is checked below.
    await renamed.catch(() => {})
    expect(read('a.md')).toBe('a')
    await expect(renamed).rejects.toThrow('already contains')
  })

  // The folder is in memory on Linux and so normally on another device than the test's own, where
  // a plain rename is not possible. Elsewhere the test is skipped.
  test.runIf(existsSync('/dev/shm'))('takes a file to another disk', async () => {
    const elsewhere = mkdtempSync('/dev/shm/quirelle-session-')
    onTestFinished(() => rmSync(elsewhere, { recursive: true }))
    const { app, page } = await start(note('a.md', 'a'))
    page.type(firstTab(page).id, 'typed')
    user.answers = [join(elsewhere, 'b.md')]
    await app.accessor.sessionHost.moveDocument(page.windowId, firstTab(page).id)
    // Both folders are compared as a whole: the copy must leave no temporary file behind, and the
    // source must be gone.
    expect(readdirSync(elsewhere)).toEqual(['b.md'])
    expect(readdirSync(join(user.folder, 'documents'))).toEqual([])
    // The next save must go to the new place, with the text typed before the move.
    await page.save(firstTab(page).id)
    expect(readFileSync(join(elsewhere, 'b.md'), 'utf8')).toBe('typed')
  })

  test('and saving at the same time leave one file, with the text', async () => {
    const { app, page } = await start(note('a.md', 'a'))
    const { id } = firstTab(page)
    const { sessionHost } = app.accessor
    await type(page, 'typed')
    // The rename is refused if a save began first.
    const renamed = sessionHost.renameDocument(page.windowId, id, pathOf('b.md')).catch(() => {})
    // Two saves overlap with the rename and with each other, and both must still report success.
    const saves = await Promise.all([page.save(id), page.save(id)])
    await renamed
    expect(saves.map(({ status }) => status)).toEqual(['saved', 'saved'])
    // The file ends as a.md or b.md, depending on what came first. In either case there must be
    // just one, it must hold the typed text, and the tab must bear its name.
    const [name = '', ...others] = readdirSync(pathOf('.'))
    expect([others, read(name), firstTab(page).document.title]).toEqual([[], 'typed', name])
  })
})

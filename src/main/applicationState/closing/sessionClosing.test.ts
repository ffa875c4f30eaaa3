/*
 * Runs closes, quits and saves of the application through simulated pages and a simulated user,
 * then checks the files on disk, the questions asked and what a later start brings back. Replies
 * queued in `user.answers` are used up in order, one for each question; a number is the index of a
 * button, and a promise keeps its question open until it resolves. Tests await `user.asked` or an
 * emptied queue to know that a question is really open before they act against it. Calling
 * `start()` again within a test shows what the earlier run left stored.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { documentWrites } from '../documents/writeCoordinator'
import { ApplicationStateStore } from '../storage/stores'
import { eventually, firstTab, note, pathOf, read, start, type, user } from '../testing/user'

describe('closing', () => {
  test('gives up text only when the user says so', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    const { id } = firstTab(page)
    // In the question about unsaved text 0 saves, 1 discards and 2 cancels: `#choose` looks the
    // index up in a list of two, so 2 finds nothing and becomes 'cancel'.
    user.answers = [2]
    expect(await page.close([id])).toEqual({ status: 'canceled' })
    user.answers = [1]
    expect(await page.close([id])).toEqual({ status: 'closed' })
    await eventually(() => expect(page.tabs).toEqual([]))
    await page.create('more')
    await eventually(() => expect(page.tabs).toHaveLength(1))
    user.answers = [1]
    await app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await eventually(() => expect(app.desktop.hasQuit).toBe(true))
    // The restart shows an empty tab: neither the text given up with the tab nor the one given up
    // with the window was kept as a draft.
    expect((await start()).page.tabs).toMatchObject([{ text: '' }])
  })

  test.each(['window', 'tab'])('a %s waits for a save that is under way', async (what) => {
    const { app, page } = await start(note('a.md', 'a'))
    const { id } = firstTab(page)
    page.type(id, 'typed')
    // Deliberately not awaited, so that the close meets a running save. `#settle` waits for it and
    // only then takes the snapshot, in which the text is on disk and needs no question.
    const saved = page.save(id)
    if (what === 'tab') await page.close([id])
    else await app.accessor.sessionHost.closeWindow(app.editorOf(page))
    expect([user.asked, await saved, read('a.md')]).toEqual([
      [],
      expect.objectContaining({ status: 'saved' }),
      'typed',
    ])
  })

  test('a window waits for a save that has begun during another one', async () => {
    const { app, page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    for (const tab of page.tabs) await type(page, 'typed', tab)
    const [first, second] = page.tabs.map(({ id }) => id)
    // Taken before the spy replaces it; the mock would otherwise call itself instead of writing.
    const { write } = documentWrites
    const goOn: (() => void)[] = []
    vi.spyOn(documentWrites, 'write').mockImplementation(async (...save) => {
      await new Promise<void>((resolve) => goOn.push(resolve))
      return write.apply(documentWrites, save)
    })
    void page.save(first ?? '')
    await eventually(() => expect(goOn).toHaveLength(1))
    const closed = app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await wait(50)
    // Begins while the close already waits for the first save. `#settle` therefore checks for
    // pending saves in a loop, as a single wait would miss this one.
    void page.save(second ?? '')
    await eventually(() => expect(goOn).toHaveLength(2))
    // Ends the writes one at a time. In the pause after the first, b.md is still unwritten, and a
    // close that had stopped waiting would ask about it.
    for (const end of goOn) {
      end()
      await wait(50)
    }
    await closed
    expect([user.asked, read('b.md')]).toEqual([[], 'typed'])
  })

  // Columns: what is closed, how that ends (used in the title only), the kind of save tried
  // meanwhile, the button that settles the last question, and the text a.md must hold at the end.
  test.each([
    ['a tab', 'canceled', 'auto-save', 2, 'typed'],
    ['a tab', 'closed', 'save', 1, 'old'],
    ['the application', 'canceled', 'auto-save', 2, 'typed'],
    ['the application', 'closed', 'auto-save', 1, 'old'],
  ] as const)('nothing else saves what %s asks about until it is %s', async (what, _, kind, button, text) => {
    const { app, page } = await start(note('a.md', 'old'))
    await type(page, 'typed')
    app.openWindow()
    const other = (await app.loaded())[1] ?? expect.unreachable()
    await type(other, 'typed')
    let answer = (_: number) => {}
    const last = new Promise<number>((resolve) => (answer = resolve))
    // A quit asks in both windows, so its first question is answered with "Don't Save" at once and
    // the second stays open. A tab has just one question.
    user.answers = what === 'a tab' ? [last] : [1, last]
    if (what === 'a tab') void page.close([firstTab(page).id])
    else app.desktop.quit()
    await eventually(() => expect(user.answers).toEqual([]))
    const saved = page.save(firstTab(page).id, kind)
    // A save that is held back does not settle while the question is open, so the wait is limited;
    // a.md must be untouched by then.
    await Promise.race([saved, wait(300)])
    expect(read('a.md')).toBe('old')
    answer(button)
    // After a cancel the held save goes through and writes 'typed'. After "Don't Save" the tab or
    // the application has to be gone before the file is checked, or a late write could slip past.
    if (button === 2) await saved
    else await eventually(() => expect(app.desktop.hasQuit || page.tabs.length === 0).toBe(true))
    expect(read('a.md')).toBe(text)
  })

  test('nothing else saves what is asked about when another close has ended meanwhile', async () => {
    const { app, page } = await start(note('a.md', 'old'))
    await type(page, 'typed')
    app.openWindow()
    await type((await app.loaded())[1] ?? expect.unreachable(), 'typed')
    let answer = (_: number) => {}
    const last = new Promise<number>((resolve) => (answer = resolve))
    // The first two replies belong to the quit, the third to the tab close, which never gets its
    // answer.
    user.answers = [1, last, new Promise(() => {})]
    app.desktop.quit()
    await eventually(() => expect(user.answers).toHaveLength(1))
    void page.save(firstTab(page).id, 'auto-save')
    void page.close([firstTab(page).id])
    await eventually(() => expect(user.answers).toEqual([]))
    // Cancels the quit while the question about the tab remains open. The auto-save has to wait
    // for both, which is why `#choose` gathers the running tab close and the running quit in
    // `window.asked`.
    answer(2)
    await wait(300)
    expect(read('a.md')).toBe('old')
  })

  test('who saves after "Don\'t Save" has thought better of it', async () => {
    const { app, page } = await start(note('a.md', 'old'))
    await type(page, 'typed')
    app.openWindow()
    await type((await app.loaded())[1] ?? expect.unreachable(), 'typed')
    user.answers = [1, new Promise(() => {})]
    app.desktop.quit()
    await eventually(() => expect(user.answers).toEqual([]))
    // The quit never ends here, because its second question stays open. Awaiting the save would
    // hang if it were held until then.
    await page.save(firstTab(page).id)
    expect(read('a.md')).toBe('typed')
  })

  test('is cancelled by text that was typed after the decision', async () => {
    const { page } = await start()
    await type(page, 'typed')
    const tab = firstTab(page)
    // Resolves to button 1 after 100 ms, which leaves time to type while the question is open.
    user.answers = [new Promise((resolve) => setTimeout(resolve, 100, 1))]
    const closed = page.close([tab.id])
    await eventually(() => expect(user.asked).toHaveLength(1))
    page.type(tab.id, 'typed more')
    // The user gave up 'typed', but the tab now holds 'typed more'. The contents differ, so
    // `select` returns null and nothing is closed.
    expect(await closed).toEqual({ status: 'canceled' })
    expect((await start()).page.tabs).toMatchObject([{ text: 'typed more' }])
  })

  test('a quit holds until every window has agreed', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    user.answers = [2]
    app.desktop.quit()
    await eventually(() => expect(user.asked).toHaveLength(1))
    // Button 0 saves; the untitled document has no file yet, so the second reply is the path for
    // the save dialog.
    user.answers = [0, pathOf('saved.md')]
    // The quit is requested on each try, since a request that arrives while the cancelled one is
    // still winding up is refused and starts nothing.
    await eventually(() => {
      app.desktop.quit()
      expect(app.desktop.hasQuit).toBe(true)
    })
    expect(read('saved.md')).toBe('typed')
    expect((await start()).page.tabs).toMatchObject([{ text: 'typed', isSaved: true }])
  })

  test.each(['the last window', 'the application'])('%s lets later starts wait for its end', async (what) => {
    const { app, page } = await start()
    await type(page, 'typed')
    const close = () =>
      what === 'the application' ? app.desktop.quit() : app.editorOf(page).nativeWindow?.close()
    let answer = (_button: number) => {}
    user.answers = [new Promise((resolve) => (answer = resolve)), 1]
    close()
    await eventually(() => expect(user.asked).toHaveLength(1))
    expect(app.desktop.holds).toBe(1)
    answer(2)
    // A cancelled close must release its hold, or later starts would wait for an end that does not
    // come.
    await eventually(() => expect(app.desktop.holds).toBe(0))
    close()
    await eventually(() => expect(app.desktop.hasQuit).toBe(true))
    await wait(50)
    // Once the quit is allowed its hold is kept on purpose: `#beforeQuit` releases it only when
    // the quit fell through.
    expect(app.desktop.holds).toBe(1)
  })

  test.each(['save', 'close'])('what meets the question of a %s shows it, and ends there', async (kind) => {
    const { app, page } = await start(note('a.md', 'old'))
    await type(page, 'typed')
    // Changes the file beneath the tab, so that the save has a question to ask as well.
    note('a.md', 'theirs')
    let answer = (_: number) => {}
    user.answers = [new Promise((resolve) => (answer = resolve))]
    const { id } = firstTab(page)
    const asked = kind === 'save' ? page.save(id) : app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await eventually(() => expect(user.asked).toHaveLength(1))
    app.desktop.quit()
    await app.accessor.sessionHost.closeWindow(app.editorOf(page))
    // Both the quit and the second close must bring the open question to the front, hence at least
    // two reminders.
    expect(app.desktop.reminders).toBeGreaterThan(1)
    answer(2)
    await asked
    await wait(50)
    expect([app.desktop.hasQuit, user.asked.length]).toEqual([false, 1])
  })

  test('tabs of one window close while another asks about its own', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    app.openWindow()
    const other = (await app.loaded())[1] ?? expect.unreachable()
    user.answers = [new Promise(() => {})]
    void page.close([firstTab(page).id])
    await eventually(() => expect(user.asked).toHaveLength(1))
    // Open questions are looked up by window, and running tab closes are kept by window too, so
    // the unanswered question next door does not matter.
    expect(await other.close([firstTab(other).id])).toEqual({ status: 'closed' })
  })

  test('a quit does not wait for a window that is only just opening', async () => {
    const { app } = await start()
    // Keeps the new window from ever joining the session. The quit closes the session without it
    // and destroys it afterwards.
    vi.spyOn(app.accessor.sessionHost, 'prepareNewWindow').mockReturnValue(new Promise(() => {}))
    app.openWindow()
    app.desktop.quit()
    await eventually(() => expect(app.desktop.hasQuit).toBe(true))
  })

  test('a tab does not wait until its window has stopped scrolling', async () => {
    const { page } = await start(note('a.md', 'a'), note('b.md', 'b'))
    const { write } = ApplicationStateStore.prototype
    // Slips a scroll of the other tab into the first store write. The close compares only the
    // documents it was asked about, so this change must not cancel it.
    vi.spyOn(ApplicationStateStore.prototype, 'write').mockImplementationOnce(function (this: never, state) {
      page.scroll(page.tabs[1]?.id ?? '', 40)
      void page.checkpoint()
      return write.call(this, state)
    })
    expect(await page.close([firstTab(page).id])).toEqual({ status: 'closed' })
  })

  test('a page that does not respond is closed from what was stored last, when the user wants that', async () => {
    const { app, page } = await start()
    await type(page, 'typed')
    page.isHanging = true
    // Only timeouts are faked: the silence of the page passes quickly, while file access goes on
    // for real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // The first reply closes the silent page as it was last known, the second discards its unsaved
    // text.
    user.answers = [0, 1]
    const closed = app.accessor.sessionHost.closeWindow(app.editorOf(page))
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(5000)
      expect(user.asked).toHaveLength(2)
    }, 60_000)
    // Restored before the close is awaited, since any timeout it still needs would otherwise stand
    // still.
    vi.useRealTimers()
    await closed
    expect(user.asked.map(({ message }) => message)).toEqual([
      'This window is not responding',
      'Save changes',
    ])
    expect(app.pages).toEqual([])
  })
})

describe('without storage', () => {
  const state = () => join(user.folder, 'userData', 'state')
  // Replaces the whole state folder by one file with this text. Typed text that is offered
  // afterwards must therefore have been kept elsewhere.
  const spoil = (text: string) => {
    rmSync(state(), { recursive: true, force: true })
    mkdirSync(state(), { recursive: true })
    writeFileSync(join(state(), 'application-state.json'), text)
  }

  test('files open, are saved and close; closing the window is a question', async () => {
    spoil('{"schemaVersion":2}')
    const { app, page } = await start(note('a.md', 'a'))
    expect(page.initialization).toMatchObject({
      persistenceAvailable: false,
      obstacle: expect.stringContaining('newer version'),
    })
    const editor = app.editorOf(page)
    await app.accessor.sessionHost.openFile(editor, note('b.md', 'b'), {}, true)
    await eventually(() => expect(page.tabs).toHaveLength(2))
    page.type(firstTab(page).id, 'typed')
    expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
    expect(await page.close([firstTab(page).id])).toEqual({ status: 'closed' })
    await eventually(() => expect(page.tabs).toMatchObject([{ text: 'b' }]))
    // Nothing is unsaved, so the question is whether to close without a stored session: 1 declines
    // and the page stays, 0 goes ahead. Declining is also the default button.
    user.answers = [1, 0]
    await app.accessor.sessionHost.closeWindow(editor)
    expect(app.pages).toHaveLength(1)
    await app.accessor.sessionHost.closeWindow(editor)
    await eventually(() => expect(app.desktop.hasQuit).toBe(true))
    expect(user.asked).toMatchObject([{ defaultButton: 1 }, { defaultButton: 1 }])
  })

  test('typed text is still kept', async () => {
    spoil('{"schemaVersion":2}')
    await type((await start()).page, 'typed')
    const { initialization } = (await start()).page
    expect(initialization).toMatchObject({ persistenceAvailable: false, unsavedElsewhere: ['Untitled-1'] })
  })

  test('a damaged session is set aside, what was typed in it is offered, and the new one is stored', async () => {
    await type((await start()).page, 'typed')
    // Cut off in the middle, so it cannot be parsed. Unlike a file of a newer version, it is moved
    // away and storage stays available.
    const half = '{"schemaVersion":1,'
    spoil(half)
    const { page } = await start()
    await eventually(() => expect(page.notices).toEqual([expect.stringContaining('damaged')]))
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
  // Without its contents the registration is rejected, so the window exists but the session does
  // not know it. `#closeWindow` then destroys it directly, without asking.
  const editor = app.openWindow(Object.assign(prepared, { contents: [] }))
  await expect(app.loaded()).rejects.toThrow('Invalid window registration')
  expect(editor.nativeWindow?.isVisible).toBe(true)
  await app.accessor.sessionHost.closeWindow(editor)
  expect(app.pages).toHaveLength(1)
})

test('a window that vanishes with unsaved text comes back, before anything quits', async () => {
  const { app, page } = await start()
  // A second window has to remain: with none left, `#beforeQuit` would let the application quit
  // and leave the restoring to the next start.
  app.openWindow()
  await app.loaded()
  await type(page, 'typed')
  user.answers = [2]
  app.desktop.windows[0]?.destroy()
  // Requested right after the window vanished. `#quit` awaits `host.vanished` first, so the window
  // is back and can be asked about.
  app.desktop.quit()
  await eventually(() => expect(user.asked).toMatchObject([{ message: 'Save changes' }]))
  await eventually(() => expect(app.pages[1]?.tabs).toMatchObject([{ text: 'typed' }]))
})

/*
 * Drives headless windows of the shell from outside and checks what the page, the window and the
 * desktop report back. Scripts run in the page through evaluate, input comes from press, click or
 * protocol commands, and results return as values, events or messages. Many tests share the window
 * in shown, so listeners, field texts and even the loaded document carry over from one test to the
 * next, and their order matters. Tests that crash, print or close a window open their own.
 * Promises for events are created before the action that causes them, because a late listener
 * would miss the event.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { Session } from '../src/browser/protocol'
import type { ContextMenuRequest, KeyPress, Page, Refusable } from '../src/index'
import { ExampleDesktop, ExampleWindow } from './exampleDesktop'

const example = new ExampleDesktop('--headless')
const { desktop } = example
const folder = mkdtempSync(join(tmpdir(), 'shell-files-'))
let shown: ExampleWindow

beforeAll(async () => {
  await example.start()
  shown = await example.open()
})
// The desktop ends first, so that no page still uses the files when the folder is removed.
afterAll(async () => {
  await example.end()
  rmSync(folder, { recursive: true })
})

describe('keys', () => {
  test('a shortcut runs once and the page never sees its key; everything else arrives', async () => {
    const run = vi.fn<(press: KeyPress) => void>()
    const pressed = vi.fn<(press: KeyPress) => void>()
    const unsubscribe = shown.window.on('keyPress', pressed)
    shown.window.setShortcuts([
      { key: 's', ctrl: true, run },
      { code: 'F11', run },
    ])
    // The listener captures on the window, ahead of listeners on elements, and it stays for later
    // tests. It looks up the global seen at each key, so a test can start afresh by assigning a
    // new array.
    await shown.evaluate(`window.seen = []; addEventListener('keydown', ({ key }) => seen.push(key), true)`)
    await shown.settle()
    for (const keys of ['Control+s', 'Control+Shift+s', 'x', 'F11']) await shown.press(keys)
    // F11 is pressed last, so its run shows that the keys before it have been sent too. The two
    // runs are Control+s and F11.
    await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2), 60_000)
    expect(run.mock.calls[0]?.[0]).toMatchObject({ key: 's', ctrlKey: true, repeat: false, altGraph: false })
    // The s is the one from Control+Shift+s: the shortcut does not name shift, so it does not
    // match that press.
    expect(await shown.evaluate('seen')).toEqual(['s', 'x'])
    // The window reports just the keys that were no shortcut, the same two that the page saw.
    expect(pressed.mock.calls.map(([{ key, shiftKey }]) => [key, shiftKey])).toEqual([
      ['s', true],
      ['x', false],
    ])
    // The window is shared, so the listener must not outlive this test.
    unsubscribe()
  })

  test('the browser has no keys of its own, and text keeps its own', async () => {
    // The events are made by script, and defaultPrevented is read right after the dispatch, so the
    // shell has to decide synchronously. The editor stops propagation on purpose: a handler that
    // relied on the event bubbling up to the document would miss these keys, and the list would
    // come back shorter.
    const prevented = await shown.evaluate<string[]>(`(() => {
      const editor = document.querySelector('#editor')
      const tryKey = (init, target = editor) => {
        const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init })
        target.dispatchEvent(event)
        return event.defaultPrevented
      }
      const ctrl = (key, more) => [key, { key, ctrlKey: true, ...more }]
      const commands = [...'wtnpfzy'].map((key) => ctrl(key))
      const keys = [...commands, ctrl('T', { shiftKey: true }), ctrl('Tab'), ['F12', { key: 'F12' }], ['alt d', { key: 'd', altKey: true }],
        ctrl('c'), ctrl('v'), ctrl('ArrowLeft'), ctrl('Backspace'), ['a', { key: 'a' }], ['€', { key: '€', modifierAltGraph: true }], ['shift F10', { key: 'F10', shiftKey: true }]]
      const stopped = (event) => event.stopPropagation()
      editor.addEventListener('keydown', stopped)
      const inEditor = keys.filter(([, init]) => tryKey(init)).map(([name]) => name)
      editor.removeEventListener('keydown', stopped)
      const undoInField = tryKey({ key: 'z', ctrlKey: true }, document.querySelector('#field'))
      return [...inEditor, 'in a field: ' + undoInField]
    })()`)
    // What is absent from the list was left to the browser: copy, paste, moving and deleting by
    // word, plain characters, AltGr characters and Shift+F10. Control+z is taken in the editor but
    // stays with a form field, which keeps its own undo.
    expect(prevented).toEqual([...'wtnpfzy', 'T', 'Tab', 'F12', 'alt d', 'in a field: false'])
  })

  test('a recorder gets every key until it ends', async () => {
    const run = vi.fn()
    shown.window.setShortcuts([{ key: 'k', ctrl: true, run }])
    // suspendShortcuts returns the function that ends the suspension, kept in the page as resume.
    // The keydown listener is still the one from the first test of this group and now fills the
    // new array.
    await shown.evaluate(`window.seen = []; window.resume = example.suspendShortcuts()`)
    await shown.settle()
    await shown.press('Control+k')
    await shown.evaluate('resume()')
    await shown.press('Control+k')
    // Of the two presses the first went to the page and the second ran the shortcut, so one run
    // and one seen key are expected.
    await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(1), 60_000)
    expect(await shown.evaluate('seen')).toEqual(['k'])
  })
})

describe('editing', () => {
  test('commands work with real events and the real clipboard', async () => {
    const { page } = shown.window
    await shown.evaluate(`(() => {
      const field = document.querySelector('#field')
      field.value = 'words'
      field.focus()
      window.events = []
      for (const name of ['copy', 'paste', 'cut', 'keydown']) field.addEventListener(name, () => events.push(name))
    })()`)
    // The first paste replaces the selected word with itself and the second appends it, which
    // makes wordswords; the last two commands move that to the clipboard. Listening for keydown as
    // well shows that commands do not arrive as key presses.
    for (const command of ['selectAll', 'copy', 'paste', 'paste', 'selectAll', 'cut'] as const)
      page.edit(command)
    const happened = () => shown.evaluate('events')
    // edit is not awaited, so the events are polled. The clipboard may be read only after cut has
    // appeared among them.
    await expect.poll(happened).toEqual(['copy', 'paste', 'paste', 'cut'])
    expect(await desktop.clipboard.readText()).toBe('wordswords')
  })

  test('the clipboard holds a picture, text and HTML as one item, as they were written', async () => {
    const png = Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    )
    const html = '<p data-example="7">Text</p>'
    await desktop.clipboard.write({ png, text: 'Text', html })
    const items = await desktop.clipboard.read()
    // One item with three types lets the program that pastes choose a format; three items would be
    // three separate things.
    expect(items).toHaveLength(1)
    expect([...(items[0]?.keys() ?? [])].sort()).toEqual(['image/png', 'text/html', 'text/plain'])
    // Only containment is checked, which allows for markup around the fragment.
    expect(items[0]?.get('text/html')).toContain(html)
    expect(items[0]?.get('image/png')).toBeInstanceOf(Uint8Array)
  })

  test('any picture can be encoded for the clipboard, and nothing else', async () => {
    const gif = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')
    const png = Buffer.from((await desktop.clipboard.encodePng(gif)) ?? [])
    // A PNG begins with one byte that is no ASCII character, followed by the letters PNG at
    // offsets 1 to 3. A null result would become an empty buffer and fail here.
    expect(png.toString('latin1', 1, 4)).toBe('PNG')
    // Twelve bytes hold the signature but no complete chunk, so the data looks like a PNG and
    // still cannot be decoded. The answer is null, not a rejection.
    expect(await desktop.clipboard.encodePng(png.subarray(0, 12))).toBeNull()
  })

  test('a context menu reports what it was opened on', async () => {
    const asked = new Promise((resolve) => shown.window.page.once('contextMenu', resolve))
    // The selection is made before the click, because canCut and selectedText depend on it. The
    // editor is no form field, hence the empty inputFieldType.
    await shown.evaluate(`getSelection().selectAllChildren(document.querySelector('#editor'))`)
    await shown.click('#editor', 'right')
    expect(await asked).toMatchObject({
      isEditable: true,
      inputFieldType: '',
      canEditRichly: true,
      canCut: true,
      hasImage: false,
      selectedText: 'Some text',
    })
  })
})

test('a misspelt word in a form field is underlined, and replaced from the context menu', async () => {
  const value = () => shown.evaluate(`document.querySelector('#field').value`)
  await shown.evaluate(`document.querySelector('#field').value = 'recieve it'`)
  await shown.click('#field')
  // The size is the number of marked ranges, and undefined as long as no such highlight is
  // registered. One is expected, as only the first word is misspelt.
  const underlined = () => shown.evaluate(`CSS.highlights.get('misspelling')?.size`)
  await vi.waitFor(async () => expect(await underlined()).toBe(1), 60_000)
  const { page } = shown.window
  const asked = new Promise<ContextMenuRequest>((resolve) => page.once('contextMenu', resolve))
  await shown.click('#field', 'right')
  expect(await asked).toMatchObject({
    inputFieldType: 'textarea',
    misspelledWord: 'recieve',
    suggestions: expect.arrayContaining(['receive']),
  })
  page.replaceMisspelling('receive')
  await vi.waitFor(async () => expect(await value()).toBe('receive it'), 60_000)
  // The replacement has to go through the editing history of the field: one undo brings back the
  // misspelt word. Assigning the value by script would not allow that.
  page.edit('undo')
  await vi.waitFor(async () => expect(await value()).toBe('recieve it'), 60_000)
})

describe('the one page of a window', () => {
  test('dropped files arrive with their paths', async () => {
    // The space, comma and hash would come back changed or cut off if the path were treated as an
    // address on its way.
    const path = join(folder, 'a note, #1.md')
    writeFileSync(path, 'text')
    // A page has to cancel dragover to receive a drop.
    await shown.evaluate(`(() => {
      addEventListener('dragover', (event) => event.preventDefault())
      addEventListener('drop', (event) => {
        window.dropped = [event.dataTransfer.files[0].name, example.pathOf(event.dataTransfer.files[0]), event.clientX]
      })
    })()`)
    const data = { items: [], files: [path], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await shown.session.send('Input.dispatchDragEvent', { type, x: 40, y: 60, data })
    }
    await vi.waitFor(
      async () => expect(await shown.evaluate('dropped')).toEqual(['a note, #1.md', path, 40]),
      10_000,
    )
    // A file made by script has no place on disk, which is reported as an empty string instead of
    // an error.
    expect(await shown.evaluate(`example.pathOf(new File([], 'made.md'))`)).toBe('')
  })

  test('nothing is dropped that the browser would open', async () => {
    // dispatchEvent returns false when a listener cancelled the event. A drag is therefore listed
    // if at least one of its three events was left alone, and absent if all three were cancelled.
    const left = await shown.evaluate<string[]>(`(() => {
      const drags = { text: ['text/plain'], link: ['text/uri-list', 'text/plain'], address: ['text/uri-list', 'text/html'] }
      return ['#field', '#editor', 'button'].flatMap((selector) => Object.entries(drags)
        .filter(([, types]) => ['dragenter', 'dragover', 'drop'].some((name) => {
          const dataTransfer = new DataTransfer()
          for (const type of types) dataTransfer.setData(type, 'https://example.com/')
          const event = new DragEvent(name, { bubbles: true, cancelable: true, dataTransfer })
          return document.querySelector(selector).dispatchEvent(event)
        }))
        .map(([drag]) => selector + ' ' + drag))
    })()`)
    // Of nine combinations four remain: text fields take drags that carry plain text, even along
    // with an address. An address without plain text is stopped there too, and the button takes
    // nothing.
    expect(left).toEqual(['#field text', '#field link', '#editor text', '#editor link'])
  })

  test('files chosen in two fields at once have their own paths', async () => {
    const paths = ['first.md', 'second.md'].map((name) => join(folder, name))
    await shown.evaluate(`(() => {
      window.fields = [0, 1].map(() => Object.assign(document.createElement('input'), { type: 'file' }))
      window.chosen = []
      document.body.append(...fields)
      for (const field of fields) field.onchange = () => chosen.push(example.pathOf(field.files[0]))
    })()`)
    // Both choices start before either is awaited, so they overlap. Mixing up the two fields would
    // give a wrong or repeated path in chosen.
    const choices = paths.map(async (path, index) => {
      writeFileSync(path, 'text')
      // The result is a handle to the element and not its value; setFileInputFiles needs its
      // objectId.
      const { result } = await shown.session.send('Runtime.evaluate', { expression: `fields[${index}]` })
      await shown.session.send('DOM.setFileInputFiles', { objectId: result.objectId ?? '', files: [path] })
    })
    await Promise.all(choices)
    await vi.waitFor(async () => expect(await shown.evaluate('chosen')).toEqual(paths), 60_000)
  })

  test('nothing in it leads elsewhere', async () => {
    const address = await shown.evaluate('location.href')
    // JSON.stringify adds the quotes and escapes that make the address a literal in the script
    // below.
    const elsewhere = JSON.stringify(pathToFileURL(join(folder, 'other.html')).href)
    writeFileSync(join(folder, 'other.html'), 'Other')
    await shown.click('#link')
    await shown.evaluate(`(() => {
      const link = document.querySelector('#link')
      link.target = '_blank'
      link.click()
      const frame = document.body.appendChild(document.createElement('iframe'))
      frame.src = ${elsewhere}
      window.opened = open(${elsewhere})
      location.href = ${elsewhere}
      location.reload()
    })()`)
    // There is no event for something that does not happen, so the test allows some time for a
    // navigation to show.
    await new Promise((resolve) => setTimeout(resolve, 300))
    // The global opened also shows that the document was not reloaded, since a new document would
    // not have it. Its null means that open() was refused.
    expect(await shown.evaluate('[location.href, opened]')).toEqual([address, null])
    const { frameTree } = await shown.session.send('Page.getFrameTree')
    // The frame exists but its load was refused; the browser then keeps the wanted address in
    // unreachableUrl.
    expect(frameTree.childFrames?.map(({ frame }) => frame.unreachableUrl)).toEqual([JSON.parse(elsewhere)])
    expect(desktop.windows).toHaveLength(1)
  })

  test('a page that cannot be loaded says so, and another can be', async () => {
    const missing = pathToFileURL(join(folder, 'missing.html')).href
    // The failure is checked twice, for a window that has loaded nothing yet and for one that
    // already shows a document.
    const window = desktop.createWindow({})
    const firstFailed = new Promise((resolve) => window.page.once('loadFailed', resolve))
    window.page.load(missing)
    expect(await firstFailed).toEqual({ code: -6, text: 'ERR_FILE_NOT_FOUND', address: missing })
    window.destroy()

    const failed = new Promise((resolve) => shown.window.page.once('loadFailed', resolve))
    shown.window.page.load(missing)
    expect(await failed).toMatchObject({ code: -6, text: 'ERR_FILE_NOT_FOUND' })
    const loaded = new Promise<void>((resolve) => shown.window.page.once('loaded', resolve))
    // other.html was written by the test about leading elsewhere. From here on the shared window
    // shows it instead of the example page.
    shown.window.page.load(pathToFileURL(join(folder, 'other.html')).href)
    await loaded
    expect(await shown.evaluate('document.body.textContent')).toBe('Other')
  })

  test('it sees the colours that the application wants', async () => {
    const isDark = () => shown.evaluate(`matchMedia('(prefers-color-scheme: dark)').matches`)
    const before = await isDark()
    desktop.colorScheme = before ? 'light' : 'dark'
    // The page follows the chosen scheme at once, while systemColorScheme keeps reporting the
    // system's own. If the page was dark before, the expected pair is false and dark.
    expect([await isDark(), desktop.systemColorScheme]).toEqual([!before, before ? 'dark' : 'light'])
    desktop.colorScheme = 'system'
    expect(await isDark()).toBe(before)
  })

  test('a killed page is reported and comes back', async () => {
    const other = await example.open()
    const gone = new Promise((resolve) => other.window.page.once('gone', resolve))
    other.session.post('Page.crash')
    expect(await gone).toMatchObject({ reason: 'crashed' })
    // Sending to a page whose process is gone must not throw; the message is simply given up.
    other.window.page.push('lost')
    await other.reload()
    expect(await other.evaluate('typeof example.send')).toBe('function')
    other.window.destroy()
  })

  test('its PDF is tagged and has the paper that was asked for', async () => {
    const other = await example.open({ backgroundColor: '#123456' })
    const pdf = Buffer.from(
      await other.window.page.printToPdf({ paper: { width: 100, height: 50 } }),
    ).toString('latin1')
    expect(pdf.slice(0, 5)).toBe('%PDF-')
    expect(pdf).toContain('/StructTreeRoot')
    // MediaBox counts in points, 72 to the inch: 284 by 142 points are about 100 by 50
    // millimetres.
    expect(
      /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/
        .exec(pdf)
        ?.slice(1)
        .map((size) => Math.round(Number(size))),
    ).toEqual([284, 142])
    other.window.destroy()
  })
})

describe('a document that was faster than the shell gives way to another', () => {
  beforeEach(() => {
    // The real method is taken before the spy replaces it; calling Session.prototype.send from
    // inside the mock would recurse without end.
    const { send } = Session.prototype
    const blind = vi.spyOn(Session.prototype, 'send')
    onTestFinished(() => blind.mockRestore())
    // The shell does not see which files the document requests.
    blind.mockImplementation(function (this: Session, ...command) {
      // The patterns are overwritten in the caller's own object before it is passed on, so
      // requests for files are no longer intercepted. Other commands go through unchanged.
      if (command[0] === 'Fetch.enable')
        Object.assign(command[1] ?? {}, { patterns: [{ urlPattern: 'https:*' }] })
      return send.apply(this, command)
    })
    // handleBlocking returns its own undo function, which runs when the test finishes. The handler
    // exists so that a missing answer comes from the document being given up and not from a lack
    // of handlers.
    onTestFinished(desktop.messages.handleBlocking('answer', () => 'an answer'))
  })

  test('though it is busy, and its process lives on', async () => {
    const blindly = await example.open()
    const { window } = blindly
    const gone = vi.fn()
    window.page.on('gone', gone)
    // This has to be registered before the script below blocks the page, so that it catches the
    // load of the second document.
    const loadedAgain = new Promise<void>((resolve) => window.page.once('loaded', resolve))
    // The value none stands for a call that threw. The loop then keeps the page busy for four
    // seconds, and its result must still arrive, so the first document may not be ended by killing
    // its process.
    const answer = blindly.evaluate(`(() => {
      let answer = 'none'
      try { answer = example.requestBlocking('answer') } catch {}
      for (const end = Date.now() + 4000; Date.now() < end;);
      return answer
    })()`)
    expect(await answer).toBe('none')
    await loadedAgain
    expect(gone).not.toHaveBeenCalled()
    window.destroy()
  })

  test('which gets what was sent to the window before', async () => {
    const window = desktop.createWindow({})
    const other = new ExampleWindow(window)
    const loaded = new Promise<void>((resolve) => window.page.once('loaded', resolve))
    // The next document has the address without the fragment.
    window.page.load(`${pathToFileURL(join(import.meta.dirname, 'example', 'index.html')).href}#asks`)
    // This is sent before any document has loaded. It has to be kept for the second document and
    // not be spent on the first.
    window.page.push('news', 'early')
    await loaded
    await vi.waitFor(async () => expect(await other.evaluate('location.hash')).toBe(''), 60_000)
    // The listener is added long after the message was sent, so the message must also wait for it.
    // Without one the promise resolves with nothing after three seconds instead of hanging.
    const heard = `new Promise((resolve) => { example.on('news', resolve); setTimeout(resolve, 3000, 'nothing') })`
    expect(await other.evaluate(heard)).toBe('early')
    window.destroy()
  })
})

test('a message box waits for a page that has not begun yet', async () => {
  const window = desktop.createWindow({})
  const answer = desktop.dialogs.showMessage(window, { message: 'Really?', buttons: ['Yes', 'No'] })
  const loaded = new Promise<void>((resolve) => window.page.once('loaded', resolve))
  window.page.load(pathToFileURL(join(import.meta.dirname, 'example', 'index.html')).href)
  await loaded
  const other = new ExampleWindow(window)
  // The box may not be ready for keys when the page has loaded, so the space bar is pressed anew
  // on each attempt. The race gives none yet while the answer is pending; the focused first
  // button, Yes, answers with 0.
  await vi.waitFor(async () => {
    await other.press(' ')
    expect(await Promise.race([answer, 'none yet'])).toEqual({ button: 0, checked: false })
  }, 60_000)
  window.destroy()
})

describe('closing', () => {
  test('can be refused any number of times, and happens once', async () => {
    const { window } = await example.open()
    const closed = vi.fn()
    const refuse = vi.fn((request: Refusable) => request.refuse())
    window.on('closed', closed)
    const stopRefusing = window.on('close', refuse)
    window.close()
    window.close()
    // The counts are read without waiting, so close() must ask its listeners before it returns.
    expect([refuse.mock.calls.length, closed.mock.calls.length, window.isDestroyed]).toEqual([2, 0, false])
    stopRefusing()
    window.close()
    // The window is already gone after the unrefused close(); destroying it again must not report
    // closed a second time.
    window.destroy()
    expect([closed.mock.calls.length, window.isDestroyed, desktop.windows.includes(window)]).toEqual([
      1,
      true,
      false,
    ])
  })

  test('does not happen when the page asks for it only as its hang ends for a reload', async () => {
    const other = await example.open()
    const close = vi.fn((request: Refusable) => request.refuse())
    other.window.on('close', close)
    onTestFinished(desktop.messages.on('clicked', () => other.window.close()))
    // The outer timer lets evaluate return before the page hangs. The inner one is queued just
    // before the endless loop, so its message can be sent only if the loop is broken off, which is
    // what the reload has to do.
    await other.evaluate(`void setTimeout(() => {
      setTimeout(() => example.send('clicked'))
      while (true);
    })`)
    await other.reload()
    // Had clicked been delivered, its handler would have called close() and this listener would
    // have been asked. It refuses, so the window would survive to be checked.
    expect(close).not.toHaveBeenCalled()
    other.window.destroy()
  })

  // The delays spread the destruction over different moments of the new document's start.
  test.each([15, 20, 25, 30, 45, 50, 55])(
    'ends a page that began to load anew %i ms ago, unheard',
    async (time) => {
      const { window, session } = await example.open()
      const heard: boolean[] = []
      // Notes for each started message whether its page was already destroyed on arrival. A false
      // is fine, as the page may have started in time.
      onTestFinished(
        example.desktop.messages.on('started', ({ isDestroyed }: Page) => heard.push(isDestroyed)),
      )
      const begun = new Promise<unknown>((resolve) => session.once('Page.frameStartedLoading', resolve))
      window.page.reload()
      await begun
      await wait(time)
      window.destroy()
      // Commands are rejected once the page's session is gone. Checking heard any earlier could
      // miss a message that was still on its way.
      await vi.waitFor(() => expect(session.send('Page.enable')).rejects.toThrow(), 60_000)
      expect(heard).not.toContain(true)
    },
  )
})

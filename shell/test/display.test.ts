/*
 * Opens windows of an example application on a test display and judges them from both sides: by
 * what the window object and its page report, and by what xprop, xdotool and the list of titles
 * show from outside. The tests share one display and, but for one test, one running example, so
 * they get rid of their windows before they end; a leftover would be counted by later tests that
 * look for the same title. Effects on a display come late, so most assertions are repeated for up
 * to a minute. Some tests wrap a method of a prototype to play a slow shell or page.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { Session } from '../src/browser/protocol'
import type { DesktopWindow, Rectangle, Refusable } from '../src/index'
import { WindowOpener } from '../src/window/opener'
import { X11Display } from '../src/x11/display'
import { ExampleDesktop, type ExampleWindow } from './exampleDesktop'
import { canShowWindows, TestDisplay } from './testDisplay'

/**
 * Repeats the assertion until it no longer throws; after a minute its last error fails the test.
 */
const eventually = (assertion: () => Promise<void> | void) => vi.waitFor(assertion, 60_000)

/** Repeats an action until it has had its effect: a busy machine can miss a click, or take two for one. */
const doUntil = (act: () => void, assertion: () => void) =>
  vi.waitFor(async () => {
    // The inner wait gives the action 1.5 seconds to take effect. When that runs out, the outer
    // one acts again, so an action has to bear being repeated.
    act()
    await vi.waitFor(assertion, 1500)
  }, 60_000)

/**
 * Subscribes at once, so it has to be called before the change and awaited after it. An event that
 * comes in between is kept by the promise.
 */
const happens = (
  window: DesktopWindow,
  event: 'maximize' | 'unmaximize' | 'enterFullScreen' | 'leaveFullScreen' | 'resizeEnd',
) =>
  new Promise<void>((resolve) => {
    const unsubscribe = window.on(event, () => {
      unsubscribe()
      resolve()
    })
  })

// Without a display, or a program to look at it with, there is nothing to be seen.
if (!canShowWindows) test.skip('windows on a display', () => {})
else {
  let display: TestDisplay
  let example: ExampleDesktop

  beforeAll(async () => {
    display = await TestDisplay.open()
    // Only managers that need it get a drag handed over.
    display.renameManager('Mutter')
    example = new ExampleDesktop()
    await example.start()
  })
  // The example ends first, while the display that its windows are on still exists.
  afterAll(async () => {
    await example.end()
    display.close()
  })

  test('a window stays out of sight until it is shown, though its page lives', async () => {
    const { window, evaluate } = bound(await example.open({ width: 500, height: 300, show: false }))
    // A page that the browser takes for hidden gets no animation frames, so this tells a living
    // page from a merely loaded one.
    await evaluate('new Promise(requestAnimationFrame)')
    expect(await evaluate('[innerWidth, innerHeight]')).toEqual([500, 300])
    expect([window.isVisible, display.titles().includes('Example')]).toEqual([false, false])
    window.show()
    await eventually(() => expect(display.titles()).toContain('Example'))
    window.hide()
    await eventually(() => expect(display.titles()).not.toContain('Example'))
    window.destroy()
  })

  test('a window appears though a busy shell caught it only after the window manager had', async () => {
    // Taken before the spy replaces it, so that the replacement can still do the real work with
    // the right `this`.
    const { property } = X11Display.prototype
    const isManaged = (id: number) => display.run('xprop', '-id', String(id), 'WM_STATE').includes('Normal')
    const options = { x: 200, y: 100, width: 500, height: 300, frame: false }
    let caught = 0
    // The shell may look more than once, and hides the window after the first time.
    let managed: Promise<void> | undefined
    const late = vi.spyOn(X11Display.prototype, 'property')
    onTestFinished(() => late.mockRestore())
    late.mockImplementation(async function (this: X11Display, id, name) {
      const value = await property.call(this, id, name)
      // Only the reading of the class of an example window is held up; every other property is
      // answered without delay.
      if (name !== 'WM_CLASS' || !value.includes('Example-')) return value
      managed ??= eventually(() => expect(isManaged(id)).toBe(true))
      await managed
      // Set only after the wait, so that a number above 0 means the window manager really had the
      // window first.
      caught = id
      return value
    })
    const { window, evaluate } = bound(await example.open({ ...options, show: false }))
    // The window manager has let go of the window again, so from here on it is the shell that
    // keeps it out of sight.
    await eventually(() => expect(caught > 0 && !isManaged(caught)).toBe(true))
    await evaluate('new Promise(requestAnimationFrame)')
    expect(display.titles()).not.toContain('Example')
    window.show()
    await eventually(() => expect(display.titles()).toContain('Example'))
    const place = () => evaluate('[screenX, innerWidth, innerHeight]')
    await vi.waitFor(async () => expect(await place()).toEqual([200, 500, 300]), 60_000)
    window.destroy()
  })

  test('a page starts though it had loaded before a busy shell came to it', async () => {
    const { open } = WindowOpener.prototype
    const late = vi.spyOn(WindowOpener.prototype, 'open')
    onTestFinished(() => late.mockRestore())
    late.mockImplementation(async function (this: WindowOpener, ...parameters) {
      const opened = await open.apply(this, parameters)
      // Gives 'file:complete' only for the loaded page. The state alone would not do, since an
      // empty first document is complete as well.
      const question = { expression: 'location.protocol + document.readyState' }
      const ask = async () => (await opened.session.send('Runtime.evaluate', question)).result.value
      await vi.waitFor(async () => expect(await ask()).toBe('file:complete'), 60_000)
      return opened
    })
    const started = vi.fn()
    // Listens before the window opens, or the message could be missed.
    onTestFinished(example.desktop.messages.on('started', started))
    const { window } = await example.open()
    await eventually(() => expect(started).toHaveBeenCalledOnce())
    window.destroy()

    const withoutScripts = example.desktop.createWindow({ title: 'Empty' })
    withoutScripts.page.load(new URL('example/empty.html', import.meta.url).href)
    // The comparison is with the whole list, so it also waits until the window destroyed above is
    // gone.
    await vi.waitFor(() => expect(display.titles()).toEqual(['Empty']), 60_000)
    withoutScripts.destroy()
  })

  test('a window is where and how the application wants it', async () => {
    const options = { x: 200, y: 100, width: 600, height: 400, frame: false, minimumWidth: 300 }
    const { window, evaluate } = bound(await example.open(options))
    expect(window.hasFrame).toBe(false)
    await eventually(() => expect(window.isFocused).toBe(true))
    // Without a frame the outer width is the page's own, so 600 is expected of both.
    expect(await evaluate('[screenX, screenY, outerWidth, innerHeight]')).toEqual([200, 100, 600, 400])

    const moved = happens(window, 'resizeEnd')
    window.bounds = { x: 250, y: 150, width: 700, height: 450 }
    // The new bounds can be read back at once, before the window manager has carried them out.
    expect(window.bounds.x).toBe(250)
    await moved
    expect(await evaluate('[screenX, screenY, innerWidth, innerHeight]')).toEqual([250, 150, 700, 450])

    const maximized = happens(window, 'maximize')
    window.maximize()
    await maximized
    // The display is 1400 by 1000, as the full screen below shows. `normalBounds` has to keep the
    // 700 from before, for the way back.
    await eventually(() => expect(window.bounds.width).toBe(1400))
    expect([window.isMaximized, window.normalBounds.width]).toEqual([true, 700])
    const restored = happens(window, 'unmaximize')
    window.unmaximize()
    await restored
    await eventually(() => expect(window.bounds).toEqual({ x: 250, y: 150, width: 700, height: 450 }))

    const filled = happens(window, 'enterFullScreen')
    window.fullScreen = true
    await filled
    await expect.poll(() => evaluate('[innerWidth, innerHeight]')).toEqual([1400, 1000])
    display.run('xdotool', 'key', 'Escape')
    const left = happens(window, 'leaveFullScreen')
    window.fullScreen = false
    await left
    window.alwaysOnTop = true
    const id = display.run('xdotool', 'search', '--name', 'Example').trim()
    const state = () => display.run('xprop', '-id', id, '_NET_WM_STATE', 'WM_CLASS')
    // xprop prints the properties in the order asked for, on separate lines, which `[\s\S]*`
    // spans. The two names are what `X11Window` wrote into the class: the application's name in
    // small letters, then as it is.
    await eventually(() => expect(state()).toMatch(/_NET_WM_STATE_ABOVE[\s\S]*"example", "Example"/))
    window.destroy()
  })

  test('a window gets what was typed for it, also if its page had the focus before it was shown', async () => {
    const { window: first } = await example.open({ width: 500, height: 300 })
    await eventually(() => expect(first.isFocused).toBe(true))
    let endCommand = () => {}
    // The promise stands for a command that is still running. Its executor runs at once, so
    // `endCommand` is the real one before anything calls it.
    first.page.holdKeys(new Promise<void>((resolve) => (endCommand = resolve)))
    const second = await example.open({ width: 500, height: 300, show: false })
    // Lets the page believe that it has the focus while nobody can see it, so that its field can
    // take the focus early.
    await second.session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    await second.evaluate(`document.querySelector('#field').focus()`)
    // The first window has the keyboard now, and its page holds the keys back. They have to end up
    // in the second window, which is shown before the command ends.
    display.run('xdotool', 'type', 'words')
    second.window.show()
    endCommand()
    const typed = () => second.evaluate(`document.querySelector('#field').value`)
    await vi.waitFor(async () => expect(await typed()).toBe('words'), 60_000)
    second.window.destroy()
    first.destroy()
  })

  test('the window that was asked for last has the focus, though another arrives later', async () => {
    const size = { width: 500, height: 300, show: false }
    const [first, second] = [bound(await example.open(size)).window, bound(await example.open(size)).window]
    first.show()
    await eventually(() => expect(first.isFocused).toBe(true))
    second.show()
    // Asked for straight after `show()`, so the second window arrives when the first is already
    // wanted again.
    first.focus()
    // Polling would prove nothing here: the first window has the focus already, and the check
    // would pass before the second arrives.
    await wait(1000)
    expect([first.isFocused, second.isFocused]).toEqual([true, false])
    for (const window of [first, second]) window.destroy()
  })

  test.each([
    ['once it is there', true],
    ['before it is there', false],
  ])('a window shown behind %s leaves the one in use in front, with the keyboard', async (_, isThere) => {
    const size = { width: 500, height: 300 }
    const { window: front } = await example.open(size)
    await eventually(() => expect(front.isFocused).toBe(true))
    // The property lists the windows from the lowest to the highest, so the last number on the
    // line is the one in front.
    const onTop = () => display.run('xprop', '-root', '_NET_CLIENT_LIST_STACKING').match(/0x\w+$/m)?.[0]
    // Read while the front window is the only one, so this is its number.
    const id = onTop()
    // Not awaited, so that the second case can call `showBehind()` while the window is still being
    // opened.
    const opening = example.open({ ...size, show: false })
    const other = example.desktop.windows.at(-1)
    if (isThere) await opening.then(() => wait(1000))
    const blurred = vi.fn()
    // A busy shell catches a new window only after that has had the focus for a moment.
    if (isThere) front.on('blur', blurred)
    other?.showBehind()
    const checkOrder = () => {
      // Both have to be on the display, or the order would say nothing about the one behind.
      expect(display.titles().filter((title) => title === 'Example')).toHaveLength(2)
      expect([onTop(), front.isFocused]).toEqual([id, true])
    }
    // So it stays.
    await eventually(async () => {
      // Checked twice, half a second apart, so that a moment in the right order is not enough.
      checkOrder()
      await wait(500)
      checkOrder()
    })
    expect(blurred).not.toHaveBeenCalled()
    for (const window of [front, other]) window?.destroy()
  })

  test('every way to close a window asks first', async () => {
    const { window } = await example.open({ width: 500, height: 300 })
    await eventually(() => expect(window.isFocused).toBe(true))
    // Refusing keeps the window open, so that both ways can be tried on the same one.
    const refuse = vi.fn((request: Refusable) => request.refuse())
    const stopRefusing = window.on('close', refuse)
    const pressKeys = () => display.run('xdotool', 'key', 'alt+F4')
    const pressButton = () => {
      const { x, y, width } = window.bounds
      // The bounds leave out the frame, so 10 above them lies in its title bar, and 8 from the
      // right is its last button. For x 300, y 200 and a width of 500 the click goes to 792, 190.
      display.run('xdotool', 'mousemove', String(x + width - 8), String(y - 10), 'click', '1')
    }
    for (const way of [pressKeys, pressButton]) {
      // Otherwise the calls from the keys would count for the button, too.
      refuse.mockClear()
      await doUntil(way, () => expect(refuse).toHaveBeenCalled())
    }
    stopRefusing()
    // With nobody refusing any more, the same keys now have to close the window.
    await doUntil(pressKeys, () => expect(window.isDestroyed).toBe(true))
  })

  test('a window without a frame is moved by its title bar and resized at its edges', async () => {
    const { send } = Session.prototype
    const late = vi.spyOn(Session.prototype, 'send')
    onTestFinished(() => late.mockRestore())
    // A busy page has its messages later than its first frame.
    late.mockImplementation(async function (this: Session, ...command) {
      // Only calls of functions in the page are late; other commands pass at their usual speed.
      if (command[0] === 'Runtime.callFunctionOn') await wait(800)
      return send.apply(this, command)
    })
    const { window, evaluate } = bound(
      await example.open({ x: 300, y: 200, width: 500, height: 300, frame: false }),
    )
    await eventually(() => expect(window.isFocused).toBe(true))
    const drag = (x: number, y: number, toX: number, toY: number) => {
      // A stop half way makes the pointer move in steps with pauses, as a hand does, instead of
      // jumping to the end.
      const half = [`${(x + toX) / 2}`, `${(y + toY) / 2}`]
      const press = ['mousemove', `${x}`, `${y}`, 'sleep', '0.1', 'mousedown', '1', 'sleep', '0.2']
      const move = ['mousemove', ...half, 'sleep', '0.3', 'mousemove', `${toX}`, `${toY}`, 'sleep', '0.3']
      // The shell runs in this same process and has to take part in the drag. `run` would hold it
      // up until xdotool had ended.
      return display.runMeanwhile('xdotool', ...press, ...move, 'mouseup', '1')
    }
    /** Drags once more when the window manager was too busy to follow to the end. */
    const dragUntil = (y: number, width: number, dragIt: (bounds: Rectangle) => Promise<void>) =>
      vi.waitFor(async () => {
        // Reads the bounds anew for each attempt: the start follows the window, while the end is a
        // fixed place on the screen, so a repeated drag still leads to the same result.
        await dragIt(window.bounds)
        const wanted = { x: 360, y, width, height: 300 }
        await vi.waitFor(() => expect(window.bounds).toEqual(wanted), 1500)
      }, 60_000)
    // Grabbed 300 from the left and 10 from the top, and let go at 660, 250: the corner lands at
    // 360, 240.
    await dragUntil(240, 500, ({ x, y }) => drag(x + 300, y + 10, 660, 250))
    // The last column of the window is at 360 + 500 - 1 = 859. Pulled to 901 it moves by 42, which
    // makes the width 542.
    await dragUntil(240, 542, ({ x, width }) => drag(x + width - 1, 400, 901, 400))
    // The list fills the rightmost 60 pixels below the title bar, and its content is far taller
    // than the window, so a scroll bar lies right at the edge.
    await evaluate(`document.body.insertAdjacentHTML('beforeend',
      '<div id="list" style="position: fixed; inset: 40px 0 0 auto; width: 60px; margin: 0; overflow: auto"><p style="height: 900px">')`)
    // What lies at the edge is first of all a scroll bar.
    await drag(899, 300, 899, 360)
    expect(await evaluate('document.querySelector("#list").scrollTop')).toBeGreaterThan(50)
    // The same drag must not have resized the window as well.
    expect(window.bounds).toEqual({ x: 360, y: 240, width: 542, height: 300 })
    // The window manager carries the drag on, and does not let the title bar leave the screen.
    await dragUntil(0, 542, ({ y }) => drag(600, y + 10, 600, 2))
    // The window now begins at the top of the screen and reaches from 360 to 902, so 600, 10 is in
    // its title bar.
    const doubleClick = ['mousemove', '600', '10', 'click', '--repeat', '2', '--delay', '60', '1']
    await doUntil(
      () => display.run('xdotool', ...doubleClick),
      () => expect(window.isMaximized).toBe(true),
    )
    window.destroy()
  })

  test('the browser shows no boxes of its own, such as for a profile from a newer release', async () => {
    // Needs a desktop of its own, because the profile has to be spoilt before its browser starts.
    const other = new ExampleDesktop()
    // What the browser cannot open is the same to it as what a newer one has written.
    const profile = join(other.desktop.folder('userData'), 'browser', 'Default')
    // A folder lies where the browser expects a file of that name, so opening it has to fail.
    mkdirSync(join(profile, 'History'), { recursive: true })
    await other.start()
    const { session } = await other.open()
    const query = 'Profile.ProfileError'
    // Proves that the browser did run into the error. Without this the test would also pass if the
    // profile had opened normally.
    await eventually(async () =>
      expect((await session.send('Browser.getHistograms', { query })).histograms).toHaveLength(1),
    )
    // Whatever was to be shown is seen before this window.
    await other.open()
    // Exactly the two windows of the application, and no third title from the browser.
    await eventually(() => expect(display.titles()).toEqual(['Example', 'Example']))
    await other.end()
  })

  test('developer tools open and close', async () => {
    const { window } = await example.open()
    const areOpen = () => display.titles().some((title) => title.startsWith('DevTools'))
    // The second opening shows that closing the tools leaves them usable. They stay open after it,
    // for the check below.
    for (const expected of [true, false, true]) {
      window.page.toggleDevTools()
      await vi.waitFor(() => expect(areOpen()).toBe(expected), 60_000)
    }
    // The tools have a window of their own, which has to go along with the one they belong to.
    window.destroy()
    await vi.waitFor(() => expect(areOpen()).toBe(false), 60_000)
  })

  test('ten windows open and close together', async () => {
    const windows = await Promise.all(
      Array.from({ length: 10 }, () => example.open({ width: 300, height: 200 })),
    )
    // Openings that run at the same time must not be given each other's window.
    expect(new Set(windows.map(({ window }) => window.id)).size).toBe(10)
    for (const { window } of windows) window.close()
    // The windows count as destroyed at once, since nobody refuses; their titles leave the display
    // only later.
    expect(windows.every(({ window }) => window.isDestroyed)).toBe(true)
    await eventually(() => expect(display.titles()).not.toContain('Example'))
  })
}

/**
 * Binds `evaluate` so that tests can take it out of the object without losing its `this`.
 */
function bound(shown: ExampleWindow) {
  return { window: shown.window, evaluate: shown.evaluate.bind(shown) }
}

/*
 * Runs the example application inside the test process and acts on its pages through the browser.
 * A test file constructs an `ExampleDesktop`, awaits `start`, opens pages and awaits `end`, which
 * also deletes the temporary user-data folder. Each page comes back as an `ExampleWindow`, which
 * evaluates scripts and dispatches keys and clicks over the session of its window.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { vi } from 'vitest'
import { createDesktop, type Desktop, type DesktopWindow, type WindowOptions } from '../src/index'
import { BrowserPage } from '../src/window/browserPage'

const example = join(import.meta.dirname, 'example')
const resources = join(import.meta.dirname, '..', '..', 'build', 'shell')

/** The example application, with its main side in this process. */
export class ExampleDesktop {
  readonly desktop: Desktop
  readonly #userData = mkdtempSync(join(tmpdir(), 'shell-example-'))

  constructor(...parameters: string[]) {
    // Two fillers stand where a command line has the program and its script, so the parameters
    // begin at index 2.
    const argv = ['node', 'example', ...parameters]
    this.desktop = createDesktop({ name: 'Example', resources, bridgeFile: join(example, 'bridge.js'), argv })
    this.desktop.setUserDataFolder(this.#userData)
  }

  async start(): Promise<void> {
    // The answer is not looked at: mkdtemp made the folder for this instance alone, so no other
    // start competes for it.
    await this.desktop.claim()
    await this.desktop.start()
  }

  /** Opens the example's page and waits until it has loaded, with what the shell gives it. */
  async open(options: WindowOptions = {}, page = 'index.html'): Promise<ExampleWindow> {
    const window = this.desktop.createWindow(options)
    // The listeners are in place before the load begins. Only the first outcome counts, so a
    // window that a test destroys later rejects a promise already settled, which does nothing.
    const loaded = new Promise<void>((resolve, reject) => {
      window.page.once('loaded', resolve)
      window.page.once('gone', ({ reason }) => reject(new Error(`${page} was ${reason} while it loaded`)))
      window.page.once('destroyed', () => reject(new Error(`${page} was closed while it loaded`)))
    })
    // The query is added after the conversion, as pathToFileURL would escape a question mark
    // inside a path.
    window.page.load(`${pathToFileURL(join(example, page))}?window=${window.id}`)
    await loaded
    const shown = new ExampleWindow(window)
    // On a busy machine the first document can be ahead of the shell. Then it loads again.
    await vi.waitFor(async () => {
      const isReady = await shown.evaluate(
        `typeof example === 'object' && document.readyState === 'complete'`,
      )
      if (!isReady) throw new Error(`${page} runs without the shell`)
    }, 60_000)
    return shown
  }

  async end(): Promise<void> {
    const exit = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never)
    this.desktop.exit(0)
    await vi.waitFor(() => {
      if (exit.mock.calls.length === 0) throw new Error('The desktop still runs')
    }, 60_000)
    exit.mockRestore()
    await rm(this.#userData, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Each modifier is one bit, so a combination is their sum: Control and Shift give 2 + 8 = 10.
 */
const MODIFIERS = { Alt: 1, Control: 2, Meta: 4, Shift: 8 } as const

/** A window of the example, with what a person would do to its page. */
export class ExampleWindow {
  readonly window: DesktopWindow

  constructor(window: DesktopWindow) {
    this.window = window
  }

  get session() {
    const { page } = this.window
    if (!(page instanceof BrowserPage) || !page.session) throw new Error('The window has no page')
    return page.session
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    // A promise is awaited and its result comes back as a JSON-like copy, so expressions return
    // plain values. An exception or rejection in the page becomes an error here, with the
    // description from the page.
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async reload(): Promise<void> {
    const { page } = this.window
    // On a busy machine, the first document may be said to have loaded only now.
    const loaded = new Promise<void>((resolve) =>
      this.session.once('Page.frameNavigated', () => page.once('loaded', resolve)),
    )
    page.reload()
    await loaded
  }

  /** Resolves when the page has received every message sent so far. */
  async settle(): Promise<void> {
    // Not awaited yet, because the promise can only resolve after the push below. Messages keep
    // their order, so once "settle" arrives, those pushed before it have arrived too.
    const settled = this.evaluate(`new Promise((resolve) => example.on('settle', resolve))`)
    this.window.page.push('settle')
    await settled
  }

  /** Presses a key such as "a", "Enter" or "Control+Shift+T". */
  async press(combination: string): Promise<void> {
    // "Control+Shift+T" gives the key "T", modifiers 10, the code "KeyT" and the virtual key code
    // 84.
    const parts = combination.split('+')
    const key = parts.pop() ?? ''
    const modifiers = parts.reduce((sum, name) => sum + MODIFIERS[name as keyof typeof MODIFIERS], 0)
    const isLetter = /^[a-z]$/i.test(key)
    const code = isLetter ? `Key${key.toUpperCase()}` : key
    const windowsVirtualKeyCode = isLetter ? key.toUpperCase().charCodeAt(0) : (KEY_CODES[key] ?? 0)
    // Only a single character without modifiers types text. "Enter" and "Control+a" go out as
    // `rawKeyDown` without any.
    const text = key.length === 1 && modifiers === 0 ? key : undefined
    const press = { key, code, modifiers, windowsVirtualKeyCode }
    await this.session.send('Input.dispatchKeyEvent', {
      type: text ? 'keyDown' : 'rawKeyDown',
      text,
      ...press,
    })
    await this.session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press })
  }

  async click(selector: string, button: 'left' | 'right' = 'left'): Promise<void> {
    // Aims 8 pixels inside the top left corner of the element. The selector is put between single
    // quotes, so it must not contain one.
    const [x = 0, y = 0] = await this.evaluate<number[]>(
      `(() => { const r = document.querySelector('${selector}').getBoundingClientRect(); return [r.x + 8, r.y + 8] })()`,
    )
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await this.session.send('Input.dispatchMouseEvent', { type, x, y, button, clickCount: 1 })
    }
  }
}

/**
 * Codes for keys that are not letters; `press` sends 0 for a key missing here.
 */
const KEY_CODES: Readonly<Record<string, number>> = { F11: 122, F12: 123, Tab: 9, Enter: 13 }

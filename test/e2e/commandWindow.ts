import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join, parse } from 'node:path'
import type { Frame, Locator, Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import type { PaletteId } from '#common/commands'
import { defaultKeybindings } from '../../src/main/keyboard/defaultKeybindings'
import english from '../../static/locales/en.json'
import { choose } from './shellControls'
import { Application, removeFolder } from './startApplication'

const KEYS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ', ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`)]
const CHORDS = ['Control+Alt+Shift', 'Control+Alt', 'Control+Shift'].flatMap((held) =>
  KEYS.map((key) => `${held}+${key}`),
)
/** Every command that can have a key has one. The others are chosen in the palette. */
const chords = new Map<PaletteId, string>(
  [...defaultKeybindings('linux').keys()].map((id, index) => [id, CHORDS[index] ?? expect.unreachable()]),
)
const PROGRAMMERS_ERROR = /TypeError|Cannot read prop|is not a function|undefined|\[object/

/** What to type in the palette for a command. No key types the ellipsis of some names. */
function nameOf(id: PaletteId): string {
  const [group, name = ''] = id.split('.')
  const texts = Object.entries(Object.entries(english.commands).find(([key]) => key === group)?.[1] ?? {})
  const text = texts.find(([key]) => key.toLowerCase().endsWith(name.replaceAll('-', '')))?.[1]
  return text?.replace('…', '') ?? expect.fail(`"${id}" has no name`)
}

const until = (isSo: () => Promise<boolean>) =>
  vi.waitFor(async () => expect(await isSo()).toBe(true), { timeout: 60_000, interval: 10 })

/** The one window of an application of its own, in which every command can be run and followed to its end. */
export class CommandWindow {
  #files = 0
  readonly #known = new Set<string>()

  private constructor(
    private readonly application: Application,
    private readonly root: string,
    readonly page: Page,
  ) {}

  static async open(): Promise<CommandWindow> {
    const root = mkdtempSync(join(tmpdir(), 'quirelle-commands-'))
    for (const name of ['user', 'notes', 'written']) mkdirSync(join(root, name))
    const keybindings = [...chords].map(([id, chord]) => [id, chord.replace('Control', 'Ctrl')])
    writeFileSync(join(root, 'user/keybindings.json'), JSON.stringify(Object.fromEntries(keybindings)))
    writeFileSync(join(root, 'notes/other.md'), 'other text')
    const application = await Application.start(join(root, 'user'), [join(root, 'notes/other.md')])
    const page = (await application.pages())[0] ?? expect.unreachable()
    await page.waitForSelector('[contenteditable=true]')
    return new CommandWindow(application, root, page)
  }

  async openFile(): Promise<string> {
    const name = `${++this.#files}.md`
    const path = join(this.root, 'notes', name)
    writeFileSync(path, 'words')
    await this.page.evaluate(
      `desktopBridge.messages.send('lv::open-file-by-window-id', -1, ${JSON.stringify(path)})`,
    )
    await this.page.waitForFunction((name) => document.title.startsWith(name), name)
    return path
  }

  /** Selects the document's last word and runs the commands on it. */
  async edit(...ids: readonly PaletteId[]): Promise<void> {
    await this.page.locator('[contenteditable=true]:visible').first().focus()
    for (const key of ['Control+End', 'Control+Shift+ArrowLeft']) await this.page.keyboard.press(key)
    for (const id of ids) await this.run(id)
  }

  /** Runs the command and answers what it asks, until it has nothing more to ask. */
  async run(id: PaletteId): Promise<void> {
    await this.#follow(id).catch((error) => expect.fail(`${id} does not end: ${error}`))
  }

  async #follow(id: PaletteId): Promise<void> {
    const chord = chords.get(id)
    if (chord) await this.#press(chord)
    else {
      await this.#press(chords.get('view.command-palette') ?? '')
      await this.page.keyboard.type(nameOf(id))
      await this.#press('Enter')
    }
    for (let step = 0; await this.#answer(id, step); step++)
      expect(step, `questions of ${id}`).toBeLessThan(8)
    // No key waits for a page of the guide, which comes from the main process.
    const [, guide] = /^docs\.(.+)/.exec(id) ?? []
    if (guide && !(await this.shown()).dialog)
      await this.page.waitForFunction((name) => document.title.startsWith(name), `${guide}.md`)
    await until(async () => {
      const [, other] = await this.application.pages()
      if (!other) return true
      // The preferences have no shortcuts. A window whose page still loads hears nothing, and is asked again.
      const isEditor = other.url().endsWith('/editor')
      await (isEditor
        ? other.keyboard.press(chords.get('file.close-window') ?? '')
        : other.evaluate('desktopBridge.windowControl.close()')
      ).catch(() => {})
      await other.waitForEvent('close', { timeout: 1000 }).catch(() => {})
      return false
    })
  }

  /** Does what the open dialog is there for. False when there is none. */
  async #answer(id: PaletteId, step: number): Promise<boolean> {
    const dialog = await this.#shellDialog()
    if (dialog) {
      await this.#answerShell(dialog, id)
      return true
    }
    const { dialog: own } = await this.shown()
    if (!own || own.startsWith('About')) return false
    // The palette may have nothing to choose.
    await this.#press(step < 4 && id !== 'view.command-palette' ? 'Enter' : 'Escape')
    return true
  }

  async #answerShell(dialog: Locator, id: PaletteId): Promise<void> {
    const field = dialog.locator('input:focus')
    if ((await field.count()) > 0) {
      await field.fill(join(this.root, 'written', `${id}${extname(await field.inputValue())}`))
      return this.#press('Enter')
    }
    if ((await dialog.getAttribute('role')) === 'alertdialog') {
      // An Enter that comes too soon to be an answer belongs to running text.
      await this.page.waitForTimeout(600)
      return this.#press('Enter')
    }
    await this.page.keyboard.press('Control+l')
    if (id.includes('folder')) {
      await field.fill(join(this.root, 'notes'))
      await this.page.keyboard.press('Enter')
      return this.#press('Enter')
    }
    await field.fill(join(this.root, 'notes/other.md'))
    await this.#press('Enter')
    await until(async () => (await this.shown()).text.includes('other text'))
  }

  /**
   * Returns when all that the key does is done, or has opened a dialog or window. Later keys wait for that, so one that
   * does nothing follows, and is heard then.
   */
  async #press(key: string): Promise<void> {
    const frames = this.page.frames()
    let isHeard = false
    await this.page.evaluate(`void (heard = new Promise((resolve) =>
      addEventListener('keydown', ({ key }) => key === 'ScrollLock' && resolve(), true)))`)
    for (const pressed of [key, 'ScrollLock']) await this.page.keyboard.press(pressed)
    void this.page.evaluate('heard').then(
      () => (isHeard = true),
      () => {},
    )
    await until(
      async () =>
        isHeard || (await this.#shellDialog(frames)) !== null || (await this.application.pages()).length > 1,
    )
  }

  /** One that is not in `known` frames. */
  async #shellDialog(known: readonly Frame[] = [this.page.mainFrame()]): Promise<Locator | null> {
    for (const frame of this.page.frames().filter((frame) => !known.includes(frame))) {
      const dialog = frame.locator('[role=dialog], [role=alertdialog]')
      if ((await dialog.count().catch(() => 0)) > 0) return dialog.first()
    }
    return null
  }

  /** What can be seen of the document, how, and the dialog in front of it that has the keyboard. */
  shown() {
    return this.page.evaluate(() => {
      const view = ['.pk-read-only', '.cm-editor', '.pk-editor'].find((name) => document.querySelector(name))
      const editor = document.querySelector(view ?? 'none')
      const blocks = editor?.querySelectorAll('p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, table')
      const kinds = [...(blocks ?? [])].map(({ className }) => className.replace(' pk-active', ''))
      return {
        title: document.title,
        view,
        text: [editor?.textContent, ...kinds].join('\n'),
        dialog: document.activeElement?.closest('[role=dialog]')?.getAttribute('aria-label'),
      }
    })
  }

  /** Names of the files that dialogs have asked for, without their extensions. */
  written(): string[] {
    return readdirSync(join(this.root, 'written'))
      .map((name) => parse(name).name)
      .sort()
  }

  /** What was logged as an error since the last call, and notices that only a programmer understands. */
  async newFaults(): Promise<string[]> {
    const logs = join(this.root, 'user/logs')
    const lines = readdirSync(logs, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.log'))
      .flatMap((name) => readFileSync(join(logs, name), 'utf8').split('\n'))
      .filter((line) => line.includes('] [error] '))
    const notices = await this.page.locator('.editor-notifications, [role=alert]').allTextContents()
    const faults = [...lines, ...notices.filter((text) => PROGRAMMERS_ERROR.test(text))]
    const fresh = faults.filter((fault) => !this.#known.has(fault))
    for (const fault of fresh) this.#known.add(fault)
    return fresh
  }

  /** Without a save: the next start would bring everything back. */
  async quit(): Promise<void> {
    // The page may be gone before the key is released.
    await this.page.keyboard.press(chords.get('file.quit') ?? '').catch(() => {})
    await Promise.race([this.application.ended, choose(this.page, 'button', "Don't Save").catch(() => {})])
    expect(await this.application.ended).toBe(0)
  }

  async end(): Promise<void> {
    await this.application.end()
    await removeFolder(this.root)
  }
}

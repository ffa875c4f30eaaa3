/*
 * Drives the real application for benchmarks that need its whole window. `start` writes
 * preferences and a note, launches the application and shows its bars; after that `open` and
 * `goToMiddle` bring a document and the caret into place, and `timeUntilQuiet` measures an action.
 * Whoever starts a window has to call `end`.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { PageGlobals } from '#common/bridge/pageGlobals'
import type { Preferences } from '#common/preferences/schema'
import { Application } from '../../e2e/startApplication'
import { MIDDLE } from './page'
import { timeUntilQuiet } from './timing'

declare const desktopBridge: PageGlobals['desktopBridge']

/** The application with everything switched on, and a short note in its first tab. */
export class FullWindow {
  private constructor(
    readonly page: Page,
    private readonly application: Application,
    private readonly notes: string,
  ) {}

  static async start(folder: string, settings: Partial<Preferences> = {}): Promise<FullWindow> {
    // Folders with fresh names, so several windows can be started below the same `folder`.
    const [user, notes] = [mkdtempSync(join(folder, 'user-')), mkdtempSync(join(folder, 'notes-'))]
    // The caller's settings come last and win over these defaults.
    const preferences = { spellcheckerEnabled: true, githubAlerts: true, ...settings }
    writeFileSync(join(user, 'preferences.json'), JSON.stringify(preferences))
    writeFileSync(join(notes, 'note.md'), '# A note\n\nSome text.\n')
    const application = await Application.start(user, [join(notes, 'note.md')])
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    await page.setViewportSize({ width: 1280, height: 900 })
    await page.waitForSelector('.pk-paragraph-content')
    // The wait after each shortcut shows that it took effect before the next key is sent.
    await page.keyboard.press('Control+Shift+b')
    await page.waitForSelector('.tabs-container')
    await page.keyboard.press('Control+j')
    await page.waitForSelector('.side-bar')
    // Brings the focus back into the text after the bars have opened.
    await page.click('.pk-paragraph-content')
    return new FullWindow(page, application, notes)
  }

  end(): Promise<void> {
    return this.application.end()
  }

  /**
   * `name` must not be the beginning of the present title, or the wait would end before the new
   * document is shown.
   */
  async open(name: string, text: string): Promise<void> {
    const file = join(this.notes, name)
    writeFileSync(file, text)
    await this.page.evaluate((path) => desktopBridge.messages.send('lv::open-file', path), file)
    await this.page.waitForFunction((title) => document.title.startsWith(title), name)
  }

  timeUntilQuiet(action: () => Promise<unknown>): Promise<number> {
    return timeUntilQuiet(this.page, action)
  }

  /**
   * `place` runs in the page every 200 ms until the paragraph exists. Each failed try scrolls to
   * an empty group, which makes the page fill in more of the document.
   */
  async goToMiddle(): Promise<void> {
    const place = (middle: string) => {
      const texts = [...document.querySelectorAll('.pk-content')]
      const text = texts.find(({ textContent }) => textContent === middle)
      // The far items of a long list, and rows of a table, are made when they come near.
      if (!text) document.querySelector('.pk-item-group:empty')?.scrollIntoView()
      text?.scrollIntoView({ block: 'center' })
      if (text) document.getSelection()?.selectAllChildren(text)
      // Leaves a caret behind the last character, where typing goes on.
      if (text) document.getSelection()?.collapseToEnd()
      return text !== undefined
    }
    await this.timeUntilQuiet(() => this.page.waitForFunction(place, MIDDLE, { polling: 200 }))
  }
}

import { execFileSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { TreeNode } from '../../kivo/src/block/base/treeNode'
import type { Random } from '../../src/main/applicationState/testing/random'
import { Application } from './startApplication'

/** What somebody sees of a tab. */
export interface SeenTab {
  readonly id: string
  /** Empty for an untitled document. */
  readonly path: string
  /** Its Markdown without the line ends behind it, of which the rendered view always writes one. */
  readonly text: string
  readonly isSaved: boolean
  readonly folds: string
  readonly isSource: boolean
  /** Where the caret stands; null in a tab that is not shown rendered. */
  readonly caret: number | null
}

/** Each window as the list of its tabs. */
export type Sight = readonly (readonly SeenTab[])[]

interface OpenTab {
  readonly id: string
  readonly pathname: string
  readonly markdown: string
  readonly isSaved: boolean
  tocCollapsedKeys: string[]
}

interface EditorStore {
  readonly tabs: readonly OpenTab[]
  readonly currentFile: OpenTab | null
  readonly isSourceMode: boolean
  RENAME(name: string): void
  MOVE_FILE_TO(): void
}

/** The page's root element, with the way to its store of tabs. */
interface PageRoot extends Element {
  readonly __vue_app__: {
    readonly config: {
      readonly globalProperties: {
        readonly $pinia: {
          readonly _s: Map<string, EditorStore>
        }
      }
    }
  }
}

const FOCUS_SETTLES_MS = 500
/** Those of 100 acts that neither save nor open or close anything. */
const WRITING_ACTS = 59

/** The whole application driven by a user who writes, saves, renames and closes at random. */
export class KilledApplication {
  /** What was seen, and when. */
  readonly sights: { readonly at: number; readonly sight: Sight }[] = []
  /** Tabs that were asked to close. */
  readonly closing = new Set<string>()
  /** A number is in one text only. */
  number = 0
  /** All that was typed. It may wait behind a command, and arrive between two looks or just before the end. */
  readonly typed: string[] = []
  /** The key that was pressed last, until something has changed since. It may wait as well. */
  pressed = ''
  killedAt = 0
  #hasAskedToClose = false
  readonly #closingWindows = new Set<Page>()
  /** How many windows there will be when the one that was asked for has come. */
  #awaitedWindows = 0
  /** When a window was last seen to be on its way. */
  #windowCameAt = performance.now()

  private constructor(
    private readonly application: Application,
    private readonly folder: string,
    private readonly random: Random,
  ) {}

  static async start(folder: string, random: Random): Promise<KilledApplication> {
    const application = await Application.start(`${folder}/user`)
    await application.pages()
    return new KilledApplication(application, folder, random)
  }

  /**
   * Uses it for a while and kills it in the middle. A user who only writes begins with a word that is seen, and saves
   * nothing: if the while is long enough, only checkpoints can bring the word back.
   */
  async useUntilKilled(time: number, onlyWrites: boolean): Promise<void> {
    if (onlyWrites) await this.#writeFirstWord()
    const acts = onlyWrites ? WRITING_ACTS : 100
    const use = async () => {
      while (this.killedAt === 0) {
        const page = this.random.pick(await this.application.pages())
        if (!page) continue
        await this.#act(page, acts).catch((error) => {
          // Its window was on its way out.
          if (!page.isClosed()) throw error
        })
      }
    }
    const using = use().catch((error) => {
      if (this.killedAt === 0) throw error
    })
    await Promise.race([using, wait(time)])
    this.killedAt = performance.now()
    const all = processesOf(this.folder)
    const browser = all.filter((id) => id !== this.application.process.pid)
    // What is not killed has to notice by itself.
    killAll(this.random.pick([all, browser, all.filter((id) => !browser.includes(id))]) ?? all)
    await this.application.end()
    await using
  }

  async #writeFirstWord(): Promise<void> {
    const [page] = await this.application.pages()
    if (!page) throw new Error('There is no window')
    await page.waitForSelector('[contenteditable=true]:focus')
    await this.#type(page)
    const findTexts = async () => (await this.look()).flat().map(({ text }) => text)
    const first = expect.stringContaining(this.typed.join())
    const message = 'What was typed does not appear'
    await expect.poll(findTexts, { message, timeout: 60_000 }).toContainEqual(first)
  }

  async look(): Promise<Sight> {
    const pages = await this.application.pages()
    const windows = await Promise.all(pages.map((page) => tabsOf(page)))
    const sight = windows.filter((tabs) => tabs.length > 0)
    if (sight.length < Math.max(windows.length, this.#awaitedWindows)) this.#windowCameAt = performance.now()
    else this.#awaitedWindows = 0
    // After the end there is nothing to see, which is not to say that anything was closed.
    if (this.killedAt !== 0) return sight
    this.#noteClosedTabs(sight)
    this.sights.push({ at: performance.now(), sight })
    return sight
  }

  /** A key that closes may have waited behind another command, and so have met a tab that came after it. */
  #noteClosedTabs(sight: Sight): void {
    if (!this.#hasAskedToClose) return
    const open = new Set(sight.flat().map(({ id }) => id))
    for (const { id } of this.sights.at(-1)?.sight.flat() ?? []) if (!open.has(id)) this.closing.add(id)
  }

  async #act(page: Page, acts: number): Promise<void> {
    const pages = await this.application.pages()
    const windows = pages.length
    const isAnotherStaying = pages.some((other) => other !== page && !this.#closingWindows.has(other))
    if (page.frames().length > 1) return this.#answer(page)
    const tabs = await tabsOf(page)
    if (tabs.length === 0) return wait(20)
    const dice = this.random.below(acts)
    if (dice < 34) await this.#type(page)
    else if (dice < 39) await this.#press(page, 'Control+e')
    else if (dice < 49) await this.#press(page, 'ArrowLeft')
    else if (dice < 54) await this.#press(page, 'Control+End')
    else if (dice < WRITING_ACTS) await this.#fold(page)
    else if (dice < 65) await this.#relocate(page)
    else if (dice < 80) await this.#press(page, 'Control+s')
    else if (dice < 85) await this.#press(page, 'Control+Tab')
    else if (dice < 90 && tabs.length < 5) await this.#press(page, 'Control+t')
    else if (dice < 95 && tabs.length > 1) await this.#close(page, tabs, 'Control+w')
    else if (dice < 97 && windows < 3) await this.#openWindow(page, windows)
    else if (dice < 99 && isAnotherStaying) {
      this.#closingWindows.add(page)
      await this.#close(page, tabs, 'Control+Shift+w')
    }
  }

  async #press(page: Page, key: string): Promise<void> {
    this.pressed = key
    const before = this.sights.at(-1)?.sight
    await page.keyboard.press(key)
    const sight = await this.look()
    // What the key did after the end is in no sight.
    if (this.killedAt === 0 && !isDeepStrictEqual(sight, before)) this.pressed = ''
  }

  async #type(page: Page): Promise<void> {
    this.number += 1
    const text = `,${this.number}`
    this.typed.push(text)
    await page.keyboard.insertText(text)
    await this.look()
  }

  async #fold(page: Page): Promise<void> {
    this.number += 1
    await page.evaluate(foldHeading, this.number)
    await this.look()
  }

  /** Renames the shown file, or moves it, which asks where to. */
  async #relocate(page: Page): Promise<void> {
    this.number += 1
    await page.evaluate(relocateFile, this.random.chance(0.5) ? `renamed-${this.number}.md` : null)
    await this.look()
  }

  async #openWindow(page: Page, windows: number): Promise<void> {
    this.#awaitedWindows = windows + 1
    await this.#press(page, 'Control+n')
  }

  async #close(page: Page, tabs: readonly SeenTab[], key: string): Promise<void> {
    // A window that is coming takes over the keys that wait, and nobody would know whose tabs this one closes.
    await this.look()
    if (performance.now() - this.#windowCameAt < FOCUS_SETTLES_MS) return
    this.#hasAskedToClose = true
    for (const { id } of tabs) this.closing.add(id)
    await this.#press(page, key)
  }

  /** A dialog is open: whether to save, or where. */
  async #answer(page: Page): Promise<void> {
    const counts = page.frames().map((frame) => frame.getByLabel('Name').count())
    const fields = await Promise.all(counts).catch(() => null)
    // It has closed meanwhile.
    if (!fields) return
    const asksWhere = fields.some((count) => count > 0)
    if (this.random.chance(0.2)) {
      await page.keyboard.press('Escape')
      // A chooser may belong to a move, with a close waiting behind it.
      if (!asksWhere) for (const { id } of await tabsOf(page)) this.closing.delete(id)
    } else if (asksWhere) {
      this.number += 1
      await page.keyboard.press('Control+a')
      await page.keyboard.insertText(`${this.folder}/documents/note-${this.number}.md`)
      await this.#pressEnter(page)
    } else {
      // From "Save" to "Don't Save".
      if (this.random.chance(0.3)) await page.keyboard.press('Shift+Tab')
      await this.#pressEnter(page)
    }
    await wait(50)
    await this.look()
  }

  /** The question may have gone meanwhile: then it begins a paragraph. */
  async #pressEnter(page: Page): Promise<void> {
    this.typed.push('\n\n')
    await page.keyboard.press('Enter')
  }
}

/** The processes that have `folder` in their command line. */
export function processesOf(folder: string): readonly number[] {
  const lines = execFileSync('ps', ['-A', '-o', 'pid=,args='], { encoding: 'utf8' }).split('\n')
  return lines.filter((line) => line.includes(folder)).map((line) => Number.parseInt(line, 10))
}

export function killAll(processes: readonly number[]): void {
  for (const id of processes) {
    try {
      process.kill(id, 'SIGKILL')
    } catch {
      // It went with another one.
    }
  }
}

/** None while the window is on its way in or out. */
function tabsOf(page: Page): Promise<readonly SeenTab[]> {
  return page.evaluate(readTabs).catch(() => [])
}

/** Runs in the page. */
function readTabs(): SeenTab[] {
  const root = document.querySelector<PageRoot>('#app')
  const editor = root?.__vue_app__?.config.globalProperties.$pinia._s.get('editor')
  const view = document.querySelector('[contenteditable=true]')
  if (!editor || !view) return []
  // Its tab would get the text if it were asked for. That would hide a checkpoint that does not ask.
  const block = view.querySelector('p')?.__KIVO_BLOCK__ as TreeNode | undefined
  const lines = [...document.querySelectorAll('.cm-line')].map((line) => line.textContent)
  // The source view comes a moment after its mode; until then the tab has the text.
  const source = lines.length > 0 ? lines.join('\n') : undefined
  const shown = editor.isSourceMode ? source : block?.kivo.editor.jsonState.getMarkdown()
  return editor.tabs.map((tab) => {
    const isShown = shown !== undefined && tab.id === editor.currentFile?.id
    return {
      id: tab.id,
      path: tab.pathname,
      text: (isShown ? shown : tab.markdown).trimEnd(),
      isSaved: tab.isSaved,
      folds: tab.tocCollapsedKeys.join(),
      isSource: editor.isSourceMode,
      caret: isShown && !editor.isSourceMode ? (document.getSelection()?.anchorOffset ?? 0) : null,
    }
  })
}

/** Runs in the page. */
function relocateFile(name: string | null): void {
  const root = document.querySelector<PageRoot>('#app')
  const editor = root?.__vue_app__.config.globalProperties.$pinia._s.get('editor')
  if (name && editor?.currentFile?.pathname) editor.RENAME(name)
  else editor?.MOVE_FILE_TO()
}

/** Runs in the page. */
function foldHeading(number: number): void {
  const root = document.querySelector<PageRoot>('#app')
  const tab = root?.__vue_app__.config.globalProperties.$pinia._s.get('editor')?.currentFile
  if (tab) tab.tocCollapsedKeys = [String(number)]
}

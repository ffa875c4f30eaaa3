import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Random } from './random'
import { fileId, type SeenTab, textOf, type Witness } from './witness'

export interface DrivenTab extends SeenTab {
  /** Empty for an untitled document. */
  readonly path: string
}

/** A window that can be used from outside: a simulated page, or a real one over the browser's protocol. */
export interface DrivenWindow {
  readonly id: string
  readonly tabs: readonly DrivenTab[]
  type(tabId: string, text: string): void
  scroll(tabId: string, scrollTop: number): void
  save(tabId: string, saveAs: boolean): Promise<unknown>
  rename(tabId: string, path: string): Promise<unknown>
  closeTabs(tabIds: readonly string[]): Promise<unknown>
  newTab(text: string): Promise<unknown>
  openFile(path: string): Promise<unknown>
  close(): Promise<unknown>
}

export interface DrivenApplication {
  readonly windows: readonly DrivenWindow[]
  openWindow(): Promise<unknown>
}

/** Uses an application at random: writes, scrolls, saves, renames, opens and closes, often several things at once. */
export class Scenario {
  #number: number
  readonly #relocating = new Set<string>()
  /** Files that a tab is about to have. */
  readonly #expected = new Set<string>()

  constructor(
    private readonly application: DrivenApplication,
    private readonly witness: Witness,
    private readonly random: Random,
    private readonly documents: string,
    firstNumber: number,
  ) {
    this.#number = firstNumber
  }

  /** A file that is there no longer than this scenario. */
  newPath(): string {
    this.#number += 1
    const path = join(this.documents, `note-${this.#number}.md`)
    this.#expected.add(path)
    return path
  }

  async act(): Promise<void> {
    const window = this.random.pick(this.application.windows)
    const tab = this.random.pick(window?.tabs ?? [])
    if (!window || !tab) return
    const text = () => {
      this.#number += 1
      return textOf(this.#number)
    }
    const dice = this.random.below(100)
    if (dice < 45) window.type(tab.id, text())
    else if (dice < 60) window.scroll(tab.id, tab.scrollTop + 1)
    else if (dice < 73) await window.save(tab.id, false)
    else if (dice < 75) await this.#relocate(tab, () => window.save(tab.id, true))
    else if (dice < 79) await window.newTab(this.random.chance(0.5) ? text() : '')
    else if (dice < 83) await this.#open(window)
    else if (dice < 87 && tab.path) await this.#relocate(tab, () => this.#rename(window, tab))
    else if (dice < 94) await this.#closeTabs(window, tab)
    else if (dice < 97 && this.application.windows.length < 4) await this.application.openWindow()
    else if (dice < 99 && this.application.windows.length > 1) await this.#closeWindow(window)
  }

  /** Opens a file that no tab has: with two of them, one may be told to replace what the other one has saved. */
  async #open(window: DrivenWindow): Promise<void> {
    const open = this.application.windows.flatMap(({ tabs }) => tabs.map(({ path }) => path))
    for (const path of open) this.#expected.delete(path)
    const closed = readdirSync(this.documents)
      .filter((name) => !name.startsWith('.'))
      .map((name) => join(this.documents, name))
      .filter((path) => !open.includes(path) && !this.#expected.has(path))
    const path = this.random.pick(closed)
    if (!path) return
    this.#expected.add(path)
    // An empty new tab makes way.
    const empty = window.tabs.filter((tab) => tab.text === '' && tab.path === '').map(({ id }) => id)
    await this.#mayEnd(empty, () => window.openFile(path))
  }

  /** Two of these at once would leave nobody knowing which file is whose. */
  async #relocate(tab: DrivenTab, operation: () => Promise<unknown>): Promise<void> {
    if (this.#relocating.has(tab.id)) return
    this.#relocating.add(tab.id)
    await operation().finally(() => this.#relocating.delete(tab.id))
  }

  async #rename(window: DrivenWindow, tab: DrivenTab): Promise<void> {
    const target = this.newPath()
    this.witness.note({ event: 'leaving', ids: [fileId(tab.path)] })
    await window.rename(tab.id, target)
    if (existsSync(tab.path)) this.witness.note({ event: 'staying', ids: [fileId(tab.path)] })
  }

  async #closeTabs(window: DrivenWindow, tab: DrivenTab): Promise<void> {
    const others = this.random.chance(0.2) ? window.tabs.map(({ id }) => id) : []
    const ids = [...new Set([tab.id, ...others])]
    await this.#mayEnd(ids, () => window.closeTabs(ids))
  }

  async #closeWindow(window: DrivenWindow): Promise<void> {
    await this.#mayEnd([window.id, ...window.tabs.map(({ id }) => id)], () => window.close())
  }

  /** What is still there after the operation must come back again. */
  async #mayEnd(ids: readonly string[], operation: () => Promise<unknown>): Promise<void> {
    this.witness.note({ event: 'leaving', ids })
    await operation()
    const { windows } = this.application
    const present = new Set(windows.flatMap(({ id, tabs }) => [id, ...tabs.map((tab) => tab.id)]))
    this.witness.note({ event: 'staying', ids: ids.filter((id) => present.has(id)) })
  }
}

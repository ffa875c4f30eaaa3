import { appendFileSync, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** A tab as a witness sees it, in whichever way the application is driven. */
export interface SeenTab {
  readonly id: string
  readonly text: string
  readonly scrollTop: number
  readonly folds: readonly string[]
}

interface SeenWindow {
  readonly id: string
  readonly tabs: readonly SeenTab[]
}

/** What is known of something that must be there after a kill. */
interface Duty {
  /** The window of a tab. */
  readonly windowId?: string
  /** The least that has to come back: the number of a text, and how far it was scrolled. */
  readonly text: number
  readonly scrollTop: number
  /** Operations under way that may end it. */
  readonly leaving: number
  readonly isGone: boolean
}

type Entry =
  | { readonly event: 'started' }
  | {
      readonly event: 'tab'
      readonly id: string
      readonly windowId: string
      readonly text: number
      readonly scrollTop: number
    }
  | { readonly event: 'file'; readonly path: string; readonly text: number }
  | { readonly event: 'leaving' | 'staying' | 'gone'; readonly ids: readonly string[] }

const FILLING = 'ü漢😀 '
/** Begins the ids of files, beside those of windows and tabs. */
const FILE = 'file:'

export function fileId(path: string): string {
  return FILE + path
}

/** Texts are numbered, and made so that a truncated text is recognised. */
export function textOf(number: number): string {
  if (number === 0) return ''
  const length = number % 23 === 0 ? 30_000 : number % 17
  return `#${number}\n${FILLING.repeat(length)}\n#${number}`
}

/** The number of a text; null when it is incomplete. */
function numberOf(text: string): number | null {
  const number = text === '' ? 0 : Number(/^#(\d+)\n/.exec(text)?.[1] ?? -1)
  return number >= 0 && text === textOf(number) ? number : null
}

/**
 * Remembers, over kills of the application, what it has promised to keep, and compares this with what comes back. Each
 * entry is written before the call returns, so a kill loses none.
 */
export class Witness {
  /** False while nothing can be written: nothing is promised for what stays open then. */
  isStorageSound = true
  readonly #duties = new Map<string, Duty>()

  constructor(private readonly file: string) {
    if (!existsSync(file)) return
    // A kill may cut the last line.
    for (const line of readFileSync(file, 'utf8').split('\n').slice(0, -1)) this.#take(JSON.parse(line))
  }

  note(entry: Entry): void {
    if (!this.isStorageSound && (entry.event === 'staying' || entry.event === 'gone')) return
    appendFileSync(this.file, `${JSON.stringify(entry)}\n`)
    this.#take(entry)
  }

  /** A tab's text and view are on disk. */
  noteTab(windowId: string, { id, text, scrollTop }: SeenTab): void {
    this.note({ event: 'tab', id, windowId, text: numberOf(text) ?? -1, scrollTop })
  }

  noteFile(path: string, text: string): void {
    this.note({ event: 'file', path, text: numberOf(text) ?? -1 })
  }

  /** What is missing or spoilt after a start. */
  compare(windows: readonly SeenWindow[], documents: string): readonly string[] {
    return [...this.#compareWindows(windows), ...this.#compareFiles(documents)]
  }

  /** What came back is what has to come back next time. */
  begin(windows: readonly SeenWindow[]): void {
    this.note({ event: 'started' })
    for (const { id, tabs } of windows) {
      for (const tab of tabs) this.noteTab(id, tab)
    }
  }

  #compareWindows(windows: readonly SeenWindow[]): readonly string[] {
    const problems: string[] = []
    const tabs = new Map(windows.flatMap((window) => window.tabs.map((tab) => [tab.id, { window, tab }])))
    for (const [id, duty] of this.#duties) {
      const owner = duty.windowId === undefined ? undefined : this.#duties.get(duty.windowId)
      const isOptional = duty.leaving > 0 || (owner !== undefined && (owner.leaving > 0 || owner.isGone))
      const seen = tabs.get(id)
      if (duty.isGone && seen) problems.push(`Closed tab ${id} came back`)
      if (duty.isGone) continue
      // A window comes back with its tabs, and without any it does not.
      if (duty.windowId === undefined) continue
      if (!seen) {
        // An empty new tab makes way whenever a file is opened.
        if (!isOptional && duty.text > 0) problems.push(`Tab ${id} with text ${duty.text} is missing`)
        continue
      }
      const number = numberOf(seen.tab.text)
      if (number === null) problems.push(`Tab ${id} has half a text: ${seen.tab.text.slice(0, 20)}`)
      else if (number < duty.text) problems.push(`Tab ${id} has text ${number} in place of ${duty.text}`)
      if (seen.tab.scrollTop < duty.scrollTop) problems.push(`Tab ${id} has an old view`)
      const folds = seen.tab.scrollTop === 0 ? [] : [`heading-${seen.tab.scrollTop}`]
      if (seen.tab.folds.join() !== folds.join()) problems.push(`Tab ${id} has folds of another moment`)
      if (seen.window.id !== duty.windowId) problems.push(`Tab ${id} is in another window`)
    }
    return problems
  }

  #compareFiles(documents: string): readonly string[] {
    const missing = [...this.#duties]
      .filter(([id, { leaving, isGone }]) => id.startsWith(FILE) && leaving === 0 && !isGone)
      .filter(([id]) => !existsSync(id.slice(FILE.length)))
      .map(([id]) => `${id} is missing`)
    const names = readdirSync(documents).filter((name) => !name.startsWith('.'))
    const spoilt = names.flatMap((name) => {
      const path = join(documents, name)
      const number = numberOf(readFileSync(path, 'utf8'))
      const least = this.#duties.get(fileId(path))?.text ?? 0
      if (number === null) return [`${name} is half written`]
      return number < least ? [`${name} has text ${number} in place of ${least}`] : []
    })
    return [...missing, ...spoilt]
  }

  #take(entry: Entry): void {
    switch (entry.event) {
      case 'started':
        // Files outlive a start; windows and tabs are noted anew.
        for (const id of this.#duties.keys()) if (!id.startsWith(FILE)) this.#duties.delete(id)
        return
      case 'file':
        this.#set(fileId(entry.path), { text: entry.text })
        return
      case 'tab': {
        const { id, windowId, text, scrollTop } = entry
        this.#set(id, { windowId, text, scrollTop })
        return
      }
      default:
        for (const id of entry.ids) {
          const leaving = this.#duties.get(id)?.leaving ?? 0
          if (entry.event === 'gone') this.#set(id, { isGone: true })
          else this.#set(id, { leaving: leaving + (entry.event === 'leaving' ? 1 : -1) })
        }
    }
  }

  #set(id: string, changes: Partial<Duty>): void {
    const duty = this.#duties.get(id) ?? { text: 0, scrollTop: 0, leaving: 0, isGone: false }
    this.#duties.set(id, { ...duty, ...changes })
  }
}

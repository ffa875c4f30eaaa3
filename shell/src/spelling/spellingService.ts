/*
 * Answers the overlays' questions about words by passing them to a worker thread, which starts
 * with the first question and is stopped when the language changes or spelling is turned off. An
 * overlay is told to check, then asks back through its `misspelled` handler, and that question
 * starts a new thread where none is running. The state that decides an answer (`#isEnabled`,
 * `#code`, `#worker`) is therefore changed before the overlays are notified.
 */
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { notify } from '../overlay/notify'
import type { Misspelling, Overlay, OverlayHost, PageSpelling } from '../overlay/overlay'
import type { DesktopWindow } from '../windows'
import { dictionaryFor, findDictionaries } from './dictionaries'
import type { SpellingRequest } from './spellingWorker'
import { WordList } from './wordList'

/** How long a context menu waits for suggestions, in milliseconds. A long word in a large dictionary takes 600. */
const TIMEOUT = 3000

/**
 * Drops a failure. When a dictionary fails to load, the requests after it fail with the same
 * error, so their callers still learn of it.
 */
const nothing = () => {}

/** Spelling for all windows: the dictionary in a thread of its own, the underlines in the overlays. */
export class SpellingService implements PageSpelling {
  #isEnabled = true
  #code = 'en-US'
  #worker: Promise<SpellingWorker> | null = null
  readonly #dictionaries: ReadonlyMap<string, string>
  readonly #ownWords: WordList
  readonly #overlays = new Set<Overlay>()

  constructor(private readonly host: OverlayHost) {
    this.#dictionaries = findDictionaries(host.resources)
    this.#ownWords = new WordList(() => join(host.desktop.folder('userData'), 'spelling-words.txt'))
    host.onOverlayStarted((window, overlay) => {
      // An overlay may start more than once. Its handlers are added the first time only, but it is
      // told to check each time.
      if (!this.#overlays.has(overlay)) this.#serve(window, overlay)
      if (this.#isEnabled) notify(overlay, 'checkSpelling', true)
    })
  }

  get enabled(): boolean {
    return this.#isEnabled
  }
  set enabled(enabled: boolean) {
    if (enabled === this.#isEnabled) return
    this.#isEnabled = enabled
    if (!enabled) this.#stopWorker()
    this.#checkAgain()
  }

  get language(): string {
    return this.#code
  }

  async setLanguage(code: string): Promise<void> {
    if (!dictionaryFor(code, this.#dictionaries)) throw new Error(`There is no dictionary for ${code}`)
    if (code === this.#code) return
    // The new code must be set before the overlays check again, as their questions start the next
    // thread with it.
    this.#code = code
    this.#stopWorker()
    this.#checkAgain()
  }

  async languages(): Promise<readonly string[]> {
    return [...this.#dictionaries.keys()]
  }

  words(): Promise<readonly string[]> {
    return this.#ownWords.words()
  }

  addWord(word: string): Promise<boolean> {
    return this.#changeWords(this.#ownWords.add(word))
  }

  removeWord(word: string): Promise<boolean> {
    return this.#changeWords(this.#ownWords.remove(word))
  }

  async wordAt(window: DesktopWindow, x: number, y: number): Promise<Misspelling | null> {
    if (!this.#isEnabled) return null
    const word = await this.host.overlayOf(window).call('misspellingAt', x, y)
    if (typeof word !== 'string') return null
    // Without suggestions the menu can still show the word, so a failure counts as an empty list.
    const suggestions = this.#ask({ ask: 'suggestions', word }).catch(() => [])
    // The timer is unreferenced, so that it does not keep the process alive.
    const tooLate = new Promise<string[]>((resolve) => setTimeout(resolve, TIMEOUT, []).unref())
    return { word, suggestions: await Promise.race([suggestions, tooLate]) }
  }

  replace(window: DesktopWindow, replacement: string): void {
    notify(this.host.overlayOf(window), 'replaceMisspelling', replacement)
  }

  #serve(window: DesktopWindow, overlay: Overlay): void {
    this.#overlays.add(overlay)
    window.on('closed', () => this.#overlays.delete(overlay))
    overlay.handle('misspelled', (words: string[]) => this.#ask({ ask: 'misspelled', words }))
  }

  async #changeWords(change: Promise<boolean>): Promise<boolean> {
    const changed = await change
    // With no thread running there is nothing to update: the next one reads the list when it
    // starts.
    if (changed && this.#worker) {
      // The thread must have the new words before the overlays ask again, or they would get the
      // old answer.
      await (await this.#worker).ask({ ask: 'useOwnWords', words: await this.#ownWords.words() })
      this.#checkAgain()
    }
    return changed
  }

  #checkAgain(): void {
    for (const overlay of this.#overlays) notify(overlay, 'checkSpelling', this.#isEnabled)
  }

  async #ask(request: SpellingRequest): Promise<string[]> {
    const folder = dictionaryFor(this.#code, this.#dictionaries)
    if (!this.#isEnabled || !folder) return []
    // The promise is stored at once, not the finished worker, so questions that come together
    // share one thread.
    this.#worker ??= this.#startWorker(folder)
    return (await this.#worker).ask(request)
  }

  async #startWorker(folder: string): Promise<SpellingWorker> {
    const worker = new SpellingWorker(join(this.host.resources, 'spelling.js'))
    // The thread replies in order, so nothing has to wait for the dictionary here.
    worker.ask({ ask: 'useDictionary', folder, language: this.#code }).catch(nothing)
    // If the own words cannot be read, checking goes on with the dictionary alone. They are posted
    // before the worker is returned, so they precede the first question.
    const words = await this.#ownWords.words().catch(() => [])
    worker.ask({ ask: 'useOwnWords', words }).catch(nothing)
    return worker
  }

  #stopWorker(): void {
    // A thread that is still starting is stopped once it has started. Clearing the field right
    // away lets the next question start another.
    this.#worker?.then((worker) => worker.stop())
    this.#worker = null
  }
}

interface Reply {
  readonly id: number
  readonly result?: string[]
  readonly failure?: string
}

class SpellingWorker {
  readonly #thread: Worker
  /**
   * Requests without a reply yet, by the id that the thread sends back with its answer.
   */
  readonly #waiting = new Map<number, { resolve(words: string[]): void; reject(error: Error): void }>()
  #lastId = 0
  #hasEnded = false

  constructor(file: string) {
    this.#thread = new Worker(file)
    // Lets the process exit while the thread is still running.
    this.#thread.unref()
    this.#thread.on('message', ({ id, result, failure }: Reply) => {
      const request = this.#waiting.get(id)
      this.#waiting.delete(id)
      if (failure === undefined) request?.resolve(result ?? [])
      else request?.reject(new Error(failure))
    })
    // Without a listener the error would be thrown in this thread. The exit that follows rejects
    // the waiting requests.
    this.#thread.on('error', () => {})
    this.#thread.on('exit', () => this.#giveUp())
  }

  ask(request: SpellingRequest): Promise<string[]> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      if (this.#hasEnded) reject(new Error('The spelling has ended'))
      this.#waiting.set(id, { resolve, reject })
      this.#thread.postMessage({ id, request })
    })
  }

  stop(): void {
    this.#thread.terminate()
  }

  #giveUp(): void {
    this.#hasEnded = true
    for (const { reject } of this.#waiting.values()) reject(new Error('The spelling has ended'))
    this.#waiting.clear()
  }
}

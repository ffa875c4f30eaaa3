import { SerialQueue } from '@quirelle/primitives'
import type { Channel } from '../transport/channel'
import { PATHS_REQUEST, WAITING_FILES } from '../transport/pageReports'

/**
 * Knows the paths of the files that the user dropped, chose or pasted. The browser reports them only to the main side, and only
 * later: so the event is caught, and raised again for the page when the paths are there.
 */
export class FilePaths {
  readonly #channel: Channel
  readonly #paths = new WeakMap<File, string>()
  readonly #questions = new SerialQueue()

  constructor(channel: Channel) {
    this.#channel = channel
    window.addEventListener('input', (event) => this.#holdChoice(event), true)
    window.addEventListener('change', (event) => this.#holdChoice(event), true)
  }

  of(file: File): string {
    return this.#paths.get(file) ?? ''
  }

  async learn(files: readonly File[]): Promise<string[]> {
    const paths = await this.#questions.run(() => this.#ask(files)).catch(() => [])
    const known = files.map((_, index) => String((Array.isArray(paths) && paths[index]) || ''))
    for (const [index, file] of files.entries()) this.#paths.set(file, known[index] ?? '')
    return known
  }

  /** One question at a time: the files of all lie in the same place. */
  #ask(files: readonly File[]): Promise<unknown> {
    Object.defineProperty(window, WAITING_FILES, { value: files, configurable: true })
    return this.#channel.request(PATHS_REQUEST, [files.length])
  }

  async #holdChoice(event: Event): Promise<void> {
    const field = event.target
    if (!event.isTrusted || !(field instanceof HTMLInputElement) || field.type !== 'file') return
    const files = [...(field.files ?? [])]
    if (files.every((file) => this.#paths.has(file))) return
    event.stopImmediatePropagation()
    await this.learn(files)
    field.dispatchEvent(new Event(event.type, event))
  }
}

import { SerialQueue } from 'primitives'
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
    window.addEventListener('drop', (event) => this.#holdDrop(event), true)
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

  async #holdDrop(event: DragEvent): Promise<void> {
    const files = [...(event.dataTransfer?.files ?? [])]
    if (!event.isTrusted || !event.dataTransfer || !event.target || files.length === 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const { target } = event
    const again = new DragEvent('drop', { ...placeOf(event), dataTransfer: copyOf(event.dataTransfer) })
    await this.learn(files)
    target.dispatchEvent(again)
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

/** Files in the copy are the same objects: their paths are known under them. */
function copyOf(data: DataTransfer): DataTransfer {
  const copy = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') copy.setData(type, data.getData(type))
  for (const file of data.files) copy.items.add(file)
  copy.dropEffect = data.dropEffect
  return copy
}

function placeOf(event: DragEvent): DragEventInit {
  const { clientX, clientY, screenX, screenY, ctrlKey, altKey, shiftKey, metaKey, button, buttons } = event
  return {
    bubbles: true,
    cancelable: true,
    composed: true,
    clientX,
    clientY,
    screenX,
    screenY,
    ctrlKey,
    altKey,
    shiftKey,
    metaKey,
    button,
    buttons,
  }
}

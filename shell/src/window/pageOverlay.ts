import type { Unsubscribe } from '../desktop'
import type { MessageValue } from '../messages'
import type { Overlay } from '../overlay/overlay'
import { runListener } from '../utils/emitter'
import type { PageLink } from './pageLink'

type Callable = (...values: never[]) => unknown

/** The overlay of a page, from the making of its window on: what is asked of it before it is there waits for it. */
export class PageOverlay implements Overlay {
  readonly #listeners = new Map<string, Set<Callable>>()
  readonly #handlers = new Map<string, Callable>()
  readonly #link: Promise<PageLink>
  #attached: PageLink | null = null
  #hasEnded = false
  #attach: (link: PageLink) => void = () => {}
  #fail: (error: Error) => void = () => {}

  constructor() {
    this.#link = new Promise((resolve, reject) => {
      this.#attach = resolve
      this.#fail = reject
    })
    this.#link.catch(() => {})
  }

  get isAlive(): boolean {
    return this.#attached?.isOpen ?? false
  }

  async call(name: string, ...values: MessageValue[]): Promise<unknown> {
    const link = this.#attached ?? (await this.#link)
    if (this.#hasEnded) throw new Error('The page has gone')
    return link.channel.request(name, values)
  }

  on(name: string, listener: Callable): Unsubscribe {
    const own: Callable = (...values) => listener(...values)
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(own))
    return () => listeners.delete(own)
  }

  handle(name: string, handler: Callable): Unsubscribe {
    this.#handlers.set(name, handler)
    return () => {
      if (this.#handlers.get(name) === handler) this.#handlers.delete(name)
    }
  }

  attach(link: PageLink): void {
    this.#attached = link
    this.#attach(link)
  }

  /** The page's process has ended. */
  close(): void {
    this.#attached?.close()
  }

  /** The window is gone for good. */
  end(): void {
    this.#hasEnded = true
    this.#fail(new Error('The page has gone'))
    this.close()
  }

  hear(name: string, values: readonly MessageValue[]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      runListener(() => listener(...(values as never[])))
    }
  }

  answer(name: string, values: readonly MessageValue[]): unknown {
    const handler = this.#handlers.get(name)
    if (!handler) throw new Error(`Nothing answers the overlay's "${name}"`)
    return handler(...(values as never[]))
  }
}

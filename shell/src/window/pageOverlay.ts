/*
 * Carries named messages and requests between the shell and a page's overlay script. Outgoing
 * calls wait on a promise until `attach` supplies the link. Incoming messages go to listeners,
 * while a request goes to the one handler under its name, whose result is returned.
 */
import { TypedEmitter } from '@quirelle/primitives'
import type { Unsubscribe } from '../desktop'
import type { MessageValue } from '../messages'
import type { Overlay } from '../overlay/overlay'
import { throwLater } from '../utils/events'
import type { PageLink } from './pageLink'

type Callable = (...values: never[]) => unknown

/**
 * The overlay of a page. It exists as soon as the window does; calls made before its script has started wait for it.
 */
export class PageOverlay implements Overlay {
  readonly #listeners = new TypedEmitter<Record<string, MessageValue[]>>(throwLater)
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
    // Without this, ending a window before it has a link, with no call waiting, would raise an
    // unhandled rejection. Waiting calls still get the error through their own await.
    this.#link.catch(() => {})
  }

  get isAlive(): boolean {
    return this.#attached?.isOpen ?? false
  }

  async call(name: string, ...values: MessageValue[]): Promise<unknown> {
    // The promise keeps the first link for good, so a later one is found only through the field.
    const link = this.#attached ?? (await this.#link)
    // Once a link is attached, the rejection in `end` changes nothing, and only this flag stops
    // calls.
    if (this.#hasEnded) throw new Error('The page has gone')
    return link.channel.request(name, values)
  }

  on(name: string, listener: Callable): Unsubscribe {
    return this.#listeners.on(name, (...values) => Reflect.apply(listener, undefined, values))
  }

  handle(name: string, handler: Callable): Unsubscribe {
    this.#handlers.set(name, handler)
    return () => {
      // If handler B has replaced A under this name, A's unsubscribe leaves B in place.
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
    this.#attached?.end()
  }

  onMessage(name: string, values: readonly MessageValue[]): void {
    this.#listeners.emit(name, ...values)
  }

  onRequest(name: string, values: readonly MessageValue[]): unknown {
    const handler = this.#handlers.get(name)
    if (!handler) throw new Error(`No handler for the overlay's "${name}"`)
    return handler(...(values as never[]))
  }
}

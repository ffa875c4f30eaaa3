import { TypedEmitter } from '@quirelle/primitives'
import type { Unsubscribe } from '../desktop'
import type { Messages, MessageValue } from '../messages'
import type { Page } from '../pages'
import { throwLater } from '../utils/events'

/** The application declares which values go with which name. */
type Handler = (...values: never) => unknown

/** Brings the messages of all pages to the application. */
export class MessageRegistry implements Messages {
  readonly #listeners = new TypedEmitter<Record<string, unknown[]>>(throwLater)
  readonly #handlers = new Map<string, Handler>()
  readonly #blockingHandlers = new Map<string, Handler>()

  on(name: string, listener: Handler): Unsubscribe {
    return this.#listeners.on(name, (...values) => Reflect.apply(listener, undefined, values))
  }

  handle(name: string, handler: Handler): Unsubscribe {
    return register(this.#handlers, name, handler)
  }

  handleBlocking(name: string, handler: Handler): Unsubscribe {
    return register(this.#blockingHandlers, name, handler)
  }

  onMessage(sender: Page, name: string, values: readonly MessageValue[]): void {
    this.#listeners.emit(name, sender, ...values)
  }

  onRequest(sender: Page, name: string, values: readonly MessageValue[], blocking: boolean): unknown {
    const handler = (blocking ? this.#blockingHandlers : this.#handlers).get(name)
    if (!handler) throw new Error(`No handler for the request "${name}"`)
    return Reflect.apply(handler, undefined, [sender, ...values])
  }
}

function register(handlers: Map<string, Handler>, name: string, handler: Handler): Unsubscribe {
  if (handlers.has(name)) throw new Error(`The request "${name}" has a handler already`)
  handlers.set(name, handler)
  return () => {
    if (handlers.get(name) === handler) handlers.delete(name)
  }
}

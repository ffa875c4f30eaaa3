import type { Unsubscribe } from '../desktop'
import type { Messages, MessageValue } from '../messages'
import type { Page } from '../pages'
import { runListener } from '../utils/emitter'

/** Which values go with which name is the application's own affair. */
type Handler = (...values: never) => unknown

/** Brings the messages of all pages to the application. */
export class MessageRegistry implements Messages {
  readonly #listeners = new Map<string, Set<Handler>>()
  readonly #handlers = new Map<string, Handler>()
  readonly #blockingHandlers = new Map<string, Handler>()

  on(name: string, listener: Handler): Unsubscribe {
    const listeners = this.#listeners.get(name) ?? new Set()
    const own: Handler = listener.bind(undefined)
    this.#listeners.set(name, listeners.add(own))
    return () => listeners.delete(own)
  }

  handle(name: string, handler: Handler): Unsubscribe {
    return register(this.#handlers, name, handler)
  }

  handleBlocking(name: string, handler: Handler): Unsubscribe {
    return register(this.#blockingHandlers, name, handler)
  }

  hear(sender: Page, name: string, values: readonly MessageValue[]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      runListener(() => Reflect.apply(listener, undefined, [sender, ...values]))
    }
  }

  answer(sender: Page, name: string, values: readonly MessageValue[], blocking: boolean): unknown {
    const handler = (blocking ? this.#blockingHandlers : this.#handlers).get(name)
    if (!handler) throw new Error(`Nothing answers the request "${name}"`)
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

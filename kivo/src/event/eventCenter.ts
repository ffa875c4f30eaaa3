/*
 * Adds to the typed emitter a register of page listeners, which can be detached singly by id or
 * all at once. Attaching records under the id what the removal needs later, and both ways of
 * detaching work from that record.
 */
import { TypedEmitter } from '@quirelle/primitives'
import type { Events } from '../engine'
import type { EngineEvents, PageEvents, PageListener } from './engineEvents'

type Listener = (...values: never) => void

interface PageBinding {
  readonly target: EventTarget
  readonly event: string
  readonly listener: Listener
  readonly options: AddEventListenerOptions
  readonly handler: (event: Event) => void
}

/**
 * Counts for all centers together, so an id from one matches no binding of another.
 */
let bindingCount = 0

/** The engine's messages, and the page listeners that end with the engine. */
export class EventCenter extends TypedEmitter<EngineEvents> implements Events {
  private readonly bindings = new Map<string, PageBinding>()

  /** Returns the id that detaches the listener, or "" when the very same listener is attached already. */
  attachDOMEvent<Name extends keyof PageEvents>(
    target: EventTarget,
    event: Name,
    listener: PageListener<Name>,
    capture: boolean | AddEventListenerOptions = false,
  ): string {
    const options = typeof capture === 'boolean' ? { capture } : capture
    for (const known of this.bindings.values())
      if (
        known.target === target &&
        known.event === event &&
        known.listener === listener &&
        known.options.capture === options.capture
      )
        return ''

    // Being a new function for each binding, it is never a duplicate to the page, hence the search
    // above. Two centers given the same listener each remove only their own.
    const handler = (value: Event): void => Reflect.apply(listener, undefined, [value])
    const id = `event-${bindingCount++}`
    this.bindings.set(id, { target, event, listener, options, handler })
    target.addEventListener(event, handler, options)
    return id
  }

  detachDOMEvent(id: string): void {
    const binding = this.bindings.get(id)
    // An unknown id does nothing, nor does "" or one already detached.
    if (!binding) return
    this.bindings.delete(id)
    binding.target.removeEventListener(binding.event, binding.handler, binding.options)
  }

  detachAllDomEvents(): void {
    // Deleting the current key during the iteration makes a Map skip none of the others.
    for (const id of this.bindings.keys()) this.detachDOMEvent(id)
  }
}

import type { Events } from '../engine'

type Listener = (...values: never[]) => void
type PageListener = (event: never) => void

interface PageBinding {
  readonly target: EventTarget
  readonly event: string
  readonly listener: PageListener
  readonly options: AddEventListenerOptions
  readonly handler: (event: Event) => void
}

interface Subscription {
  readonly listener: Listener
  readonly once: boolean
}

let bindingCount = 0

/** The engine's messages, and the page listeners that end with the engine. */
export class EventCenter implements Events {
  private readonly bindings = new Map<string, PageBinding>()
  private readonly subscriptions = new Map<string, readonly Subscription[]>()

  /** Answers the id that detaches the listener, or "" when the very same listener is attached already. */
  attachDOMEvent(
    target: EventTarget,
    event: string,
    listener: PageListener,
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

    const handler = (value: Event): void => Reflect.apply(listener, undefined, [value])
    const id = `event-${bindingCount++}`
    this.bindings.set(id, { target, event, listener, options, handler })
    target.addEventListener(event, handler, options)
    return id
  }

  detachDOMEvent(id: string): void {
    const binding = this.bindings.get(id)
    if (!binding) return
    this.bindings.delete(id)
    binding.target.removeEventListener(binding.event, binding.handler, binding.options)
  }

  detachAllDomEvents(): void {
    for (const id of this.bindings.keys()) this.detachDOMEvent(id)
  }

  on(event: string, listener: Listener): void {
    this.subscribe(event, { listener, once: false })
  }

  once(event: string, listener: Listener): void {
    this.subscribe(event, { listener, once: true })
  }

  off(event: string, listener: Listener): void {
    const all = this.subscriptions.get(event) ?? []
    const index = all.findIndex((subscription) => subscription.listener === listener)
    if (index >= 0) this.subscriptions.set(event, all.toSpliced(index, 1))
  }

  /** Calls every listener, also after one has failed; the first failure is then thrown. */
  emit(event: string, ...values: unknown[]): void {
    const failures: unknown[] = []
    for (const { listener, once } of this.subscriptions.get(event) ?? []) {
      if (once) this.off(event, listener)
      try {
        Reflect.apply(listener, undefined, values)
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  unsubscribeAll(): void {
    this.subscriptions.clear()
  }

  private subscribe(event: string, subscription: Subscription): void {
    this.subscriptions.set(event, [...(this.subscriptions.get(event) ?? []), subscription])
  }
}

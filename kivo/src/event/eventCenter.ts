import type { Events } from '../engine'
import type { EngineEvent, EngineEvents, EngineListener, PageEvents, PageListener } from './engineEvents'

type Listener = (...values: never) => void

interface PageBinding {
  readonly target: EventTarget
  readonly event: string
  readonly listener: Listener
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
  private readonly subscriptions = new Map<EngineEvent, readonly Subscription[]>()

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

  on<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void {
    return this.subscribe(event, { listener, once: false })
  }

  once<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void {
    return this.subscribe(event, { listener, once: true })
  }

  off<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): void {
    const subscription = this.subscriptions.get(event)?.find((known) => known.listener === listener)
    if (subscription) this.unsubscribe(event, subscription)
  }

  /** Calls every listener, also after one has failed; the first failure is then thrown. */
  emit<Name extends EngineEvent>(event: Name, ...values: EngineEvents[Name]): void {
    const failures: unknown[] = []
    for (const subscription of this.subscriptions.get(event) ?? []) {
      if (subscription.once) this.unsubscribe(event, subscription)
      try {
        Reflect.apply(subscription.listener, undefined, values)
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  unsubscribeAll(): void {
    this.subscriptions.clear()
  }

  private subscribe(event: EngineEvent, subscription: Subscription): () => void {
    this.subscriptions.set(event, [...(this.subscriptions.get(event) ?? []), subscription])
    return () => this.unsubscribe(event, subscription)
  }

  private unsubscribe(event: EngineEvent, subscription: Subscription): void {
    const others = this.subscriptions.get(event)?.filter((known) => known !== subscription)
    if (others) this.subscriptions.set(event, others)
  }
}

import { type Component, defineComponent, h, nextTick, shallowRef } from 'vue'
import { type BusEvents, subscribe } from '../../bus'
import { log } from '../../log'

/** What a component that is loaded on demand exposes. */
interface Openable<Request> {
  open(request: Request): void
}

/**
 * Stands in for a component until the bus event first asks for it, then loads it. Every such event goes to the `open`
 * that the component exposes; of those that come while it loads, the last one does.
 *
 * ```ts
 * const About = loadedOn('aboutDialog', () => import('../components/about/index.vue'))
 * ```
 */
export function loadedOn<Name extends keyof BusEvents>(
  name: Name,
  load: () => Promise<{ default: new (...args: never[]) => Openable<BusEvents[Name]> }>,
) {
  return defineComponent(() => {
    const component = shallowRef<Component>()
    const instance = shallowRef<Openable<BusEvents[Name]>>()
    let requests = 0

    async function open(request: BusEvents[Name]): Promise<void> {
      const number = ++requests
      if (!instance.value) {
        component.value = (await load()).default
        await nextTick()
      }
      if (number === requests) instance.value?.open(request)
    }

    // What is typed meanwhile is meant for the component.
    subscribe(name, (...values) =>
      desktopBridge.holdKeys(Reflect.apply(open, undefined, values).catch(log.error)),
    )
    return () => component.value && h(component.value, { ref: instance })
  })
}

/**
 * Runs `act` for each event of a kind after the page's listeners. If one of them stops the event, `act` still runs,
 * possibly before the page has finished with it.
 */
export function afterPage<Name extends keyof WindowEventMap>(
  name: Name,
  act: (event: WindowEventMap[Name], wasStopped: boolean) => void,
): void {
  window.addEventListener(name, (event) => awaitEnd(event, (wasStopped) => act(event, wasStopped)), true)
}

function awaitEnd(event: Event, act: (wasStopped: boolean) => void): void {
  const arrive = () => act(false)
  // Added only now, it is the last of the window's own listeners.
  window.addEventListener(event.type, arrive, { once: true })
  for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    const stop = event[name]
    event[name] = () => {
      stop.call(event)
      window.removeEventListener(event.type, arrive)
      act(true)
    }
  }
}

/**
 * Runs `act` for each event of a kind after the page's listeners. If one of them stops the event, `act` still runs,
 * possibly before the page has finished with it. `isMeant` spares all other events the effort.
 */
export function afterPage<Name extends keyof WindowEventMap>(
  name: Name,
  act: (event: WindowEventMap[Name], wasStopped: boolean) => void,
  isMeant: (event: WindowEventMap[Name]) => boolean = () => true,
): void {
  const follow = (event: WindowEventMap[Name]) => {
    if (isMeant(event)) awaitEnd(event, (wasStopped) => act(event, wasStopped))
  }
  window.addEventListener(name, follow, true)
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

import { openPageChannel } from './pageChannel'

type Callable = (...values: never[]) => unknown

const functions = new Map<string, Callable>()
const { channel } = openPageChannel('shellOverlay', { onMessage: () => {}, onRequest: run })

/** Lets the main side run `run` by `Overlay.call(name, …)`; what it returns or resolves to is the reply. */
export function register(name: string, run: Callable): void {
  functions.set(name, run)
}

/** Sends a one-way message to the listeners of `Overlay.on(name, …)`. */
export function send(name: string, ...values: unknown[]): void {
  channel.send(name, values)
}

/** Asks the handler of `Overlay.handle(name, …)`. */
export function request(name: string, ...values: unknown[]): Promise<unknown> {
  return channel.request(name, values)
}

function run(name: string, values: readonly unknown[]): unknown {
  const registered = functions.get(name)
  if (!registered) throw new Error(`The overlay has no function "${name}"`)
  return registered(...(values as never[]))
}

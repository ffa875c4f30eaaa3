/*
 * Typed access to the desktop bridge's messages: requests and sends pass straight through, while a
 * subscription drops the event and calls its listener with the pushed values alone.
 */
import type { PageMessages } from '#common/bridge/pageGlobals'
import type { Pushes } from '#common/channels'

export const request: PageMessages['invoke'] = (name, ...values) =>
  desktopBridge.messages.invoke(name, ...values)

export const send: PageMessages['send'] = (name, ...values) => desktopBridge.messages.send(name, ...values)

/** Returns the function that ends the subscription. */
export function listen<Name extends keyof Pushes>(name: Name, listener: Pushes[Name]): () => void {
  return desktopBridge.messages.on(name, (_event, ...values) => Reflect.apply(listener, undefined, values))
}

import type { PageMessages } from '#common/bridge/pageGlobals'
import type { Pushes } from '#common/channels'
import type { ShellConnection } from './connection'

/** Pages ignore the first argument of their listeners. */
const EVENT = Object.freeze({})

/** Carries any message. Who may ask for what is decided by the main process, which knows the sender. */
export function createMessages(shell: ShellConnection): PageMessages {
  const subscriptions = new Map<keyof Pushes, Set<() => void>>()

  const on: PageMessages['on'] = (name, listener) => {
    const end = shell.on(name, (...values) => listener(EVENT, ...values))
    const ofName = subscriptions.get(name) ?? new Set()
    subscriptions.set(name, ofName)
    const unsubscribe = () => {
      ofName.delete(unsubscribe)
      end()
    }
    ofName.add(unsubscribe)
    return unsubscribe
  }

  return {
    send: (name, ...values) => shell.send(name, ...values),
    sendSync: (name, ...values) => shell.requestBlocking(name, ...values),
    invoke: (name, ...values) => shell.request(name, ...values),
    on,
    once(name, listener) {
      const unsubscribe = on(name, (event, ...values) => {
        unsubscribe()
        listener(event, ...values)
      })
      return unsubscribe
    },
    removeAllListeners(name) {
      for (const unsubscribe of subscriptions.get(name) ?? []) unsubscribe()
    },
  }
}

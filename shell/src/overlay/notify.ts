import type { MessageValue } from '../messages'
import type { Overlay } from './overlay'

/** Calls a function of an overlay, and ignores the failure if the page has gone. */
export function notify(overlay: Overlay, name: string, ...values: MessageValue[]): void {
  overlay.call(name, ...values).catch(() => {})
}

import type { MessageValue } from '../messages'
import type { Overlay } from './overlay'

/** Runs a function of an overlay that need not run when the page has gone. */
export function tell(overlay: Overlay, name: string, ...values: MessageValue[]): void {
  overlay.call(name, ...values).catch(() => {})
}

import { EVENT_KEYS } from '../../config/constants'
import type { Engine } from '../../engine'

const VERTICAL_KEYS: ReadonlySet<string> = new Set([
  EVENT_KEYS.ArrowUp,
  EVENT_KEYS.ArrowDown,
  'PageUp',
  'PageDown',
])

/**
 * The horizontal position that the caret keeps while it moves up or down, also past lines that are too short for it.
 */
export class CaretColumn {
  private x: number | null = null

  constructor({ eventCenter }: Engine) {
    const forget = (): void => {
      this.x = null
    }
    eventCenter.attachDOMEvent(document, 'mousedown', forget, true)
    eventCenter.attachDOMEvent(
      document,
      'keydown',
      ({ key, shiftKey }: KeyboardEvent) => {
        if (shiftKey || !VERTICAL_KEYS.has(key)) forget()
      },
      true,
    )
  }

  /** The column that the current run of up and down moves keeps; a new run starts at `x`. */
  keep(x: number): number {
    this.x ??= x
    return this.x
  }
}

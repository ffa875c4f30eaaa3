import { EVENT_KEYS } from '../../config/constants'
import type { Engine } from '../../engine'

/** Shift may be pressed anew for each of the others. */
const VERTICAL_KEYS: ReadonlySet<string> = new Set([
  EVENT_KEYS.ArrowUp,
  EVENT_KEYS.ArrowDown,
  'PageUp',
  'PageDown',
  'Shift',
])

/**
 * The horizontal position that the caret, or with Shift the end of the selection, keeps while it moves up or down, also
 * past lines that are too short for it. The browser forgets it whenever marks are shown or hidden on the way.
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
      ({ key }: KeyboardEvent) => {
        if (!VERTICAL_KEYS.has(key)) forget()
      },
      true,
    )
  }

  /** The column that the current run of up and down moves keeps; a new run starts at the one that `measure` returns. */
  keep(measure: () => number): number {
    this.x ??= measure()
    return this.x
  }
}

import type { Kivo } from '../../kivo'
import { onHover, TREMOR } from './pointer'

/** Milliseconds until a tool can have been seen. The browser counts no click to one that is longer ago. */
const TIME_TO_SEE = 500

/**
 * A tool that opens where the pointer is may come to one that is about to click. Until there was time to see it, clicks go
 * through it, to what they were aimed at. Tools that stand beside what they are for need none of this.
 */
export class ClicksThrough {
  private timer: number | undefined

  constructor(private readonly element: HTMLElement) {}

  /** The element has appeared, or stands somewhere else now. */
  begin(): void {
    clearTimeout(this.timer)
    this.element.classList.add('pk-unseen')
    this.timer = window.setTimeout(() => this.end(), TIME_TO_SEE)
  }

  /** The second and the third click into a text are meant for it, too, though the element may have opened there since. */
  keepClicksTogether(kivo: Kivo): void {
    let last: MouseEvent | null = null
    const press = (event: MouseEvent): void => {
      last = event
      this.begin()
    }
    kivo.eventCenter.attachDOMEvent(kivo.domNode, 'mousedown', press, true)
    onHover(kivo, ({ x, y }) => {
      if (!last || Math.hypot(x - last.clientX, y - last.clientY) <= TREMOR) return
      last = null
      this.end()
    })
  }

  private end(): void {
    clearTimeout(this.timer)
    this.element.classList.remove('pk-unseen')
  }
}

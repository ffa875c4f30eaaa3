/** Milliseconds until a tool can have been seen. */
const TIME_TO_SEE = 500

/**
 * A tool that opens where the pointer is may come to one that is about to click. Until there was time to see it, clicks go
 * through it, to what they were aimed at. Tools that stand beside what they are for need none of this.
 */
export class ClicksThrough {
  private endsAt = 0
  private timer: number | undefined

  constructor(private readonly element: HTMLElement) {}

  /** Milliseconds for which clicks still go through. */
  get timeLeft(): number {
    return Math.max(0, this.endsAt - performance.now())
  }

  /** The element has appeared, or stands somewhere else now. */
  begin(): void {
    clearTimeout(this.timer)
    this.endsAt = performance.now() + TIME_TO_SEE
    this.element.classList.add('pk-unseen')
    this.timer = window.setTimeout(() => this.element.classList.remove('pk-unseen'), TIME_TO_SEE)
  }
}

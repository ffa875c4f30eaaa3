/*
 * Shows a menu in a frame of its own and answers with the key of the chosen item. The frame's keys
 * and pointer events go to the menu stack, which reports a choice or a dismissal. Every way out
 * ends in `#close`, and the module's `open` tells which menu may still answer.
 */
import type { DrawnItem, Point } from '../../overlay/drawn'
import { wasAltAlone, watchAltKey } from './altKey'
import { Frame } from './frame'
import { MenuStack } from './menuStack'
import { menuStyles } from './menuStyles'
import { placeAtPoint } from './placement'

let open: PopupMenu | null = null

/** A menu at a point of the window. There is one at a time: another one closes the first. */
export class PopupMenu {
  readonly #frame: Frame
  readonly #stack: MenuStack

  private constructor(
    items: readonly DrawnItem[],
    point: Point,
    label: string,
    private readonly answer: (chosen: number | null) => void,
  ) {
    this.#frame = new Frame(label, menuStyles, () => this.#close(null))
    this.#stack = new MenuStack(this.#frame.document, {
      choose: (item) => this.#close(item.key),
      dismiss: () => this.#close(null),
    })
    this.#listen()
    this.#frame.hold()
    this.#stack.open(label, items, (size, space) => placeAtPoint(point, size, space), 'none')
  }

  /** Resolves with the key of the chosen item, or null, when the menu has closed and the page has its focus back. */
  static show(items: readonly DrawnItem[], point: Point, label: string): Promise<number | null> {
    // This has to come before the new menu takes its place in `open`: `#close` ignores a menu that
    // is not there, and the first promise would never resolve.
    if (open) open.#close(null)
    return new Promise((resolve) => {
      open = new PopupMenu(items, point, label, resolve)
    })
  }

  static update(items: readonly DrawnItem[]): void {
    if (open) open.#stack.update(items)
  }

  static close(): void {
    if (open) open.#close(null)
  }

  #listen(): void {
    const { document, window } = this.#frame
    watchAltKey(window)
    document.addEventListener('keydown', (event) => {
      if (event.key === 'Alt') document.body.classList.add('show-access-keys')
      // F10 closes the menu and does not reach the stack.
      if (event.key === 'F10') this.#close(null)
      else if (this.#stack.keyDown(event)) event.preventDefault()
    })
    document.addEventListener('keyup', (event) => {
      if (event.key !== 'Alt') return
      document.body.classList.remove('show-access-keys')
      // Alt closes the menu on release, and only if it was pressed alone.
      if (wasAltAlone()) this.#close(null)
    })
    document.addEventListener('pointermove', (event) => this.#stack.pointerMove(event))
    document.addEventListener('pointerdown', (event) => this.#stack.pointerDown(event))
    document.addEventListener('pointerup', (event) => this.#stack.pointerUp(event))
    this.#frame.onWindowLeft(() => this.#close(null))
  }

  #close(chosen: number | null): void {
    // Later calls for the same menu end here, so it answers once.
    if (open !== this) return
    // Cleared first, so that a call that comes back from the two below does nothing.
    open = null
    this.#stack.close()
    this.#frame.close()
    // Comes last: whoever awaits the answer finds the frame closed.
    this.answer(chosen)
  }
}

import { dialogStyles } from './dialogStyles'
import { type Build, builderOf } from './dom'
import { Frame } from './frame'

const FOCUSABLE = 'button:not(:disabled), input:not(:disabled), select:not(:disabled), [tabindex="0"]'

/** The frame of a modal dialog. */
export class Dialog {
  readonly element: HTMLElement
  readonly build: Build
  readonly document: Document
  readonly #frame: Frame

  /** `dismiss` is called by Escape, and when the page takes the dialog away. */
  constructor(name: string, styles: string, isAlone: boolean, dismiss: () => void) {
    this.#frame = new Frame(name, dialogStyles + styles, dismiss)
    this.document = this.#frame.document
    this.build = builderOf(this.document)
    this.element = this.build('div', {
      class: 'dialog',
      role: 'dialog',
      'aria-modal': 'true',
      'aria-label': name,
    })
    this.document.body.classList.toggle('alone', isAlone)
    this.document.body.append(this.element)
    this.#frame.hold()
    this.document.addEventListener('keydown', (event) => {
      if (event.defaultPrevented || event.isComposing) return
      if (event.key === 'Escape') dismiss()
      else if (event.key === 'Tab') this.#moveFocus(event.shiftKey ? -1 : 1)
      else return
      event.preventDefault()
    })
  }

  close(): void {
    this.#frame.close()
  }

  /** Keeps the focus in the dialog: after the last control comes the first. */
  #moveFocus(by: 1 | -1): void {
    const controls = [...this.element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
      (control) => control.tabIndex >= 0 && control.checkVisibility(),
    )
    const at = controls.findIndex((control) => control.matches(':focus'))
    controls[(at + by + controls.length) % controls.length]?.focus()
  }
}

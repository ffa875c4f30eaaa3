import type { Engine } from '../engine'

const SHOWN_FOR = 2000
const SUCCESS = 'pk-copy-success'

/** Buttons that show how their last copy went, with the timers that take the message back. */
const messages = new WeakMap<HTMLElement, number>()

/** Shows on a button, for a moment, whether it has copied; then the button has its own label again. */
export function showCopyFeedback(
  button: HTMLElement,
  ok: boolean,
  label: string,
  i18n: Engine['i18n'],
): void {
  clearTimeout(messages.get(button))
  const message = i18n.t(ok ? 'Copied' : 'Copy failed')
  button.classList.toggle(SUCCESS, ok)
  setLabel(button, message)
  if (ok) delete button.dataset.copyFeedback
  else button.dataset.copyFeedback = message

  const restore = (): void => {
    button.classList.remove(SUCCESS)
    delete button.dataset.copyFeedback
    setLabel(button, label)
  }
  messages.set(button, window.setTimeout(restore, SHOWN_FOR))
}

function setLabel(button: HTMLElement, label: string): void {
  button.title = label
  button.ariaLabel = label
}

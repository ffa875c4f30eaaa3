/*
 * Builds a message dialog from its description and resolves with the index of the chosen button
 * and the state of the checkbox. Clicks and the cancel callback given to `Dialog` both end in
 * `answer`, which closes the dialog before it resolves. Content is added first, then the default
 * button gets the focus, and a box that stands alone finally reports how much its window has to
 * grow.
 */
import type { DrawnMessage, MessageAnswer } from '../../overlay/drawn'
import { Dialog } from './dialog'
import { icon } from './dom'
import { refuseRunningText } from './runningText'

/**
 * Path data by message type. The type `none` has no entry, so it must be ruled out before the
 * lookup.
 */
const PICTURES = {
  info: 'M8 14.5a6.5 6.5 0 1 0 0-13 6.5 6.5 0 0 0 0 13M8 7.3v4M8 4.8v.1',
  question:
    'M8 14.5a6.5 6.5 0 1 0 0-13 6.5 6.5 0 0 0 0 13M6.2 6.3a1.9 1.9 0 1 1 2.7 1.8c-.6.3-.9.7-.9 1.3M8 11.4v.1',
  warning: 'M8 2.2 1.6 13.4h12.8zM8 6.6v3.2M8 11.6v.1',
  error: 'M5.3 1.5h5.4l3.8 3.8v5.4l-3.8 3.8H5.3l-3.8-3.8V5.3zM8 4.8v3.8M8 11.1v.1',
}

/**
 * In a box that stands alone the detail is limited in pixels: a limit in `vh` would change with
 * the window that is being fitted to it.
 */
const styles = `
  .message-box { width: 440px; }
  .alone .message-box { width: 100%; }
  .alone .content { flex: none; }
  .alone .detail { max-height: 320px; }
  .content { display: flex; gap: 16px; min-height: 0; padding: 22px 24px 6px; overflow: auto; }
  .picture { flex: none; margin-top: 1px; }
  .picture.info, .picture.question { color: light-dark(#2563d9, #7ba6f7); }
  .picture.warning { color: light-dark(#b36b00, #f0b429); }
  .picture.error { color: light-dark(#cc2f2f, #f47373); }
  .picture svg { stroke-width: 1.2; }
  .texts { flex: 1; display: flex; flex-direction: column; min-width: 0; overflow-wrap: anywhere; user-select: text; cursor: auto; }
  .caption { margin-bottom: 2px; font-size: 12px; color: var(--quiet); }
  .message { font-size: 14px; line-height: 20px; font-weight: 600; white-space: pre-wrap; }
  .detail { margin-top: 6px; overflow: auto; max-height: 40vh; color: var(--quiet); white-space: pre-wrap; }
  .texts .check { margin-top: 14px; user-select: none; cursor: default; }
  .buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; padding: 16px 24px 20px; }
`

/** Called with how much higher the window of a box has to be for all of its content. */
type FitWindow = (growth: number) => void

/** A message with buttons. Resolves with the chosen one when the box has closed. */
export function showMessageBox(box: DrawnMessage, fitWindow: FitWindow): Promise<MessageAnswer> {
  return new Promise((resolve) => {
    // Uses `dialog` and `checkbox`, which are declared below, so it must not run before both are
    // set. Without a checkbox the answer says false.
    const answer = (button: number) => {
      dialog.close()
      resolve({ button, checked: checkbox?.checked ?? false })
    }
    const dialog = new Dialog(box.title || box.message, styles, box.isAlone, () => answer(box.cancelButton))
    const { build } = dialog
    refuseRunningText(dialog.document)
    const checkbox = box.checkbox && build('input', { type: 'checkbox' })
    if (checkbox) checkbox.checked = box.checkbox?.checked ?? false
    dialog.element.classList.add('message-box')
    dialog.element.setAttribute('role', 'alertdialog')

    const texts = build('div', { class: 'texts' })
    if (box.title && !box.isAlone && box.title !== box.message) {
      texts.append(build('div', { class: 'caption' }, box.title))
    }
    texts.append(build('div', { class: 'message', id: 'message' }, box.message))
    dialog.element.setAttribute('aria-labelledby', 'message')
    if (box.detail) {
      texts.append(build('div', { class: 'detail', id: 'detail' }, box.detail))
      dialog.element.setAttribute('aria-describedby', 'detail')
    }
    if (checkbox) texts.append(build('label', { class: 'check' }, checkbox, box.checkbox?.label ?? ''))
    const content = build('div', { class: 'content' }, texts)
    if (box.type !== 'none') {
      content.prepend(
        build('div', { class: `picture ${box.type}` }, icon(dialog.document, PICTURES[box.type], 32)),
      )
    }

    // `buttons` keeps the order of `box.buttons`, so an index here is the index in the answer.
    // `toReversed` makes a copy for the screen and leaves this order alone.
    const buttons = box.buttons.map((label, index) => {
      const button = build('button', { class: 'button' }, label)
      button.classList.toggle('default', index === box.defaultButton)
      button.addEventListener('click', () => answer(index))
      return button
    })
    // The first button stands at the right end.
    const row = build('div', { class: 'buttons' }, ...buttons.toReversed())
    row.addEventListener('keydown', (event) => {
      // The row is reversed, so left means a higher index: from button 0, ArrowLeft goes to 1,
      // while ArrowRight looks up -1, finds nothing and leaves the focus where it is.
      const step = { ArrowLeft: 1, ArrowRight: -1 }[event.key]
      const at = buttons.findIndex((button) => button.matches(':focus'))
      if (step) buttons[at + step]?.focus()
    })
    dialog.element.append(content, row)
    buttons[box.defaultButton]?.focus()
    // Measured last, when everything is in place. Content of 200 and a row of 70 in a body of 180
    // give 90; a body that is too high gives a negative number.
    if (box.isAlone) fitWindow(content.scrollHeight + row.offsetHeight - dialog.document.body.clientHeight)
  })
}

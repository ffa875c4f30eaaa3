/*
 * Shows a dialog with one text field and hands the name to `create`. The button and Enter both run
 * `accept`: success closes the dialog and resolves with the returned string, while a rejection
 * shows its message and leaves the dialog open for another try. Cancelling resolves with null.
 */
import { errorMessage } from '@quirelle/primitives'
import type { Words } from '../../words/words'
import { Dialog } from './dialog'

const styles = `
  .prompt { width: 340px; padding: 20px; gap: 12px; }
  .prompt label { display: grid; gap: 8px; font-weight: 600; }
  .prompt .field { font-weight: 400; }
  .prompt .failure { color: light-dark(#b42525, #f47373); }
  .prompt .failure:empty { display: none; }
  .prompt .buttons { display: flex; justify-content: end; gap: 8px; }
`

/** Asks for a name until `create` has accepted one; resolves with what it returned, or null. */
export function askForName(
  title: string,
  words: Pick<Words, 'create' | 'cancel'>,
  create: (name: string) => Promise<string>,
): Promise<string | null> {
  return new Promise((resolve) => {
    const close = (created: string | null) => {
      dialog.close()
      resolve(created)
    }
    const dialog = new Dialog(title, styles, false, () => close(null))
    const { build } = dialog
    const field = build('input', { class: 'field', type: 'text', spellcheck: 'false', autocomplete: 'off' })
    // Stays in the dialog from the start; the `:empty` rule hides it until there is a message.
    const failure = build('div', { class: 'failure', role: 'alert' })
    const cancel = build('button', { type: 'button', class: 'button' }, words.cancel)
    const confirm = build('button', { type: 'button', class: 'button default' }, words.create)
    const accept = async () => {
      // An empty name is not sent to `create`, and the dialog stays open without a message.
      if (field.value === '') return
      try {
        close(await create(field.value))
      } catch (error) {
        failure.textContent = errorMessage(error)
      }
    }
    confirm.addEventListener('click', accept)
    cancel.addEventListener('click', () => close(null))
    field.addEventListener('keydown', (event) => {
      // While an input method is composing, Enter accepts its suggestion and must not submit the
      // name.
      if (event.key === 'Enter' && !event.isComposing) accept()
    })
    dialog.element.classList.add('prompt')
    dialog.element.append(
      build('label', {}, title, field),
      failure,
      build('div', { class: 'buttons' }, cancel, confirm),
    )
    field.focus()
  })
}

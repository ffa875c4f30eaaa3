export type TextField = HTMLInputElement | HTMLTextAreaElement

interface FieldState {
  readonly value: string
  readonly start: number | null
  readonly end: number | null
}

const TEXT_TYPES = ['text', 'search', 'url', 'number', 'email', 'password', 'tel']

/** The form field in which the user is typing; null while the focus is in the document or anywhere else. */
export function focusedTextField(): TextField | null {
  const focused = document.activeElement
  if (focused instanceof HTMLTextAreaElement) return focused
  return focused instanceof HTMLInputElement && TEXT_TYPES.includes(focused.type) ? focused : null
}

/**
 * Undo and redo for the field that was edited last. The browser has one history for the whole page: past the field's own
 * steps it would go on to take typing out of the document, behind the engine's back.
 */
export class FieldHistory {
  #field: TextField | null = null
  /** What the last step left in the field. Any other text was put there by the page, and has no history. */
  #value = ''
  #past: FieldState[] = []
  #future: FieldState[] = []
  /** The kind of the last edit: a run of one kind is one step. */
  #run = ''

  /** Returns the function that stops it. */
  follow(): () => void {
    const following = new AbortController()
    const options = { capture: true, signal: following.signal }
    document.addEventListener('beforeinput', (event) => this.#beforeEdit(event.inputType), options)
    document.addEventListener('input', () => this.#afterEdit(), options)
    return () => following.abort()
  }

  undo(field: TextField): void {
    if (this.#knows(field)) this.#move(field, this.#past, this.#future)
  }

  redo(field: TextField): void {
    if (this.#knows(field)) this.#move(field, this.#future, this.#past)
  }

  async paste(field: TextField): Promise<void> {
    const text = await desktopBridge.clipboard.readText()
    if (!text || focusedTextField() !== field) return
    // The command raises no "beforeinput".
    this.#beforeEdit('insertFromPaste')
    document.execCommand('insertText', false, text)
  }

  #knows(field: TextField): boolean {
    return field === this.#field && field.value === this.#value
  }

  #beforeEdit(kind: string): void {
    const field = focusedTextField()
    if (!field) return
    if (!this.#knows(field)) {
      this.#field = field
      this.#value = field.value
      this.#past = []
      this.#run = ''
    }
    const replacesSelection = field.selectionStart !== field.selectionEnd
    if (kind !== this.#run || kind === 'insertFromPaste' || replacesSelection) this.#past.push(stateOf(field))
    this.#run = kind
    this.#future = []
  }

  #afterEdit(): void {
    if (this.#field && this.#field === focusedTextField()) this.#value = this.#field.value
  }

  #move(field: TextField, from: FieldState[], to: FieldState[]): void {
    const state = from.pop()
    if (!state) return
    to.push(stateOf(field))
    this.#run = ''
    field.value = state.value
    // A field for numbers has no selection to set.
    if (state.start !== null) field.setSelectionRange(state.start, state.end)
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
}

function stateOf({ value, selectionStart, selectionEnd }: TextField): FieldState {
  return { value, start: selectionStart, end: selectionEnd }
}

/*
 * Keeps a text input and a list of completions in step. An input event tells the owner of the text
 * and asks it for completions; keys and presses then choose from the list, take an entry or accept
 * the text. Asking is asynchronous, so `#show` counts up `#question`, and an answer to an older
 * question is dropped.
 */
import type { Build } from './dom'

export interface PathFieldOwner {
  complete(typed: string): Promise<readonly string[]>
  /** Enter. */
  accept(typed: string): void
  /**
   * Also called when a completion is taken, before new completions are asked for.
   */
  changed?(typed: string): void
}

/** A field for a typed or pasted path, with a list of what it could become. */
export class PathField {
  readonly element: HTMLElement
  readonly input: HTMLInputElement
  readonly #list: HTMLElement
  #completions: readonly string[] = []
  #chosen = -1
  #question = 0

  constructor(
    private readonly build: Build,
    label: string,
    private readonly owner: PathFieldOwner,
  ) {
    this.#list = build('div', {
      class: 'completions',
      role: 'listbox',
      id: `${label}-completions`,
      hidden: '',
    })
    this.input = build('input', {
      class: 'field',
      type: 'text',
      spellcheck: 'false',
      autocomplete: 'off',
      role: 'combobox',
      'aria-label': label,
      'aria-expanded': 'false',
      'aria-controls': this.#list.id,
    })
    this.element = build('div', { class: 'path-field' }, this.input, this.#list)
    this.input.addEventListener('input', () => {
      owner.changed?.(this.input.value)
      this.#suggest()
    })
    this.input.addEventListener('keydown', (event) => {
      // A key that is dealt with here is marked as prevented: PathBar listens on the same input
      // and leaves the field at Escape only if it is not.
      if (!event.isComposing && this.#keyDown(event)) event.preventDefault()
    })
    this.input.addEventListener('blur', () => this.#show([]))
    this.#list.addEventListener('pointerdown', (event) => {
      event.preventDefault()
      // A press on the list itself, between its options, gives -1 and takes nothing.
      const index = [...this.#list.children].indexOf(event.target as Element)
      if (index >= 0) this.#take(index)
    })
  }

  async #suggest(): Promise<void> {
    const typed = this.input.value
    // Compared regardless of case: "/u" keeps "/Usr" but not "/var".
    const goesOn = (completion: string): boolean =>
      completion !== typed && completion.toLowerCase().startsWith(typed.toLowerCase())
    // Until the disk has answered, Enter and Tab count for what is typed now.
    this.#show(this.#completions.filter(goesOn))
    // Read after `#show` has counted up. Further typing or a blur counts up again during the wait,
    // and the late answer is then ignored.
    const question = this.#question
    // A bare name is a new name; only paths are completed.
    const completions = /^~|[\\/]/.test(typed) ? await this.owner.complete(typed) : []
    if (question === this.#question) this.#show(completions.filter((completion) => completion !== typed))
  }

  #show(completions: readonly string[]): void {
    this.#question++
    this.#completions = completions
    // The old index would point into another list.
    this.#chosen = -1
    this.#draw()
  }

  #draw(): void {
    const options = this.#completions.map((completion, index) =>
      this.build(
        'div',
        {
          class: 'completion',
          role: 'option',
          id: `completion-${index}`,
          'aria-selected': String(index === this.#chosen),
        },
        completion,
      ),
    )
    this.#list.replaceChildren(...options)
    this.#list.hidden = options.length === 0
    this.input.setAttribute('aria-expanded', String(options.length > 0))
    // At -1 there is no such option, and the attribute goes.
    const active = options[this.#chosen]
    if (active) this.input.setAttribute('aria-activedescendant', active.id)
    else this.input.removeAttribute('aria-activedescendant')
  }

  #take(index: number): void {
    this.input.value = this.#completions[index] ?? this.input.value
    this.owner.changed?.(this.input.value)
    // A value set by script fires no input event, so the next completions are asked for here.
    this.#suggest()
  }

  #keyDown(event: KeyboardEvent): boolean {
    const count = this.#completions.length
    if (event.key === 'Enter') {
      if (this.#chosen >= 0) this.#take(this.#chosen)
      else this.owner.accept(this.input.value)
      return true
    }
    // Without a list, arrows, Tab and Escape keep their usual effect.
    if (count === 0) return false
    // From -1 this gives 0, and from the last option it goes around to 0.
    if (event.key === 'ArrowDown') this.#chosen = (this.#chosen + 1) % count
    else if (event.key === 'ArrowUp') this.#chosen = (this.#chosen - 1 + count) % count
    else if (event.key === 'Escape') this.#completions = []
    else if (event.key === 'Tab' && !event.shiftKey) this.#take(Math.max(0, this.#chosen))
    else return false
    this.#draw()
    return true
  }
}

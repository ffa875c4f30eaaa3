import type { OpenedFolder } from '../../overlay/drawn'
import { type Build, icon } from './dom'
import { PathField, type PathFieldOwner } from './pathField'

const SEPARATOR = 'M6 4.5 9.5 8 6 11.5'

interface PathBarOwner extends PathFieldOwner {
  open(path: string): void
  /** The text has been left with Escape. */
  leave(): void
}

/** The path of the shown folder: a button for each folder, or a text field to type in. */
export class PathBar {
  readonly element: HTMLElement
  readonly #steps: HTMLElement
  readonly #field: PathField
  #path = ''
  /** The folder above the shown one, or null at the root. */
  parent: string | null = null

  constructor(
    private readonly document: Document,
    private readonly build: Build,
    label: string,
    private readonly owner: PathBarOwner,
  ) {
    this.#steps = build('div', { class: 'steps', role: 'navigation', 'aria-label': label })
    this.#field = new PathField(build, label, {
      complete: (typed) => owner.complete(typed),
      accept: (typed) => owner.accept(typed),
    })
    this.element = build('div', { class: 'path-bar' }, this.#steps, this.#field.element)
    this.#field.element.hidden = true
    this.#steps.addEventListener('click', (event) => {
      if (event.target === this.#steps) this.edit()
    })
    this.#field.input.addEventListener('blur', () => this.#endEditing())
    this.#field.input.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      event.preventDefault()
      owner.leave()
    })
  }

  show({ path, steps }: Pick<OpenedFolder, 'path' | 'steps'>): void {
    this.#path = path
    this.parent = steps.at(-2)?.path ?? null
    this.#endEditing()
    const last = steps.length - 1
    this.#steps.replaceChildren(
      ...steps.flatMap((step, index) => {
        const button = this.build('button', { type: 'button', class: 'step' }, step.name)
        if (index === last) button.setAttribute('aria-current', 'location')
        button.addEventListener('click', () => this.owner.open(step.path))
        return index === 0 ? [button] : [icon(this.document, SEPARATOR, 12), button]
      }),
    )
    this.#steps.scrollLeft = this.#steps.scrollWidth
  }

  /** Turns the steps into a text; `typed` takes the place of the path. */
  edit(typed?: string): void {
    this.#steps.hidden = true
    this.#field.element.hidden = false
    const { input } = this.#field
    input.value = typed ?? this.#path
    input.focus()
    if (typed === undefined) input.select()
    else input.dispatchEvent(new Event('input'))
  }

  #endEditing(): void {
    this.#field.element.hidden = true
    this.#steps.hidden = false
  }
}

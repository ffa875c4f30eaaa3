import type { Content } from '../../block/base/content'
import { type Child, element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { shortScroll } from '../../utils/dom'
import { getUniqueId } from '../../utils/uniqueId'
import { BaseFloat, type FloatToolOptions, isComposingKey } from './baseFloat'

/**
 * The item that a typed text means: the one with that name, or else the first with a name that goes on from it. What is
 * only like the text has to be chosen.
 */
export function typedItem<Item>(
  typed: string,
  items: readonly Item[],
  namesOf: (item: Item) => readonly string[],
): Item | null {
  const find = (isMeant: (name: string) => boolean): Item | undefined =>
    items.find((item) => namesOf(item).some(isMeant))
  return find((name) => name === typed) ?? find((name) => name.startsWith(typed)) ?? null
}

/**
 * A list to choose from. The keys stay in the text: the arrows and Tab step through the list, Enter chooses the active
 * item. Without one, Enter is the text's.
 */
export abstract class BaseScrollFloat<Item> extends BaseFloat {
  override readonly capturesContentKeydown = true
  activeItem: Item | null = null
  protected override readonly opensByTyping = true
  protected readonly scrollElement = element('div', 'pk-float-list')
  /** The items in the order in which they are shown. */
  private elements = new Map<Item, HTMLElement>()

  constructor(kivo: Kivo, name: string, options: FloatToolOptions) {
    super(kivo, name, options)
    this.scrollElement.role = 'listbox'
    this.scrollElement.id = getUniqueId()
    this.container.append(this.scrollElement)
  }

  get leavesEnter(): boolean {
    return this.activeItem === null
  }

  /** Where the user types while the list is shown. */
  protected get field(): Element | null {
    return this.kivo.domNode
  }

  /** True when the key was one of the list's. */
  handleKey(event: KeyboardEvent): boolean {
    if (!this.status || isComposingKey(event)) return false
    if (event.key === 'ArrowUp') this.step('previous')
    else if (event.key === 'ArrowDown' || event.key === 'Tab') this.step('next')
    else if (event.key !== 'Enter' || this.activeItem === null) return false
    else this.selectItem(this.activeItem)
    return true
  }

  step(direction: 'previous' | 'next'): void {
    const items = [...this.elements.keys()]
    const index = this.activeItem === null ? -1 : items.indexOf(this.activeItem)
    const item = direction === 'next' ? (items[index + 1] ?? items[0]) : (items[index - 1] ?? items.at(-1))
    if (item === undefined) return
    this.activate(item)
    this.scrollToActive(shortScroll())
  }

  /** The list hides at once: the next key, however soon it comes, is the text's again. */
  selectItem(item: Item): void {
    this.hide()
    this.choose(item)
  }

  override hide(): void {
    if (this.status) this.field?.removeAttribute('aria-activedescendant')
    super.hide()
  }

  protected override pressInText(event: KeyboardEvent): void {
    super.pressInText(event)
    this.handleKey(event)
  }

  protected abstract choose(item: Item): void

  /** Draws the list anew; Enter chooses `active`. `draw` makes the entries with `itemElement`. */
  protected renderList(label: string, active: Item | null, draw: () => readonly Child[]): void {
    this.elements = new Map()
    this.scrollElement.ariaLabel = label
    this.scrollElement.replaceChildren(...draw())
    this.scrollElement.scrollTop = 0
    this.activate(active)
    this.scrollToActive('instant')
  }

  protected itemElement(item: Item, children: readonly Child[]): HTMLElement {
    const made = element('div', 'item', children)
    made.role = 'option'
    made.id = `${this.scrollElement.id}-${this.elements.size}`
    made.addEventListener('click', () => this.selectItem(item))
    this.elements.set(item, made)
    return made
  }

  protected activate(item: Item | null): void {
    this.markActive(false)
    this.activeItem = item
    this.markActive(true)
    const active = this.status ? this.activeElement : undefined
    if (active) this.field?.setAttribute('aria-activedescendant', active.id)
    else this.field?.removeAttribute('aria-activedescendant')
  }

  private get activeElement(): HTMLElement | undefined {
    return this.activeItem === null ? undefined : this.elements.get(this.activeItem)
  }

  private markActive(isActive: boolean): void {
    this.activeElement?.classList.toggle('active', isActive)
    this.activeElement?.setAttribute('aria-selected', String(isActive))
  }

  /** Only the list scrolls; `scrollIntoView` would move the page, too. */
  private scrollToActive(behavior: ScrollBehavior): void {
    const { activeElement: active, scrollElement: list } = this
    if (!active) return
    list.scrollTo({
      top: active.offsetTop - (list.clientHeight - active.offsetHeight) / 2,
      behavior,
    })
  }
}

/** A list that completes what is being typed. It hides when the caret leaves, or the text changes in another way. */
export abstract class CompletionList<Item> extends BaseScrollFloat<Item> {
  private trigger: { readonly content: Content; readonly text: string } | null = null

  constructor(kivo: Kivo, name: string, options: FloatToolOptions) {
    super(kivo, name, options)
    kivo.on('selection-change', ({ selection }) => {
      if (!this.status) return
      const content = this.typedContent
      if (selection?.kind !== 'text' || selection.context.anchorBlock !== content) this.hide()
    })
  }

  /** Shows the list for the text that `content` holds now. */
  protected showFor(content: Content): void {
    this.trigger = { content, text: content.text }
    this.show(content.domNode)
  }

  protected override choose(item: Item): void {
    const content = this.typedContent
    if (content) this.complete(content, item)
  }

  protected abstract complete(content: Content, item: Item): void

  private get typedContent(): Content | null {
    const { content, text } = this.trigger ?? {}
    return content?.outMostBlock && content.text === text ? content : null
  }
}

import { COMPOSITION_BEGINS, COMPOSITION_ENDS, LONGEST_HOLD } from '../transport/heldInput'
import { heldKeys } from './heldKeys'

const HIDDEN_EVENTS = [
  'compositionupdate',
  'beforeinput',
  'input',
  'compositionend',
  'selectionchange',
  'keyup',
]
const ALL_CHANGES = { subtree: true, childList: true, characterData: true, characterDataOldValue: true }

/**
 * A composition (an input method, a dead key) cannot be prevented, and moving the focus would cancel it. One that begins
 * during a hold runs where it is, hidden from the page's listeners, while the page's messages wait. At its end its
 * changes are reverted, and its text waits like a key.
 */
export function withholdCompositions(view: Window): void {
  const begin = (event: CompositionEvent): void => {
    const [target] = event.composedPath()
    if (!event.isTrusted || !heldKeys.isHolding || heldKeys.composition || !isElement(target)) return
    event.stopImmediatePropagation()
    heldKeys.composition = new HeldComposition(target)
  }
  view.addEventListener('compositionstart', begin, true)
  for (const type of HIDDEN_EVENTS) {
    view.addEventListener(type, (event) => heldKeys.composition?.follow(event), true)
  }
}

class HeldComposition {
  readonly #target: HTMLElement
  readonly #restoreSelection: () => void
  readonly #observer = new MutationObserver((changes) => this.#changes.push(...changes))
  readonly #changes: MutationRecord[] = []
  #text = ''
  #limit: number | undefined

  constructor(target: HTMLElement) {
    this.#target = target
    this.#restoreSelection = isField(target) ? keepField(target) : keepSelection(target.ownerDocument)
    this.#limit = window.setTimeout(() => this.end(), LONGEST_HOLD)
    window.dispatchEvent(new Event(COMPOSITION_BEGINS))
  }

  follow(event: Event): void {
    // The browser does not mark its own "compositionend" as trusted.
    if (!event.isTrusted && event.type !== 'compositionend') return
    event.stopImmediatePropagation()
    // Only what lies between these two events is the browser's doing.
    if (event.type === 'beforeinput') this.#observer.observe(this.#target, ALL_CHANGES)
    if (event.type === 'input') this.#stopObserving()
    if (!event.type.startsWith('composition') || !('data' in event)) return
    // A page could forge an untrusted event, so its text counts only when it is empty: a cancellation.
    if (event.isTrusted || event.data === '') this.#text = String(event.data)
    clearTimeout(this.#limit)
    // The browser reports no end when the composition's element is removed.
    if (event.type === 'compositionupdate') this.#limit = window.setTimeout(() => this.end(), LONGEST_HOLD)
    else this.end()
  }

  end(): void {
    clearTimeout(this.#limit)
    this.#stopObserving()
    for (const change of this.#changes.toReversed()) revert(change)
    this.#restoreSelection()
    heldKeys.endComposition(this.#text)
    window.dispatchEvent(new Event(COMPOSITION_ENDS))
  }

  #stopObserving(): void {
    this.#changes.push(...this.#observer.takeRecords())
    this.#observer.disconnect()
  }
}

function revert({ type, target, oldValue, addedNodes, removedNodes, nextSibling }: MutationRecord): void {
  if (type === 'characterData') target.nodeValue = oldValue
  for (const node of addedNodes) node.parentNode?.removeChild(node)
  const next = nextSibling?.parentNode === target ? nextSibling : null
  for (const node of removedNodes) target.insertBefore(node, next)
}

function keepField(field: HTMLInputElement | HTMLTextAreaElement): () => void {
  const { value, selectionStart, selectionEnd } = field
  return () => {
    field.value = value
    if (selectionStart !== null) field.setSelectionRange(selectionStart, selectionEnd)
  }
}

function keepSelection(owner: Document): () => void {
  const selection = owner.getSelection()
  if (!selection) return () => {}
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  return () => {
    if (!anchorNode || !focusNode || !hasOffset(anchorNode, anchorOffset)) return
    if (hasOffset(focusNode, focusOffset))
      selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  }
}

const hasOffset = (node: Node, offset: number): boolean =>
  node.isConnected && offset <= (node.nodeValue ?? node.childNodes).length

// Not `instanceof`: the elements of a dialog belong to another window.
const isElement = (target: EventTarget | undefined): target is HTMLElement =>
  !!target && 'localName' in target
const isField = (element: HTMLElement): element is HTMLInputElement | HTMLTextAreaElement =>
  element.matches('input, textarea')

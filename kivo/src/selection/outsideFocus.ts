import type { Engine } from '../engine'

/** Lists and fields close, and take over what was typed, when they lose the focus. Here they only lend it. */
const FOCUS_EVENTS = ['blur', 'focusout', 'focus', 'focusin'] as const
const keepQuiet = (event: Event): void => event.stopImmediatePropagation()

/**
 * Changes what is selected in the editor while somebody types in a field beside it: the field keeps the focus and its
 * caret.
 */
export function keepOutsideFocus<T>(editor: HTMLElement, change: () => T): T {
  const focused = document.activeElement
  const isOutside = focused instanceof HTMLElement && focused !== document.body && !editor.contains(focused)
  if (!isOutside) return change()
  const field = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement ? focused : null
  const { selectionStart = null, selectionEnd = null, selectionDirection = null } = field ?? {}
  const page = document.getSelection()
  const before = [page?.anchorNode, page?.anchorOffset, page?.focusNode, page?.focusOffset]
  for (const type of FOCUS_EVENTS) window.addEventListener(type, keepQuiet, true)
  try {
    return change()
  } finally {
    const after = [page?.anchorNode, page?.anchorOffset, page?.focusNode, page?.focusOffset]
    const isUntouched =
      document.activeElement === focused && before.every((end, index) => end === after[index])
    if (focused.isConnected && !isUntouched) {
      focused.focus({ preventScroll: true })
      // Other fields than those for text have no caret.
      if (selectionStart !== null)
        field?.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined)
    }
    for (const type of FOCUS_EVENTS) window.removeEventListener(type, keepQuiet, true)
  }
}

/**
 * Leads back by Tab to what was selected last. The browser would put the caret at the start of the document after a field,
 * and scroll there.
 */
export function returnByTab(kivo: Engine): void {
  const { domNode, eventCenter } = kivo
  let isTab = false
  const followKey = ({ type, key }: KeyboardEvent): void => {
    isTab = type === 'keydown' && key === 'Tab'
  }
  eventCenter.attachDOMEvent(document, 'keydown', followKey, true)
  eventCenter.attachDOMEvent(document, 'keyup', followKey, true)
  eventCenter.attachDOMEvent(document, 'focusout', ({ relatedTarget }) => {
    if (isTab && relatedTarget === domNode) kivo.editor.focus()
  })
}

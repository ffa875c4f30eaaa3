import type { ContextMenuPlace } from '../transport/pageReports'
import { afterPage } from './afterPage'
import type { ShellConnection } from './connection'
import type { Report } from './index'

const IMAGES = 'img, picture, canvas, svg image'

/** Reports where a context menu is wanted, unless the page shows its own. The browser's never opens. */
export function reportContextMenus(report: Report, holdKeys: ShellConnection['holdKeys']): void {
  let isPressed = false
  const press = ({ button }: MouseEvent) => {
    isPressed = button === 2
  }
  window.addEventListener('pointerdown', press, true)
  const begin = (event: MouseEvent) => {
    // The press that closes another menu does not reach the page.
    if (event.button === 2 && !isPressed) moveCaret(event)
    isPressed = false
  }
  window.addEventListener('contextmenu', begin, true)
  afterPage('contextmenu', (event, wasStopped) => {
    if (!event.defaultPrevented && !wasStopped) report('contextMenu', describePlace(event))
    event.preventDefault()
    // The next key is meant for the menu, whether the page or the shell opens it.
    holdKeys(Promise.resolve())
  })
}

/** Puts the caret where a text is pressed, unless that is selected, as the browser does by itself. */
function moveCaret({ clientX, clientY }: MouseEvent): void {
  const { offsetNode: node, offset } = document.caretPositionFromPoint(clientX, clientY) ?? {}
  const selection = getSelection()
  if (!node?.parentElement?.isContentEditable || !selection || offset === undefined) return
  const isSelected = selection.rangeCount > 0 && selection.getRangeAt(0).isPointInRange(node, offset)
  if (!isSelected) selection.collapse(node, offset)
}

function describePlace(event: MouseEvent): ContextMenuPlace {
  const target = event.composedPath()[0]
  const element = target instanceof Element ? target : null
  const field = element?.closest('input, textarea')
  const editable = element instanceof HTMLElement && element.isContentEditable
  return {
    x: event.clientX,
    y: event.clientY,
    isEditable: editable || (!!field && !field.matches(':read-only')),
    inputFieldType: field instanceof HTMLInputElement ? field.type : field ? 'textarea' : '',
    canEditRichly: editable && !element.closest('[contenteditable="plaintext-only"]'),
    canCut: document.queryCommandEnabled('cut'),
    canCopy: document.queryCommandEnabled('copy'),
    hasImage: !!element?.closest(IMAGES),
    selectedText: selectedText(field ?? null),
  }
}

function selectedText(field: Element | null): string {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
  }
  return String(getSelection() ?? '')
}

import type { ContextMenuPlace } from '../transport/pageReports'
import { afterPage } from './afterPage'
import type { ShellConnection } from './connection'
import type { Report } from './index'

const IMAGES = 'img, picture, canvas, svg image'

/** Reports where a context menu is wanted, unless the page shows its own. The browser's never opens. */
export function reportContextMenus(report: Report, holdKeys: ShellConnection['holdKeys']): void {
  afterPage('contextmenu', (event, wasStopped) => {
    if (!event.defaultPrevented && !wasStopped) report('contextMenu', describePlace(event))
    event.preventDefault()
    // The next key is meant for the menu, whether the page or the shell opens it.
    holdKeys(Promise.resolve())
  })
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

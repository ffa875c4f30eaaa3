/** What takes the focus when it is pressed, or is dragged. */
const ACTIVE =
  'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable], [draggable=true]'

/**
 * Pressing a part of the window that has nothing to do with a click, such as a title or the space beside the tabs, leaves the
 * keyboard where it is. The browser would take it away.
 */
export function keepFocusFromIdleParts(): () => void {
  const press = (event: MouseEvent): void => {
    const { target } = event
    if (!(target instanceof Element) || target.closest(ACTIVE)) return
    if (getComputedStyle(target).userSelect === 'none') event.preventDefault()
  }
  window.addEventListener('mousedown', press)
  return () => window.removeEventListener('mousedown', press)
}

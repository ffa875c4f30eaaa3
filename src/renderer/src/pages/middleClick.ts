/**
 * A control that prevents the press keeps the focus where it is. On X11 the release of the middle button would then paste
 * there, at a caret that may be out of sight.
 */
export function keepMiddleClicksFromPasting(): () => void {
  let pressed: MouseEvent | null = null
  const press = (event: MouseEvent) => (pressed = event)
  const release = (event: MouseEvent) => {
    if (event.button === 1 && pressed?.defaultPrevented) event.preventDefault()
  }
  window.addEventListener('mousedown', press, true)
  window.addEventListener('mouseup', release, true)
  return () => {
    window.removeEventListener('mousedown', press, true)
    window.removeEventListener('mouseup', release, true)
  }
}

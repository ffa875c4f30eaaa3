/** Some drawings get their size only after the library has called them done. */
const LONGEST_WAIT = 5000
/** The drawing library writes its own name into a drawing that has no description. */
const SIGNATURE = 'Created with Rapha'

/**
 * Gives a drawn diagram a size to scale from, and a name for those who cannot see it: its own, or else `fallbackLabel`. It
 * waits a little for a drawing that is not ready; the returned function stops the wait.
 */
export function finalizeRenderedDiagram(target: HTMLElement, fallbackLabel: string): () => void {
  if (complete(target, fallbackLabel)) return () => {}
  const changes = new MutationObserver(() => {
    if (complete(target, fallbackLabel)) stop()
  })
  const timer = setTimeout(stop, LONGEST_WAIT)
  changes.observe(target, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ['width', 'height'],
  })
  return stop

  function stop(): void {
    clearTimeout(timer)
    changes.disconnect()
  }
}

function complete(target: HTMLElement, fallbackLabel: string): boolean {
  const drawing = target.querySelector('svg, img')
  if (!drawing || (drawing instanceof SVGElement && !hasViewBox(drawing))) return false
  target.role = 'img'
  target.ariaLabel = (drawing instanceof SVGElement && nameOf(drawing)) || fallbackLabel
  return true
}

function hasViewBox(drawing: SVGElement): boolean {
  if (drawing.hasAttribute('viewBox')) return true
  const [width = 0, height = 0] = ['width', 'height'].map((side) =>
    Number.parseFloat(drawing.getAttribute(side) ?? ''),
  )
  if (!(width > 0 && height > 0)) return false
  drawing.setAttribute('viewBox', `0 0 ${width} ${height}`)
  return true
}

function nameOf(drawing: SVGElement): string {
  const own = drawing.getAttribute('aria-label')?.trim()
  if (own) return own
  const [title = '', description = ''] = ['title', 'desc'].map(
    (name) => drawing.querySelector(`:scope > ${name}`)?.textContent?.trim() ?? '',
  )
  return [title, description.startsWith(SIGNATURE) ? '' : description].filter(Boolean).join('. ')
}

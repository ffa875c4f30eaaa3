/** A longer list of shadows is no decoration any more; each of them is painted for itself. */
const LONGEST_SHADOW = 300
/** So many places of its grid may the spans of a table take. */
const SPANNED_PLACES = 20_000

const spannedPlaces = new WeakMap<Element, number>()

/** Takes from an element what would stop the window for many seconds, though it takes a document only a few words. */
export function limitLayout(element: Element): void {
  if (element instanceof HTMLTableCellElement) limitSpans(element)
  // Of tens of thousands of elements few have a style, and each `style` that is read is made for it.
  if (!element.hasAttribute('style')) return
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return
  const { style } = element
  if (style.getPropertyValue('backdrop-filter')) style.removeProperty('backdrop-filter')
  for (const name of ['text-shadow', 'box-shadow'])
    if (style.getPropertyValue(name).length > LONGEST_SHADOW) style.removeProperty(name)
  // Within one another, each level multiplies the work.
  if (hasColumns(element) && isWithin(element, hasColumns)) {
    style.removeProperty('column-count')
    style.removeProperty('column-width')
  }
  if (hasFilter(element) && isWithin(element, hasFilter)) style.removeProperty('filter')
}

type Styled = HTMLElement | SVGElement

const hasColumns = ({ style }: Styled): boolean => style.columnCount !== '' || style.columnWidth !== ''
const hasFilter = ({ style }: Styled): boolean => style.filter !== ''

function isWithin(element: Styled, isSo: (above: Styled) => boolean): boolean {
  for (let above = element.parentElement; above; above = above.parentElement) if (isSo(above)) return true
  return false
}

function limitSpans(cell: HTMLTableCellElement): void {
  const places = cell.colSpan * Math.max(1, cell.rowSpan)
  const table = cell.closest('table')
  if (places === 1 || !table) return
  const all = (spannedPlaces.get(table) ?? 0) + places
  if (all <= SPANNED_PLACES) spannedPlaces.set(table, all)
  else for (const name of ['colspan', 'rowspan']) cell.removeAttribute(name)
}

import { isEndlessFilter } from '@quirelle/drawings'

/** A longer list of shadows is no decoration any more; each of them is painted for itself. */
const LONGEST_SHADOW = 300
/** So many places of its grid may the spans of a table take. */
const SPANNED_PLACES = 20_000
/** In a list of filters, each shadow doubles the work. A property of its own, such as "--a", can hold any number of them. */
const LONG_FILTER = /var\(|\\|.{300}/is
/** More filters in one text, or more scrolling boxes that are drawn with an effect, are no decoration either. */
const MOST_FILTERS = 500
const MOST_SCROLLED_EFFECTS = 10

/**
 * What gives an element a layer of its own. One process puts together the layers of all windows, with their effects and
 * anew for each frame. Everything else is drawn only once.
 */
const LAYER_PROPERTIES = [
  'will-change',
  'backdrop-filter',
  'backface-visibility',
  'perspective',
  'transform-style',
  'animation',
  'transition',
] as const
/**
 * What gives an element another height than that of its text. Columns that do not fit there stand beside it, and take long to be
 * placed.
 */
const HEIGHTS = [
  'height',
  'max-height',
  'block-size',
  'max-block-size',
  'aspect-ratio',
  'bottom',
  'inset-block-end',
] as const
/** What is drawn on a surface of its own before it gets to the page. */
const EFFECTS = ['filter', 'opacity', 'mix-blend-mode', 'mask-image'] as const
/** These have layers in any case. */
const SCROLLING = 'marquee, textarea, video'

const spannedPlaces = new WeakMap<Element, number>()
/** By the document in which the sanitiser reads a text. */
const filters = new WeakMap<Document, number>()
const scrolledEffects = new WeakMap<Document, number>()

/** Takes from an element what would stop windows for many seconds, though it takes a document only a few words. */
export function limitLayout(element: Element): void {
  if (element instanceof HTMLTableCellElement) limitSpans(element)
  const style = styleOf(element)
  if (style) limitStyle(element, style)
  // Within one another, each level multiplies the work.
  if (
    hasFilter(element) &&
    (LONG_FILTER.test(filterOf(element)) ||
      isWithin(element, hasFilter) ||
      isBeyond(MOST_FILTERS, filters, element))
  ) {
    style?.removeProperty('filter')
    element.removeAttribute('filter')
  }
  // Without its id, nothing can use it.
  if (element instanceof SVGFilterElement && isEndlessFilter(namesWithin(element)))
    element.removeAttribute('id')
  if (scrolls(element)) limitEffects(element)
}

/** Of tens of thousands of elements few have a style, and each `style` that is read is made for it. */
export const styleOf = (element: Element): CSSStyleDeclaration | null =>
  (element instanceof HTMLElement || element instanceof SVGElement) && element.hasAttribute('style')
    ? element.style
    : null

function limitStyle(element: Element, style: CSSStyleDeclaration): void {
  for (const name of LAYER_PROPERTIES) if (style.getPropertyValue(name)) style.removeProperty(name)
  flatten(style)
  for (const name of ['text-shadow', 'box-shadow'])
    if (style.getPropertyValue(name).length > LONGEST_SHADOW) style.removeProperty(name)
  if (hasColumns(element) && isCramped(element)) {
    style.removeProperty('column-count')
    style.removeProperty('column-width')
  }
}

/** What stands in space has a layer too. Mostly it is only moved within the page, and stays where it is. */
function flatten(style: CSSStyleDeclaration): void {
  const { transform } = style
  if (/3d|[XYZ]\(|perspective/.test(transform)) {
    const flat = transform
      .replace(/(translate|scale)3d\(([^,]+,[^,]+),[^,()]*\)/g, '$1($2)')
      .replace(/(?:translate|scale)Z\([^()]*\)/g, '')
    style.transform = /3d|rotate[XY]|[a-y]Z\(|perspective/.test(flat) ? '' : flat
  }
  if (style.rotate.includes(' ')) style.rotate = ''
  for (const name of ['translate', 'scale'] as const)
    if (style[name].replace(/\(.*?\)/g, '').split(' ').length > 2) style[name] = ''
}

const hasColumns = (element: Element): boolean => {
  const style = styleOf(element)
  return style !== null && (style.columnCount !== '' || style.columnWidth !== '')
}

const hasHeight = (element: Element): boolean => {
  const style = styleOf(element)
  return HEIGHTS.some((name) => style?.getPropertyValue(name))
}

const isCramped = (element: Element): boolean =>
  hasHeight(element) || isWithin(element, (above) => hasColumns(above) || hasHeight(above))

/** What its attribute and its style say. */
const filterOf = (element: Element): string =>
  (element.getAttribute('filter') ?? '') + (styleOf(element)?.filter ?? '')

const hasFilter = (element: Element): boolean => filterOf(element) !== ''

const namesWithin = (element: Element): readonly string[] =>
  Array.from(element.querySelectorAll('*'), ({ localName }) => localName)

const hasEffect = (element: Element): boolean => {
  const style = styleOf(element)
  return EFFECTS.some((name) => style?.getPropertyValue(name))
}

function scrolls(element: Element): boolean {
  const style = styleOf(element)
  return (
    element.matches(SCROLLING) || (style !== null && /auto|scroll/.test(style.overflowX + style.overflowY))
  )
}

function limitEffects(scrolling: Element): void {
  if (!hasEffect(scrolling) && !isWithin(scrolling, hasEffect)) return
  if (!isBeyond(MOST_SCROLLED_EFFECTS, scrolledEffects, scrolling)) return
  for (let around: Element | null = scrolling; around; around = around.parentElement)
    for (const name of EFFECTS) styleOf(around)?.removeProperty(name)
}

function isWithin(element: Element, isSo: (above: Element) => boolean): boolean {
  for (let above = element.parentElement; above; above = above.parentElement) if (isSo(above)) return true
  return false
}

/** Counts an element, and tells whether its text has had enough of them. */
function isBeyond(most: number, counts: WeakMap<Document, number>, { ownerDocument }: Element): boolean {
  const count = (counts.get(ownerDocument) ?? 0) + 1
  counts.set(ownerDocument, count)
  return count > most
}

function limitSpans(cell: HTMLTableCellElement): void {
  const places = cell.colSpan * Math.max(1, cell.rowSpan)
  const table = cell.closest('table')
  if (places === 1 || !table) return
  const all = (spannedPlaces.get(table) ?? 0) + places
  if (all <= SPANNED_PLACES) spannedPlaces.set(table, all)
  else for (const name of ['colspan', 'rowspan']) cell.removeAttribute(name)
}

/** From so many elements on, one is divided into parts of about that size. */
const LONG = 300
const PART_SIZE = 100
/** The rows of a table go on being one layout, which only thousands of them make slow. */
const LONG_TABLE = 2000

const HOLDERS =
  'body, div, section, article, main, blockquote, details, ul, ol:not([reversed], :has(> li[value])), tbody:not(:has([rowspan], [colspan]))'
/** Where long elements stand within one another, all that is inside is looked through for each of them. */
const TOO_DEEP = `${'* > '.repeat(24)}*`
/** These stand one below the other, whatever is around them. */
const FLOW =
  ':is(p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, dl, pre, blockquote, details, table, hr, section, article):not([style], [align])'
/** Beside these stands what follows, but no more than so many elements. */
const FLOATING = ':is(img, table, iframe, video)[align], [style*="float" i]'
const REACH = 20
/** What is placed not by what is around it but by an element further out. */
const PLACED =
  '[style*="position" i]:is([style*="absolute" i], [style*="fixed" i], [style*="sticky" i]):not(:scope [style*="relative" i] *)'
/** Numbers would begin anew in each part. */
const UNNUMBERED = ['', 'none', 'disc', 'circle', 'square']

const LINE = 26
const SPACE_BETWEEN_BLOCKS = 16
const CHARACTERS_PER_LINE = 90

/**
 * Moves the children of a long element into parts that stand one below the other in `holder`. Returns none where that would
 * show.
 */
export function divide(element: Element, holder: Element): HTMLElement[] {
  const long = holder.localName === 'tbody' ? LONG_TABLE : LONG
  if (element.childElementCount < long || !isStack(holder)) return []
  if (holder !== element && holder.localName === 'ol') return []
  if (element.querySelector(PLACED) || sharesDefinitions(element)) return []
  const contents = contentsOfParts(element)
  if (contents.length < 2) return []
  if (element instanceof HTMLOListElement) numberFirstItems(element.start, contents)
  return contents.map((nodes) => {
    // What is not safe yet must not come into the page, not even by an element of its own.
    const part = element.ownerDocument.createElement('div')
    element.insertBefore(part, nodes[0] ?? null)
    for (const node of nodes) part.appendChild(node)
    return part
  })
}

/** The browser does not count the items of a part that it skips. */
function numberFirstItems(start: number, parts: readonly (readonly Node[])[]): void {
  let next = start
  for (const nodes of parts) {
    const items = nodes.filter((node) => node instanceof HTMLLIElement)
    items[0]?.setAttribute('value', String(next))
    next += items.length
  }
}

/** Whether the children stand one below the other. */
function isStack(holder: Element): boolean {
  if (!holder.matches(HOLDERS) || holder.matches(TOO_DEEP)) return false
  if (!(holder instanceof HTMLElement && holder.hasAttribute('style'))) return true
  const { display, columnCount, columnWidth, listStyleType } = holder.style
  return `${display}${columnCount}${columnWidth}` === '' && UNNUMBERED.includes(listStyleType)
}

/** Whether a drawing is painted with what another one defines: out of sight, the browser knows no definitions. */
function sharesDefinitions(element: Element): boolean {
  const usesOthers = (drawing: Element): boolean => {
    const own = new Set(Array.from(drawing.querySelectorAll('[id]'), ({ id }) => id))
    const used = drawing.innerHTML.matchAll(/url\([^#)]{0,9}#([\w-]+)/g)
    return [...used].some(([, id = '']) => !own.has(id))
  }
  return [...element.querySelectorAll('svg:not(svg *)')].some(usesOthers)
}

/** Each part begins with an element or behind a line break, so no line is torn apart. */
function contentsOfParts(element: Element): Node[][] {
  const parts: Node[][] = []
  let part: Node[] = []
  let size = 0
  let sinceFloating = 0
  const nodes = [...element.childNodes]
  // A summary counts only as a child of its details.
  const summary = element.querySelector(':scope > summary')
  if (summary) nodes.splice(0, nodes.indexOf(summary) + 1)
  for (const node of nodes) {
    const isFarEnough = size >= PART_SIZE && (sinceFloating >= REACH || size >= LONG)
    if (part.length === 0 || (isFarEnough && beginsLine(node))) {
      part = []
      parts.push(part)
      size = 0
      sinceFloating = 0
    }
    part.push(node)
    if (!(node instanceof Element)) continue
    size += 1
    if (size > PART_SIZE - REACH) sinceFloating = isFloating(node) ? 0 : sinceFloating + 1
  }
  return parts
}

/** Also a part that begins with text holds an element: the sanitiser reads text without any in another way. */
function beginsLine(node: Node): boolean {
  if (node instanceof HTMLFormElement) return false
  if (node instanceof HTMLTableRowElement) return true
  if (node instanceof Element && node.matches(FLOW)) return true
  const { previousSibling: previous } = node
  return previous instanceof HTMLBRElement && previous.nextElementSibling !== null
}

/** A form is not asked: its fields may stand in place of its properties. */
const isFloating = (element: Element): boolean =>
  element instanceof HTMLFormElement || element.matches(FLOATING) || element.querySelector(FLOATING) !== null

/** In pixels, near enough to keep the scroll bar steady. */
export function estimatedHeight({ children, textContent }: Element): number {
  let height = SPACE_BETWEEN_BLOCKS * children.length
  const isRows = children[0] instanceof HTMLTableRowElement
  const lines = isRows ? [...children].map(shownText) : textContent?.split('\n')
  for (const line of lines ?? []) height += LINE * Math.ceil(line.trim().length / CHARACTERS_PER_LINE)
  return height
}

const shownText = ({ textContent }: Element): string => textContent?.trim().replace(/\s+/g, ' ') ?? ''

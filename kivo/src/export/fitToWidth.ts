/** A block in one of these has no width that its own content does not decide. */
const SHRINKING =
  'td, th, table[align="left"], table[align="right"], [style*="float"], [style*="display"], [style*="position"]'

/** No page is narrower, in ems. */
const NARROWEST = 12

/** A column is that wide, in ems, before letters get smaller for its sake: an address may break instead. */
const WIDE_COLUMN = 10

/** A page can be read with other fonts than those here. */
const FONT_TOLERANCE = 1.01

const MEASURING_STYLE = `
table { width: min-content !important; }
.markdown-body :is(th, td) { overflow-wrap: normal; word-break: keep-all; }
`

/**
 * Lets tables and formulas fit a page of any width. What they need is measured here, but how much room they have is only
 * known where the page is read: so expressions in their styles compare the two.
 */
export async function fitToWidth(article: HTMLElement, styles: readonly string[]): Promise<void> {
  const tables = measurable(article.querySelectorAll('table'))
  const formulas = measurable([...article.querySelectorAll<HTMLElement>('.katex')].filter(canBeWide))
  if (tables.size + formulas.size === 0) return
  const stage = openStage()
  try {
    const sheet = document.createElement('style')
    // What is meant for paper has its looks in a rule for print.
    sheet.textContent = [...styles, MEASURING_STYLE].join('\n').replaceAll('@media print', '@media all')
    const copies = document.createElement('div')
    copies.className = 'markdown-body'
    copies.append(...tables.values(), ...formulas.values())
    stage.attachShadow({ mode: 'open' }).append(sheet, copies)
    // The first layout asks for the fonts.
    copies.getBoundingClientRect()
    await document.fonts.ready
    for (const [table, copy] of tables) fitTable(table, copy)
    for (const [formula, copy] of formulas) fitFormula(formula, copy)
  } finally {
    stage.remove()
  }
}

/** Most formulas are short, and laying them out takes long. Letters are hardly wider than an em. */
const canBeWide = ({ textContent }: Element): boolean => textContent.length >= NARROWEST

/** Blocks with copies of them, which load nothing: pictures shrink with their cells anyway. */
function measurable<Block extends HTMLElement>(blocks: Iterable<Block>): Map<Block, Block> {
  const copies = new Map<Block, Block>()
  for (const block of blocks) {
    if (block.closest(SHRINKING)) continue
    const copy = block.ownerDocument.importNode(block, true)
    for (const media of copy.querySelectorAll('img, video, audio, source')) media.remove()
    copies.set(block, copy)
  }
  return copies
}

const widthInEms = (element: Element): number =>
  element.getBoundingClientRect().width / Number.parseFloat(getComputedStyle(element).fontSize)

/** A formula breaks between its parts. Where the widest of them has no room, the formula gets smaller. */
function fitFormula(formula: HTMLElement, copy: HTMLElement): void {
  const parts = Array.from(copy.querySelectorAll('.base'), widthInEms)
  const number = copy.querySelector('.tag')
  const width = Math.max(...parts) + (number ? widthInEms(number) : 0)
  if (width < NARROWEST) return
  formula.style.fontSize = `min(1.21em, 100cqw / ${(width + 0.1).toFixed(2)})`
  // A container would count its equations from one. Without it, the page's own width counts.
  if (formula.querySelector('.eqn-num')) return
  formula.closest<HTMLElement>('.katex-display, p')?.style.setProperty('container-type', 'inline-size')
}

/**
 * Each column keeps room for its longest word. Where there is no room for all of them, the letters get smaller, down to
 * seven tenths of their size. Then the longest words break, and no more of them than must.
 */
function fitTable(table: HTMLTableElement, copy: HTMLTableElement): void {
  const columns = Math.max(...Array.from(copy.rows, ({ cells }) => cells.length))
  const isFull = ({ cells }: HTMLTableRowElement) => cells.length === columns
  const cells = [...table.rows].findLast(isFull)?.cells ?? []
  const widths = Array.from(
    [...copy.rows].findLast(isFull)?.cells ?? [],
    (cell) => widthInEms(cell) * FONT_TOLERANCE,
  )
  const needed = widths.reduce((sum, width) => sum + Math.min(width, WIDE_COLUMN), 0)
  table.style.setProperty('--letter-size', `clamp(0.7em, (100cqw - 2px) / ${needed.toFixed(2)}, 1em)`)
  // Columns whose words are shorter stay whole, and the others share the rest of the room.
  let taken = 0
  const shares = widths
    .toSorted((a, b) => a - b)
    .map((width, shorter) => {
      const share = `(100cqw - 2px - ${taken.toFixed(2)}em) / ${columns - shorter}`
      taken += width
      return share
    })
  table.style.setProperty('--widest-column', `max(${shares.join(', ')})`)
  for (const [column, cell] of [...cells].entries())
    cell.style.minWidth = `min(${widths[column]?.toFixed(2)}em, var(--widest-column))`
  const frame = table.ownerDocument.createElement('div')
  frame.className = 'table-frame'
  table.replaceWith(frame)
  frame.append(table)
}

/** Where things are measured in the page, out of its sight and its flow. */
function openStage(): HTMLElement {
  const stage = document.createElement('div')
  stage.className = 'pk-render-container'
  stage.style.cssText = 'position: fixed; inset: 0 -10000px auto; max-width: 100%; contain: paint'
  return document.body.appendChild(stage)
}

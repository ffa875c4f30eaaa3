import { hasStackedMarks } from '../utils/stackedMarks'

const BLOCKS =
  'address, article, aside, blockquote, center, details, div, dl, fieldset, figure, footer, h1, h2, h3, h4, h5, h6, ' +
  'header, hr, main, nav, ol, p, pre, section, table, ul, .katex-display'

/** The export's style sheet clips these, so they need no check. */
const CLIPPED = '.katex > .katex-html > .base *, .katex-display > .katex > .katex-html > .tag *'

const FORMULA_PARTS = ['katex-mathml', 'katex-html', 'base', 'tag', 'mspace newline']

/** Elements that can overflow whatever their style. Raised text takes no room in its line, however large it is. */
const STRAYING = [
  'dialog',
  'svg:is([overflow], [transform], [filter])',
  ':is(sub, sup)[style]',
  ':is(sub, sup) :is([style], :not(a, b, i, em, strong, code, img, br))',
  // A document can use the classes of formulas for itself.
  '.katex[style], .katex [style]:not(.newline)',
  `.katex [class]:not(${FORMULA_PARTS.map((name) => `[class="${name}"]`).join()})`,
].join()

/** Properties with which an element draws in the room that it takes, and nowhere else. */
const HARMLESS =
  /^(?:color|background-|font-(?:family|size$|style|weight)|text-align|text-decoration-(?:line|color|style)|(?:min-|max-)?width|break-|float|clear|zoom|white-space|text-wrap|border-.*(?:radius|color|collapse))/
const NOT_NEGATIVE = /^(?:auto|[\d.]+[a-z%]*)$/

/**
 * A block that may draw outside of its place gets a frame that nothing leaves. The others stay as they are: a frame keeps
 * margins from collapsing, and text from flowing around a picture.
 */
export function keepInPlace(article: HTMLElement): void {
  const straying = [...article.querySelectorAll(`:is([style], ${STRAYING}):not(${CLIPPED})`)].filter(
    (element) => element.matches(STRAYING) || !hasHarmlessStyle(element),
  )
  const blocks = [
    ...straying.map((element) => element.closest('article:not(article *) > *')),
    ...[...article.childNodes].filter(({ textContent }) => hasStackedMarks(textContent ?? '')),
  ]
  for (const block of blocks) {
    // It may have its frame already.
    if (block?.parentNode !== article) continue
    const frame = article.ownerDocument.createElement('div')
    frame.style.contain = 'paint'
    const parts = withItsLine(block)
    parts[0]?.before(frame)
    for (const part of parts) frame.append(part)
  }
}

function hasHarmlessStyle(element: Element): boolean {
  if (!(element instanceof HTMLElement)) return false
  const { style } = element
  const isPicture = element.matches('img, video')
  // Around a piece of a line, padding and borders take no room.
  const isBox = isPicture || element.matches(`${BLOCKS}, td, th, li`)
  return Array.from(style).every((name) => {
    const value = style.getPropertyValue(name)
    if (name.startsWith('margin-')) return NOT_NEGATIVE.test(value)
    if (name === 'display') return value === 'block' || value === 'none'
    if (name === 'border-image-outset') return value === 'initial' || value === '0'
    if (/^(?:padding|border)-/.test(name) && isBox) return true
    return HARMLESS.test(name) || (isPicture && /^(?:(?:max-)?height|vertical-align)$/.test(name))
  })
}

/** HTML can put links and pictures side by side without a block around them. */
function withItsLine(start: ChildNode): ChildNode[] {
  const isInLine = (node: ChildNode): boolean => !(node instanceof Element && node.matches(BLOCKS))
  const line: ChildNode[] = [start]
  if (!isInLine(start)) return line
  for (let node = start.previousSibling; node && isInLine(node); node = node.previousSibling)
    line.unshift(node)
  for (let node = start.nextSibling; node && isInLine(node); node = node.nextSibling) line.push(node)
  return line
}

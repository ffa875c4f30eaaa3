import { DrawingWorker } from './drawingWorker'
import { sanitizeDrawing } from './sanitizeDrawing'
import type { ChartJob } from './vegaLite.worker'

const worker = new DrawingWorker<ChartJob>(
  () => new Worker(new URL('./vegaLite.worker.ts', import.meta.url), { type: 'module' }),
)
let charts = 0

/** The browser never looks for an address in these. */
const TEXTS = /^(?:aria-.+|class|d|id|role|transform|xmlns.*)$/
/** A part of the drawing, a colour, or words and numbers. Any other function could have something loaded. */
const WITHIN_DRAWING =
  /^(?:url\(["']?#[\w-]+["']?\)|(?:rgba?|hsla?|hwb|(?:ok)?(?:lab|lch)|color)\([\w\s%.,/+-]*\)|[^()\\]*)$/i
/** What a chart may set to a word as a style. What the sanitiser takes away stays away. */
const STYLES = ['mix-blend-mode', 'image-rendering']

/** Draws a chart as a picture: it has no controls, and a click on it is the editor's. */
export async function drawVegaLite(source: string, target: HTMLElement, theme = ''): Promise<void> {
  const drawing = sanitizeDrawing(await worker.draw({ source, theme }), `pk-chart-${++charts}`)
  for (const element of [drawing, ...drawing.querySelectorAll<SVGElement>('*')]) keepWithin(element)
  target.replaceChildren(drawing)
}

/**
 * An expression can make up any value of a chart, out of data that only this machine gets. So a drawing refers to nothing
 * outside itself, but for links and the pictures of `image` marks, which the worker judges.
 */
function keepWithin(element: SVGElement): void {
  for (const { name, localName, value } of [...element.attributes]) {
    const isJudged = localName === 'href' && element.matches('a, image')
    if (name === 'style') keepPlainStyles(element.style)
    else if (!isJudged && !TEXTS.test(name) && !WITHIN_DRAWING.test(value)) element.removeAttribute(name)
  }
}

function keepPlainStyles(style: CSSStyleDeclaration): void {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    if (value !== 'none' && !(STYLES.includes(name) && /^[\w-]+$/.test(value))) style.removeProperty(name)
  }
}

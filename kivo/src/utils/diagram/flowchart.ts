import flowchart from 'flowchart.js'
import { TOO_LARGE } from './drawingWorker'
import { LINE_DRAWING } from './lineDrawing'
import { keepWebLinks, prefixIds } from './sanitizeDrawing'

/** What the library makes of a source, beyond what it declares. */
interface ParsedFlowchart {
  readonly start: unknown
  readonly symbols: Readonly<Record<string, { function: string | null }>>
  drawSVG(container: HTMLElement): void
}

const isParsed = (chart: object): chart is ParsedFlowchart => 'symbols' in chart && 'start' in chart

/** The library measures in the page, where nothing can stop it, and its work grows with the square of these. */
const MOST_STEPS = 150
const MOST_LINES = 600

let charts = 0

export function drawFlowchart(source: string, target: HTMLElement): void {
  if (source.split('\n').length > MOST_LINES) throw new Error(TOO_LARGE)
  const chart = parse(source)
  if (Object.keys(chart.symbols).length > MOST_STEPS) throw new Error(TOO_LARGE)
  // Otherwise a click would call any function of the page that the document names.
  for (const symbol of Object.values(chart.symbols)) symbol.function = null
  target.replaceChildren()
  chart.drawSVG(target)
  keepWebLinks(target)
  // The library names its elements as the source does, and lets all charts of a page share the arrow heads of the first.
  prefixIds(target, `pk-flowchart-${++charts}-`)
  target.querySelector('svg')?.classList.add(LINE_DRAWING)
}

function parse(source: string): ParsedFlowchart {
  let chart: object
  try {
    chart = flowchart.parse(source)
  } catch (error) {
    throw error instanceof TypeError ? new Error('A connection begins at a step that is not defined') : error
  }
  if (!isParsed(chart) || !chart.start) throw new Error('No steps are connected')
  return chart
}

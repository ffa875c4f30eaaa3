import flowchart from 'flowchart.js'
import { LINE_DRAWING } from './lineDrawing'

/** What the library makes of a source, beyond what it declares. */
interface ParsedFlowchart {
  readonly start: unknown
  readonly symbols: Readonly<Record<string, { function: string | null }>>
  drawSVG(container: HTMLElement): void
}

const isParsed = (chart: object): chart is ParsedFlowchart => 'symbols' in chart && 'start' in chart

export function drawFlowchart(source: string, target: HTMLElement): void {
  const chart = parse(source)
  // Otherwise a click would call any function of the page that the document names.
  for (const symbol of Object.values(chart.symbols)) symbol.function = null
  target.replaceChildren()
  chart.drawSVG(target)
  for (const link of target.querySelectorAll('a')) if (!isSafeLink(link)) link.replaceWith(...link.childNodes)
  renameIds(target)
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

function isSafeLink(link: Element): boolean {
  const address =
    link.getAttribute('href') ?? link.getAttributeNS('http://www.w3.org/1999/xlink', 'href') ?? ''
  return /^(?:https?|mailto):/i.test(address)
}

let charts = 0

/** The library names its elements as the source does, and lets all charts of a page share the arrow heads of the first. */
function renameIds(drawing: Element): void {
  const prefix = `pk-flowchart-${++charts}-`
  for (const element of drawing.querySelectorAll('*')) {
    if (element.id) element.id = prefix + element.id
    for (const attribute of element.attributes) {
      const reference = attribute.localName === 'href' ? /^#/ : /url\(["']?[^"')]*#/
      attribute.value = attribute.value.replace(reference, (start) => start + prefix)
    }
  }
}

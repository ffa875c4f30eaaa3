// The library looks for the page while it loads.
import './flowchartPage'
import flowchart from 'flowchart.js'
import { serveDrawings } from './drawingWorker'
import { body, type DrawnElement, page } from './flowchartPage'

/** What the library makes of a source, beyond what it declares. */
interface ParsedFlowchart {
  readonly start: unknown
  drawSVG(container: DrawnElement): void
}

serveDrawings(async (source: string) => {
  parse(source).drawSVG(body)
  for (const head of body.getElementsByTagName('use')) standAlone(head)
  return String(body)
})

/** Arrow heads refer to a common shape, and the sanitiser admits nothing with which a drawing could multiply itself. */
function standAlone(head: DrawnElement): void {
  const shape = page.getElementById(head.getAttribute('xlink:href').slice(1))
  head.tagName = 'path'
  head.attributes.delete('xlink:href')
  for (const name of ['d', 'stroke-linecap']) head.setAttribute(name, shape?.getAttribute(name))
}

const isParsed = (chart: object): chart is ParsedFlowchart => 'start' in chart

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

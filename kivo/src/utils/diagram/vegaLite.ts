import { fetchChartData } from './chartData'
import { DrawingWorker } from './drawingWorker'
import { sanitizeDrawing } from './sanitizeDrawing'
import type { ChartJob } from './vegaLite.worker'
import script from './vegaLite.worker.ts?script'

const worker = new DrawingWorker<ChartJob>(script)
let charts = 0

/** Draws a chart as a picture: it has no controls, and a click on it is the editor's. */
export async function drawVegaLite(source: string, target: HTMLElement, theme = ''): Promise<void> {
  const data = await fetchChartData(JSON.parse(source))
  const markup = await worker.draw({ source, theme, data })
  // Data can come from a server that only this machine reaches: the mere choice of an address could pass it on.
  const addresses = data.size > 0 ? new Set() : webAddresses(source)
  const drawing = sanitizeDrawing(markup, `pk-chart-${++charts}`, (address) => addresses.has(address))
  target.replaceChildren(drawing)
}

/** The web addresses that are whole strings of the source. */
const webAddresses = (source: string): ReadonlySet<unknown> =>
  new Set(source.match(/"https?:(?:[^"\\]|\\.)*"/gi)?.map((text) => JSON.parse(text)))

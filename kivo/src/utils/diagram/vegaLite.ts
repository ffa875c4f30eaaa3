import { DrawingWorker } from './drawingWorker'
import { sanitizeDrawing } from './sanitizeDrawing'
import type { ChartJob } from './vegaLite.worker'

const worker = new DrawingWorker<ChartJob>(
  () => new Worker(new URL('./vegaLite.worker.ts', import.meta.url), { type: 'module' }),
)
let charts = 0

/** Draws a chart as a picture: it has no controls, and a click on it is the editor's. */
export async function drawVegaLite(source: string, target: HTMLElement, theme = ''): Promise<void> {
  target.replaceChildren(sanitizeDrawing(await worker.draw({ source, theme }), `pk-chart-${++charts}`))
}

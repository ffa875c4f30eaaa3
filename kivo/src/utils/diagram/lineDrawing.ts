import { DrawingWorker } from './drawingWorker'
import flowchartScript from './flowchart.worker.ts?script'
import { sanitizeDrawing } from './sanitizeDrawing'
import type { SequenceJob } from './sequence/sequence.worker'
import sequenceScript from './sequence/sequence.worker.ts?script'

const flowcharts = new DrawingWorker<string>(flowchartScript)
const sequences = new DrawingWorker<SequenceJob>(sequenceScript)
let drawings = 0

export async function drawFlowchart(source: string, target: HTMLElement): Promise<void> {
  show(await flowcharts.draw(source), source, target)
}

export async function drawSequence(source: string, target: HTMLElement, theme?: string): Promise<void> {
  show(await sequences.draw({ source, theme }), source, target)
}

/** Drawings in black on white: style sheets show them in the colours of the text around them. */
function show(markup: string, source: string, target: HTMLElement): void {
  const id = `pk-line-drawing-${++drawings}`
  const drawing = sanitizeDrawing(markup, id, (address) => source.includes(address))
  // The style of a line can fill it with one, which would hold up the window.
  for (const picture of drawing.querySelectorAll('image')) picture.remove()
  drawing.classList.add('pk-line-drawing')
  target.replaceChildren(drawing)
}

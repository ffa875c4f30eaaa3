import { DrawingWorker } from './drawingWorker'
import type { MermaidJob } from './mermaid.worker'
import { sanitizeDrawing } from './sanitizeDrawing'

interface MermaidRequest {
  readonly target: HTMLElement
  readonly theme?: string
  /** Without one, the target itself holds the source. */
  readonly code?: string
}

const worker = new DrawingWorker<MermaidJob>(
  () => new Worker(new URL('./mermaid.worker.ts', import.meta.url), { type: 'module' }),
)
let renders = 0

/** Draws into an element, once all earlier diagrams of the page are drawn, or have failed. */
export async function renderMermaid({
  target,
  theme,
  code = target.textContent,
}: MermaidRequest): Promise<void> {
  const id = `pk-mermaid-${++renders}`
  target.replaceChildren(sanitizeDrawing(await worker.draw({ code, theme }), id))
}

import { DrawingWorker } from './drawingWorker'
import type { MermaidJob } from './mermaid.worker'
import script from './mermaid.worker.ts?script'
import { sanitizeDrawing } from './sanitizeDrawing'

interface MermaidRequest {
  readonly target: HTMLElement
  readonly theme?: string
  /** Without one, the target itself holds the source. */
  readonly code?: string
}

const worker = new DrawingWorker<MermaidJob>(script)
let renders = 0

/** Draws into an element, once all earlier diagrams of the page are drawn, or have failed. */
export async function renderMermaid({
  target,
  theme,
  code = target.textContent,
}: MermaidRequest): Promise<void> {
  const id = `pk-mermaid-${++renders}`
  const markup = await worker.draw({ code, theme })
  target.replaceChildren(sanitizeDrawing(markup, id, (address) => code.includes(address)))
}

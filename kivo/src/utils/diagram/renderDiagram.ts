import type { DiagramType } from '../../config/blockKinds'

/** How diagrams look, and which server draws those that no page can draw. */
export interface DiagramOptions {
  readonly mermaidTheme?: string
  readonly vegaTheme?: string
  readonly sequenceTheme?: string
  readonly plantumlServer?: string
}

export interface DiagramRequest extends DiagramOptions {
  readonly type: DiagramType
  readonly code: string
  readonly target: HTMLElement
}

type DiagramRenderer = (request: DiagramRequest) => void | Promise<void>

/** Their libraries are fetched when the first diagram of a kind is drawn. */
const RENDERERS: Readonly<Record<DiagramType, () => Promise<DiagramRenderer>>> = {
  async mermaid() {
    const { renderMermaid } = await import('./mermaidQueue')
    return ({ code, target, mermaidTheme }) => renderMermaid({ code, target, theme: mermaidTheme })
  },
  async plantuml() {
    const { Diagram } = await import('./plantuml')
    return ({ code, target, plantumlServer }) => Diagram.parse(code, plantumlServer).insertImgElement(target)
  },
  async 'vega-lite'() {
    const { drawVegaLite } = await import('./vegaLite')
    return ({ code, target, vegaTheme }) => drawVegaLite(code, target, vegaTheme)
  },
  async flowchart() {
    const { drawFlowchart } = await import('./lineDrawing')
    return ({ code, target }) => drawFlowchart(code, target)
  },
  async sequence() {
    const { drawSequence } = await import('./lineDrawing')
    return ({ code, target, sequenceTheme }) => drawSequence(code, target, sequenceTheme)
  },
}

/** What draws the diagrams of a type, fetched if it is not there yet. */
export async function loadRenderer(type: string): Promise<DiagramRenderer> {
  const load = Object.entries(RENDERERS).find(([name]) => name === type)?.[1]
  if (!load) throw new Error(`Unknown diagram name ${type}`)
  return load()
}

/** Draws a diagram into an element; fails when the source has a mistake. */
export async function renderDiagram(request: DiagramRequest): Promise<void> {
  const render = await loadRenderer(request.type)
  await render(request)
}

const WITHOUT_HTML = `%%{init: ${JSON.stringify({ htmlLabels: false })}}%%`

/** Draws a diagram for a file. Many programs cannot show HTML inside a drawing, so there is none unless it is asked for. */
export function renderDiagramForExport({
  htmlLabels = false,
  ...request
}: DiagramRequest & { readonly htmlLabels?: boolean }): Promise<void> {
  const needsDirective = request.type === 'mermaid' && !htmlLabels
  return renderDiagram(needsDirective ? { ...request, code: withDirective(request.code) } : request)
}

/** Front matter stays at the start of the source. */
function withDirective(code: string): string {
  const frontMatter = /^---\r?\n(?:[\s\S]*?\r?\n)?---\r?\n/.exec(code)?.[0] ?? ''
  const rest = code.slice(frontMatter.length)
  return rest.startsWith(WITHOUT_HTML) ? code : `${frontMatter}${WITHOUT_HTML}\n${rest}`
}

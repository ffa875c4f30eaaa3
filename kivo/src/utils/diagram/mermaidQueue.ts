/** The themes that a document's diagrams can have. */
const THEMES = [
  'default',
  'forest',
  'neutral',
  'base',
  'dark',
  'neo',
  'neo-dark',
  'redux',
  'redux-dark',
  'redux-color',
  'redux-dark-color',
] as const

export interface MermaidRequest {
  readonly target: HTMLElement
  readonly theme?: string
  /** Without one, the target itself holds the source. */
  readonly code?: string
}

let lastRender: Promise<void> = Promise.resolve()
let renders = 0

/** Draws into an element, once all earlier diagrams of the page are drawn, or have failed. */
export function renderMermaid(request: MermaidRequest): Promise<void> {
  const render = lastRender.then(() => draw(request))
  lastRender = render.catch(() => {})
  return render
}

async function draw({ target, theme, code = target.textContent ?? '' }: MermaidRequest): Promise<void> {
  const { default: mermaid } = await import('mermaid')
  const { svg, bindFunctions } = await mermaid.render(`pk-mermaid-${++renders}`, code, {
    config: {
      startOnLoad: false,
      securityLevel: 'strict',
      theme: THEMES.find((name) => name === theme) ?? 'default',
    },
  })
  target.innerHTML = svg
  bindFunctions?.(target)
}

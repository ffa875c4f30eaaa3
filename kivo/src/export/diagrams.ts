import type { KivoOptions } from '../config/options'
import { DIAGRAM_TYPES, type DiagramType } from '../state/blockState'
import { loadRenderer } from '../utils/diagram/renderDiagram'

interface ExportedDiagram {
  readonly type: DiagramType
  readonly code: string
  readonly target: HTMLElement
}

/**
 * Draws the diagrams of an exported document one after the other, in the colours of paper. A mistake in one of them costs
 * no more than its own place; a renderer that cannot be loaded fails the export.
 */
export async function drawDiagrams(
  container: HTMLElement,
  { sequenceTheme, plantumlServer }: Pick<KivoOptions, 'sequenceTheme' | 'plantumlServer'>,
): Promise<void> {
  for (const diagram of placeDiagrams(container)) {
    const render = await loadRenderer(diagram.type)
    try {
      await render({
        ...diagram,
        mermaidTheme: 'default',
        vegaTheme: 'latimes',
        sequenceTheme,
        plantumlServer,
      })
    } catch {
      diagram.target.textContent = '< Invalid Diagram >'
    }
  }
}

/** Puts an element for the drawing in place of each source. */
function placeDiagrams(container: HTMLElement): ExportedDiagram[] {
  const sources = DIAGRAM_TYPES.map((type) => `pre > code.language-${type}`).join()
  const diagrams: ExportedDiagram[] = []
  // A document can have the element in its HTML, with the source in it.
  for (const source of container.querySelectorAll<HTMLElement>(`${sources}, div.mermaid`)) {
    const code = source.textContent ?? ''
    const type = DIAGRAM_TYPES.find((name) => source.matches(`.language-${name}`))
    if (type) {
      const target = document.createElement('div')
      target.className = type
      source.parentElement?.replaceWith(target)
      diagrams.push({ type, code, target })
    } else {
      diagrams.push({ type: 'mermaid', code, target: source })
    }
  }
  return diagrams
}

import { DIAGRAM_TYPES, type DiagramType } from '../config/blockKinds'
import type { KivoOptions } from '../config/options'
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
  const stage = openStage()
  try {
    for (const diagram of placeDiagrams(container)) {
      const { target } = diagram
      const render = await loadRenderer(diagram.type)
      const place = new Comment()
      target.replaceWith(place)
      stage.append(target)
      try {
        await render({
          ...diagram,
          mermaidTheme: 'default',
          vegaTheme: 'latimes',
          sequenceTheme,
          plantumlServer,
        })
      } catch {
        target.textContent = '< Invalid Diagram >'
      }
      place.replaceWith(target)
    }
  } finally {
    stage.remove()
  }
}

/** Where things are measured in the page, out of its sight and its flow. */
export function openStage(): HTMLElement {
  const stage = document.createElement('div')
  stage.className = 'pk-render-container'
  stage.style.cssText = 'position: fixed; inset: 0 -10000px auto; max-width: 100%; contain: paint'
  return document.body.appendChild(stage)
}

/** Puts an element for the drawing in place of each source. */
function placeDiagrams(container: HTMLElement): ExportedDiagram[] {
  const sources = DIAGRAM_TYPES.map((type) => `pre > code.language-${type}`).join()
  const diagrams: ExportedDiagram[] = []
  // A document can have the element in its HTML, with the source in it.
  for (const source of container.querySelectorAll<HTMLElement>(`${sources}, div.mermaid`)) {
    const code = source.textContent ?? ''
    const type = DIAGRAM_TYPES.find((name) => source.matches(`.language-${name}`))
    // Always a new one: it stands in the window for a moment, where the document's own would bring its styles.
    const target = document.createElement('div')
    target.className = type ?? 'mermaid'
    const place = type ? source.parentElement : source
    place?.replaceWith(target)
    diagrams.push({ type: type ?? 'mermaid', code, target })
  }
  return diagrams
}

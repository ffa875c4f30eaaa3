import { DIAGRAM_TYPES, type DiagramType } from '../config/blockKinds'
import type { KivoOptions } from '../config/options'
import { loadRenderer } from '../utils/diagram/renderDiagram'

interface DiagramSource {
  readonly type: DiagramType
  readonly code: string
  /** What stands in the article for it. */
  readonly element: Element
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
    for (const { type, code, element } of findDiagrams(container)) {
      const render = await loadRenderer(type)
      // Always a new one: it stands in the window for a moment, where the document's own would bring its styles.
      const target = document.createElement('div')
      target.className = type
      stage.append(target)
      try {
        await render({
          type,
          code,
          target,
          mermaidTheme: 'default',
          vegaTheme: 'latimes',
          sequenceTheme,
          plantumlServer,
        })
      } catch {
        target.textContent = '< Invalid Diagram >'
      }
      element.replaceWith(target)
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

/** The diagrams of an article that are not drawn yet. */
export function findDiagrams(article: Element): DiagramSource[] {
  const sources = DIAGRAM_TYPES.map((type) => `pre > code.language-${type}`).join()
  // A document can have the element in its HTML, with the source in it.
  return Array.from(article.querySelectorAll(`${sources}, div.mermaid`), (source) => {
    const type = DIAGRAM_TYPES.find((name) => source.matches(`.language-${name}`))
    const element = (type && source.parentElement) || source
    return { type: type ?? 'mermaid', code: source.textContent, element }
  })
}

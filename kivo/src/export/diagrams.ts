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
 * Draws the diagrams of an exported document in the colours of paper. A mistake in one of them costs no more than its own
 * place; a renderer that cannot be loaded fails the export.
 */
export async function drawDiagrams(
  container: HTMLElement,
  { sequenceTheme, plantumlServer }: Pick<KivoOptions, 'sequenceTheme' | 'plantumlServer'>,
): Promise<void> {
  const draw = async ({ type, code, element }: DiagramSource): Promise<void> => {
    const render = await loadRenderer(type)
    const target = document.createElement('div')
    target.className = type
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
  // Each drawing starts a worker of its own: one after the other, they would take many times as long.
  await Promise.all(findDiagrams(container).map(draw))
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

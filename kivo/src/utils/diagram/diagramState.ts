import { DIAGRAM_TYPES, type DiagramState, type DiagramType } from '../../state/blockState'

/** The diagram that a language of a code block stands for; null for all other languages. */
export const diagramTypeOfLang = (lang: string): DiagramType | null =>
  DIAGRAM_TYPES.find((type) => type === lang) ?? null

/** The record of a diagram. `words` are what stands behind its type on the fence line. */
export const createDiagramState = (type: DiagramType, text = '', words = ''): DiagramState => ({
  name: 'diagram',
  text,
  meta: { type, lang: type === 'vega-lite' ? 'json' : 'yaml', ...(words && { meta: words }) },
})

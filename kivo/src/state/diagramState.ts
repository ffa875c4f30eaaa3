import { DIAGRAM_TYPES, type DiagramType } from '../config/blockKinds'
import { firstWordOfInfo } from '../utils/fence'
import type { DiagramState, MathBlockState } from './blockState'

/** The diagram that a language of a code block stands for; null for all other languages. */
export const diagramTypeOfLang = (lang: string): DiagramType | null =>
  DIAGRAM_TYPES.find((type) => type === lang) ?? null

/** The record of a diagram. `words` are what stands behind its type on the fence line. */
export const createDiagramState = (type: DiagramType, text = '', words = ''): DiagramState => ({
  name: 'diagram',
  text,
  meta: { type, lang: type === 'vega-lite' ? 'json' : 'yaml', ...(words && { meta: words }) },
})

/** The diagram that a fence with this info string opens; null when it opens plain code. */
export function diagramOfFence(info: string, text: string): DiagramState | null {
  const type = diagramTypeOfLang(firstWordOfInfo(info))
  return type && createDiagramState(type, text, info.trim().slice(type.length).trim())
}

/** The same, with the formula that a fence named "math" holds where that syntax is on. */
export const drawnByFence = (
  info: string,
  text: string,
  { texMathGfm }: { readonly texMathGfm: boolean },
): DiagramState | MathBlockState | null =>
  texMathGfm && info.trim() === 'math'
    ? { name: 'math-block', text, meta: { mathStyle: 'gfm' } }
    : diagramOfFence(info, text)

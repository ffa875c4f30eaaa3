import type { BlockLabel } from '../../config/actions'
import { type AlertType, type DiagramType, HEADING_LEVELS, type HeadingLevel } from '../../config/blockKinds'
import type { KivoOptions } from '../../config/options'
import { onOneLine } from '../../inline/oneLine'
import { type BlockState, emptyStates } from '../../state/blockState'
import { createDiagramState, diagramTypeOfLang } from '../../state/diagramState'
import { asTitle } from '../commonMark/headingLine'
import { type ListOptions, newList } from './newList'

/** The level that a label such as "atx-heading 2" names. */
export const headingLevelOfLabel = (label: string): HeadingLevel | null =>
  HEADING_LEVELS.find((level) => label === `atx-heading ${level}`) ?? null

/**
 * The record of the block that a label of the menus names, with `text` in it where it can hold some. Front matter, tables
 * and alerts are made in other ways: they have none.
 */
export function stateOfLabel(label: BlockLabel, text: string, options: ListOptions): BlockState | null {
  const paragraph = { ...emptyStates.paragraph, text }
  switch (label) {
    case 'paragraph':
      return paragraph
    case 'block-quote':
      return { name: label, children: [paragraph] }
    case 'order-list':
    case 'bullet-list':
    case 'task-list':
      return newList(label, [[paragraph]], options)
    case 'thematic-break':
    case 'code-block':
    case 'math-block':
    case 'html-block':
      return emptyStates[label]
    case 'frontmatter':
    case 'table':
      return null
    default:
      return stateOfVariant(label, text)
  }
}

/** The same for labels of two words. */
function stateOfVariant(
  label: `atx-heading ${HeadingLevel}` | `diagram ${DiagramType}` | `github-alert ${AlertType}`,
  text: string,
): BlockState | null {
  const level = headingLevelOfLabel(label)
  if (level)
    return {
      name: 'atx-heading',
      meta: { level },
      text: `${'#'.repeat(level)} ${asTitle(onOneLine(text, ' '))}`,
    }
  return label.startsWith('diagram ')
    ? createDiagramState(diagramTypeOfLang(label.slice('diagram '.length)) ?? 'mermaid')
    : null
}

/** Whether the document's syntax has the block that a label names. */
export function canInsertLabel(
  label: string,
  { options }: { readonly options: Pick<KivoOptions, 'githubAlerts' | 'texMathDollars'> },
): boolean {
  if (label.startsWith('github-alert ')) return options.githubAlerts
  return label !== 'math-block' || options.texMathDollars
}

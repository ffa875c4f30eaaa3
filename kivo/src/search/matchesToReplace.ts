import { countBefore } from '@quirelle/primitives'
import type { Content } from '../block/base/content'
import { markersOf } from '../inline/formats/tokenRanges'
import { parseInline } from '../inline/parseInline'
import { tokenEvents } from '../inline/projections'
import type { InlineToken, SourceRange } from '../inline/token'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type { SearchMatch } from './documentMatches'

/** How a part of an address is written. */
const ADDRESS = /[\p{L}\p{N}][/:]|[/.][\p{L}\p{N}]/u

/**
 * The matches that somebody means who replaces all: none that lies in what is out of sight, or cuts it, such as the address of a
 * picture or the blanks of a line break. Whoever looks for an address means those, too.
 */
export function matchesToReplace(matches: readonly SearchMatch[], query: string): readonly SearchMatch[] {
  if (ADDRESS.test(query)) return matches
  const hidden = new Map<Content, readonly SourceRange[]>()
  return matches.filter(({ block, start, end }) => {
    const ranges = hidden.get(block) ?? hiddenRanges(block)
    hidden.set(block, ranges)
    return !isInside(ranges, start) && !isInside(ranges, end)
  })
}

function isInside(ranges: readonly SourceRange[], place: number): boolean {
  const range = ranges[countBefore(ranges, ({ end }) => end <= place)]
  return range !== undefined && range.start < place
}

/** In their order. */
function hiddenRanges(block: Content): readonly SourceRange[] {
  const { text, blockName } = block
  if (blockName === 'thematicbreak.content') return [{ start: 0, end: text.length }]
  const isHtml = block.getAnchor()?.blockName === 'html-block'
  const tokens = isHtml ? parseInline(text, { profile: 'inline' }) : (block.syntaxOf(text) ?? [])
  return [...tokenEvents(tokens)].flatMap(({ token, exiting }) => hiddenRange(token, exiting) ?? [])
}

/** What is hidden at the start or the end of a token. Marks of formats are meant, and a reference changes at both ends. */
function hiddenRange(token: InlineToken, isAtEnd: boolean): SourceRange | null {
  const { start, end } = token.range
  if (token.type === 'html_tag' && token.kind === 'comment')
    return isAtEnd ? { start: end - 3, end } : { start, end: start + 4 }
  switch (token.type) {
    case 'html_tag':
    case 'link':
    case 'image':
      return markersOf(token)[isAtEnd ? 1 : 0]
    case 'reference_definition':
      // A note looks like one where footnotes are switched off.
      return isReferenceDefinition(token.raw) && !token.label.startsWith('^')
        ? { start: start + token.raw.indexOf(']:'), end }
        : null
    case 'footnote_identifier':
    case 'hard_line_break':
    case 'html_escape':
      return token.range
    default:
      return null
  }
}

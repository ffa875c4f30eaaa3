import type { Content } from '../block/base/content'
import type { Engine } from '../engine'
import type { ReadingSpan } from '../inline/readingSpans'
import type { SearchQuery, TextMatch } from './searchQuery'

/** A match with the source that it stands for. */
export interface SourceMatch extends Omit<TextMatch, 'index'> {
  readonly start: number
  readonly end: number
}

/** What a reader sees of a text. Of a source all is read where it is shown, and nothing where a drawing stands in its place. */
export function readingSpansOf({ editor, options }: Engine, content: Content): readonly ReadingSpan[] {
  if (content.blockName === 'language-input') return []
  if (content.blockName !== 'codeblock.content') return editor.inlineEngine.readingSpansOf(content)
  const owner = content.getAnchor()?.blockName
  const isDrawn =
    owner === 'math-block' || owner === 'diagram' || (owner === 'html-block' && !options.disableHtml)
  const { text } = content
  return isDrawn ? [] : [{ text, start: 0, end: text.length }]
}

/** The matches in what a reader sees of a text. None goes across a picture or a formula. */
export function matchReadingSpans(spans: readonly ReadingSpan[], query: SearchQuery): SourceMatch[] {
  const found: SourceMatch[] = []
  let start = 0
  for (let end = 0; end <= spans.length; end++) {
    if (end < spans.length && !spans[end]?.object) continue
    const run = spans.slice(start, end)
    const text = run.map((span) => span.text).join('')
    const matches = query.matchString(text, { hasStart: start === 0, hasEnd: end === spans.length })
    for (const match of locateInSource(run, matches)) found.push(match)
    start = end + 1
  }
  return found
}

function locateInSource(run: readonly ReadingSpan[], matches: readonly TextMatch[]): SourceMatch[] {
  const located: SourceMatch[] = []
  let position = 0
  let textStart = 0
  /** The span that shows a character. Matches come in order, so the search for it never goes back. */
  const spanAt = (offset: number): ReadingSpan | undefined => {
    for (let span = run[position]; span && offset >= textStart + span.text.length; span = run[position]) {
      textStart += span.text.length
      position++
    }
    return run[position]
  }
  for (const { match, subMatches, index } of matches) {
    const first = match ? spanAt(index) : undefined
    if (!first) continue
    const start = isLiteral(first) ? first.start + index - textStart : first.start
    const textEnd = index + match.length
    const last = spanAt(textEnd - 1) ?? first
    const end = isLiteral(last) ? last.start + textEnd - textStart : last.end
    const previous = located.at(-1)
    if (previous?.start !== start || previous.end !== end) located.push({ match, subMatches, start, end })
  }
  return located
}

/** Whether each character stands for itself. */
const isLiteral = ({ text, start, end }: ReadingSpan): boolean => text.length === end - start

import { countBefore } from 'primitives'
import type { InlineToken, SourceRange } from '../token'
import type { Selected } from './caretFormat'
import { jointOf } from './joinTexts'
import { MARKERS } from './markerPairs'
import { markersOf } from './tokenRanges'

/** A stretch of a text, and what comes into its place. */
interface Change extends SourceRange {
  readonly by: string
}

/** Takes the markers of the tokens out of the text; the selection stays on what it held. */
export function withoutFormats(
  text: string,
  selected: SourceRange,
  tokens: readonly InlineToken[],
): Selected {
  const changes = changesWithout(text, new Set(tokens)).sort((a, b) => a.start - b.start)
  const removed = changes.filter(({ by }) => by === '')
  let rest = ''
  let position = 0
  for (const { start, end, by } of changes) {
    // Two markers can have the same format between them.
    if (start < position) continue
    rest += text.slice(position, start) + by
    position = end
  }
  return {
    text: rest + text.slice(position),
    start: placeWithout(removed, selected.start),
    end: placeWithout(removed, selected.end),
  }
}

/** Where an offset comes when ranges before it are taken out. */
export const placeWithout = (removed: readonly SourceRange[], offset: number): number =>
  removed.reduce((place, { start, end }) => place - Math.max(0, Math.min(offset, end) - start), offset)

/** The markers that go, and what becomes of the marks that meet then. */
function changesWithout(text: string, tokens: ReadonlySet<InlineToken>): Change[] {
  const changes: Change[] = []
  const staying = (token: InlineToken | undefined) => (token && !tokens.has(token) ? token : undefined)
  for (const token of tokens)
    for (const marker of markersOf(token)) {
      const { start, end } = marker
      if (!isMark(text[start - 1]) && !isMark(text[end])) {
        changes.push({ start, end, by: '' })
        continue
      }
      const [last, first] = besideMarker(token, marker)
      const joint = jointOf(
        { text, place: start, token: staying(last) },
        { text, place: end, token: staying(first) },
      )
      changes.push({ start: joint.end, end: joint.start, by: '' })
      for (const mark of joint.starred.flat())
        changes.push({ ...mark, by: '*'.repeat(mark.end - mark.start) })
    }
  return changes
}

const isMark = (character = ' '): boolean => MARKERS.includes(character)

/** What stands before and behind a marker of a token. */
function besideMarker(
  token: InlineToken,
  marker: SourceRange,
): readonly [last: InlineToken | undefined, first: InlineToken | undefined] {
  const { parent, range } = token
  const children = 'children' in token ? token.children : []
  const index = countBefore(parent, (other) => other.range.end <= range.start)
  return marker.start === range.start
    ? [parent[index - 1], children[0]]
    : [children.at(-1), parent[index + 1]]
}

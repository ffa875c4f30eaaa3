import { countBefore } from '@quirelle/primitives'
import { changedText, type EditedText, placeAfter, type TextChange } from '../../utils/textChange'
import type { InlineToken, SourceRange } from '../token'
import { jointOf } from './joinTexts'
import { MARKERS } from './markerPairs'
import { markersOf } from './tokenRanges'

/** A text as it was read. */
export interface ReadText {
  readonly text: string
  readonly tokens: readonly InlineToken[]
}

/** Takes the markers of some tokens out of their text; the selection stays on what it held. */
export function withoutFormats(
  source: ReadText,
  selected: SourceRange,
  formats: readonly InlineToken[],
): EditedText {
  const { text } = source
  const changes: TextChange[] = []
  // Two markers can have the same format between them.
  for (const change of changesWithout(source, new Set(formats)).sort((a, b) => a.start - b.start))
    if (change.start >= (changes.at(-1)?.end ?? 0)) changes.push(change)
  return {
    text: changedText(text, changes),
    start: placeAfter(changes, selected.start, true),
    end: placeAfter(changes, selected.end, true),
    steps: [changes],
  }
}

/** Where an offset comes when ranges before it are taken out. */
export const placeWithout = (removed: readonly SourceRange[], offset: number): number =>
  removed.reduce((place, { start, end }) => place - Math.max(0, Math.min(offset, end) - start), offset)

/** The markers that go, and what becomes of the marks that meet then. */
function changesWithout({ text, tokens }: ReadText, formats: ReadonlySet<InlineToken>): TextChange[] {
  const changes: TextChange[] = []
  const staying = (token: InlineToken | undefined) => (token && !formats.has(token) ? token : undefined)
  for (const token of formats)
    for (const marker of markersOf(token)) {
      const { start, end } = marker
      if (!isMark(text[start - 1]) && !isMark(text[end])) {
        changes.push({ start, end, insert: '' })
        continue
      }
      const [last, first] = besideMarker(tokens, token, marker)
      const joint = jointOf(
        { text, place: start, token: staying(last) },
        { text, place: end, token: staying(first) },
      )
      changes.push({ start: joint.end, end: joint.start, insert: '' })
      for (const mark of joint.starred.flat())
        changes.push({ ...mark, insert: '*'.repeat(mark.end - mark.start) })
    }
  return changes
}

const isMark = (character = ' '): boolean => MARKERS.includes(character)

/** What stands before and behind a marker of a token, which is one of `tokens` or within one of them. */
function besideMarker(
  tokens: readonly InlineToken[],
  token: InlineToken,
  marker: SourceRange,
): readonly [last: InlineToken | undefined, first: InlineToken | undefined] {
  const { start } = token.range
  const index = countBefore(tokens, ({ range }) => range.end <= start)
  const holder = tokens[index]
  if (holder && holder !== token && 'children' in holder) return besideMarker(holder.children, token, marker)
  const children = 'children' in token ? token.children : []
  return marker.start === start ? [tokens[index - 1], children[0]] : [children.at(-1), tokens[index + 1]]
}

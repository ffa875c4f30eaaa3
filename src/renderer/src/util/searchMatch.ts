import type { SourceSelection } from '#common/applicationState/records'
import { EXCERPT_REACH, type SearchMatch } from '#common/filesystem/search'

const LEADING_CHARACTERS = 6

/** What a result shows of a match: of several lines, the first. */
export function excerptOf({ lineText, lineTextStart, range: [from, to] }: SearchMatch) {
  const [firstLine = ''] = lineText.split('\n')
  const isInLine = from[0] === to[0]
  const start = from[1] - lineTextStart
  const end = isInLine ? to[1] - lineTextStart : firstLine.length
  // By code points, so that no emoji is cut in half.
  const leading = [...lineText.slice(Math.max(0, start - 2 * LEADING_CHARACTERS - 1), start)]
  const isCut = leading.length > LEADING_CHARACTERS
  return {
    before: (isCut ? '...' : '') + leading.slice(-LEADING_CHARACTERS).join(''),
    match: firstLine.slice(start, end),
    after: isInLine ? firstLine.slice(end) : '...',
    tooltip: lineText,
  }
}

/**
 * Where a match is in a document, which may have been edited since its file was searched: the nearest line that still
 * reads the same, or else the nearest that holds the matched text, there with most of the words beside it. Where none does,
 * nothing is selected.
 */
export function rangeInText(match: SearchMatch, markdown: string): SourceSelection {
  const [start, end] = match.range
  const anchor = { line: start[0], ch: start[1] }
  const focus = { line: end[0], ch: end[1] }
  const lines = markdown.split('\n')
  const [nearby] = match.lineText.split(/\r?(?:\n|$)/)
  const nearest = (isMeant: (line: string) => boolean) =>
    lines
      .flatMap((line, index) => (isMeant(line) ? index : []))
      .sort((a, b) => Math.abs(a - anchor.line) - Math.abs(b - anchor.line))[0]

  const same = nearest((line) => line.slice(match.lineTextStart, anchor.ch + EXCERPT_REACH) === nearby)
  if (same !== undefined) {
    return { anchor: { ...anchor, line: same }, focus: { ...focus, line: focus.line - anchor.line + same } }
  }
  const { matchText, lineText } = match
  const line = nearest((text) => text.includes(matchText))
  if (line === undefined) return { anchor, focus: anchor }
  const text = lines[line] ?? ''
  const { length } = matchText
  const from = anchor.ch - match.lineTextStart
  let [ch, most] = [0, -1]
  for (let place = text.indexOf(matchText); place >= 0; place = text.indexOf(matchText, place + 1)) {
    const alike =
      alikeFrom(text, place - 1, lineText, from - 1, -1) +
      alikeFrom(text, place + length, lineText, from + length, 1)
    if (alike > most) [ch, most] = [place, alike]
  }
  return { anchor: { line, ch }, focus: { line, ch: ch + length } }
}

/** How many characters two texts have in common from a place in each on, to its right (1) or left (-1). */
function alikeFrom(text: string, at: number, other: string, otherAt: number, step: 1 | -1): number {
  let count = 0
  while (text[at + count * step] && text[at + count * step] === other[otherAt + count * step]) count++
  return count
}

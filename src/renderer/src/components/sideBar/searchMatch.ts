import type { SourceSelection } from '#common/applicationState/records'
import type { SearchMatch } from '#common/filesystem/search'

const LEADING_CHARACTERS = 6
/** More than a side bar shows. A line may be megabytes long. */
const MOST_CHARACTERS = 300

/** What a result shows of a match: of several lines, the first. */
export function excerptOf({ lineText, range: [[startLine, start], [endLine, end]] }: SearchMatch) {
  const matchEnd = startLine === endLine ? end : lineText.indexOf('\n')
  // By code points, so that no emoji is cut in half.
  const leading = [...lineText.slice(Math.max(0, start - 2 * LEADING_CHARACTERS - 1), start)]
  const isCut = leading.length > LEADING_CHARACTERS
  return {
    before: (isCut ? '...' : '') + leading.slice(-LEADING_CHARACTERS).join(''),
    match: lineText.slice(start, Math.min(matchEnd, start + MOST_CHARACTERS)),
    after: startLine === endLine ? lineText.slice(end, end + MOST_CHARACTERS) : '...',
    tooltip: lineText.slice(Math.max(0, start - MOST_CHARACTERS), start + MOST_CHARACTERS),
  }
}

export function rangeOf({ range: [start, end] }: SearchMatch): SourceSelection {
  return { anchor: { line: start[0], ch: start[1] }, focus: { line: end[0], ch: end[1] } }
}

/**
 * Where a match is in an open document, which may have been edited since its file was searched: the nearest line that
 * still reads the same, or else the nearest that holds the matched text.
 */
export function rangeInText(match: SearchMatch, markdown: string): SourceSelection {
  const { anchor, focus } = rangeOf(match)
  const lines = markdown.split('\n')
  const [firstLine] = match.lineText.split(/\r?\n/)
  const nearest = (isMeant: (line: string) => boolean) =>
    lines
      .flatMap((line, index) => (isMeant(line) ? index : []))
      .sort((a, b) => Math.abs(a - anchor.line) - Math.abs(b - anchor.line))[0]

  const same = nearest((line) => line === firstLine)
  if (same !== undefined) {
    return { anchor: { ...anchor, line: same }, focus: { ...focus, line: focus.line - anchor.line + same } }
  }
  const line = nearest((text) => text.includes(match.matchText))
  if (line === undefined) return { anchor, focus }
  const ch = lines[line]?.indexOf(match.matchText) ?? 0
  return { anchor: { line, ch }, focus: { line, ch: ch + match.matchText.length } }
}

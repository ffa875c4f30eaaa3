import { CLASS_NAMES } from '../../config/classNames'
import type { HardLineBreakToken, SoftLineBreakToken, SourceRange } from '../token'
import { type Drawing, highlightClass } from './drawing'
import { type Child, element } from './element'

/** A line ending inside a paragraph, with the blanks around it, which are not read. */
export function softLineBreak({ range, raw }: SoftLineBreakToken, drawing: Drawing): HTMLElement[] {
  const lineEnd = range.start + raw.indexOf('\n')
  const className = drawing.settings.softNewlineAsSpace
    ? `${CLASS_NAMES.PK_SOFT_LINE_BREAK} ${CLASS_NAMES.PK_SOFT_NEWLINE_AS_SPACE}`
    : CLASS_NAMES.PK_SOFT_LINE_BREAK
  return [
    ...blanks(drawing, range, range.start, lineEnd),
    element('span', className, lineFeed(drawing, lineEnd)),
    ...blanks(drawing, range, lineEnd + 1, range.end),
  ]
}

/** A line ending that the author has marked, by two blanks or a backslash, as one that stays. */
export function hardLineBreak({ range, marker }: HardLineBreakToken, drawing: Drawing): HTMLElement[] {
  const lineEnd = range.start + marker.length
  return [
    element('span', CLASS_NAMES.PK_HARD_LINE_BREAK, [
      element('span', CLASS_NAMES.PK_HARD_LINE_BREAK_SPACE, blanks(drawing, range, range.start, lineEnd)),
      ...lineFeed(drawing, lineEnd),
    ]),
    ...blanks(drawing, range, lineEnd + 1, range.end),
  ]
}

function blanks(drawing: Drawing, range: SourceRange, start: number, end: number): HTMLElement[] {
  return start < end ? [drawing.mark(drawing.markClass(range), start, end)] : []
}

/** A search match in a line feed has no width of its own: an empty element shows it. */
const lineFeed = (drawing: Drawing, offset: number): Child[] => [
  ...matchBands(drawing, { start: offset, end: offset + 1 }),
  '\n',
]

export const matchBands = (drawing: Drawing, range: SourceRange): HTMLElement[] =>
  drawing.matchesIn(range).map(({ active }) => element('span', highlightClass(active)))

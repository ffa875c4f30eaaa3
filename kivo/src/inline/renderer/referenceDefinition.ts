/*
 * Draws a link reference definition by cutting its source, from left to right, into bracket,
 * label, backslashes, destination and title. The offsets count from 0, so the token has to begin
 * its block.
 */
import { CLASS_NAMES } from '../../config/classNames'
import type { ReferenceDefinitionToken } from '../token'
import type { Drawing } from './drawing'
import { element, withoutSpellcheck } from './element'
import { backslashRun } from './prose'

/** `[label]: destination "title"`. All of it stays in sight: it is shown nowhere else. */
export function referenceDefinition(token: ReferenceDefinitionToken, drawing: Drawing): HTMLElement[] {
  const { range, raw, leftBracket, label, backlash, title, titleMarker, rightTitleSpace } = token
  const labelEnd = leftBracket.length + label.length
  const markStart = labelEnd + backlash.length
  // The title is found from the end, past the blanks and the closing quote. In a raw text of 10
  // characters that ends in "t" between quotes, titleEnd is 9 and titleStart 8.
  const titleEnd = raw.length - rightTitleSpace.length - (titleMarker ? 1 : 0)
  const titleStart = titleEnd - title.length
  const part = (className: string, start: number, end: number): HTMLElement =>
    withoutSpellcheck(element('span', className, drawing.source(start, end)))
  return [
    part(CLASS_NAMES.PK_REFERENCE_MARKER, 0, leftBracket.length),
    part(CLASS_NAMES.PK_REFERENCE_LABEL, leftBracket.length, labelEnd),
    ...backslashRun(drawing, CLASS_NAMES.PK_GRAY, { start: labelEnd, end: markStart }),
    part(CLASS_NAMES.PK_REFERENCE_MARKER, markStart, titleStart),
    element('span', CLASS_NAMES.PK_REFERENCE_TITLE, drawing.source(titleStart, titleEnd)),
    part(CLASS_NAMES.PK_REFERENCE_MARKER, titleEnd, range.end),
  ]
}

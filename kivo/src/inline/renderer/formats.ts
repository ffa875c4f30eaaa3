/*
 * Draws tokens that consist of a text between two marks. The exported functions work out where the
 * content lies in the token's range, build the element for it and leave the marks to `between`.
 * The ranges adjoin without gap or overlap, so each character of the source is drawn once.
 */
import { CLASS_NAMES } from '../../config/classNames'
import { INLINE_FORMATS } from '../../config/inlineFormats'
import type { FormatToken, InlineCodeToken, MarkedLeafToken, SourceRange } from '../token'
import type { Drawing } from './drawing'
import { type Child, element, withoutSpellcheck } from './element'
import { backslashRun } from './prose'

/** Text between two marks, shown as an element with the marks beside it. */
function between(
  drawing: Drawing,
  range: SourceRange,
  content: SourceRange,
  shown: HTMLElement,
): HTMLElement[] {
  // Taken from the whole token, so both marks show or hide together.
  const markClass = drawing.markClass(range)
  return [
    drawing.mark(markClass, range.start, content.start),
    shown,
    drawing.mark(markClass, content.end, range.end),
  ]
}

export function formatted(
  { type, range, marker, backlash }: FormatToken,
  drawing: Drawing,
  children: Child[],
): HTMLElement[] {
  // The caller draws `children`; the backslashes that end the content are added here, with the
  // class of the marks. For `**a\**` at 0 to 6, the content is 2 to 4 and the backslash 3 to 4.
  const content = { start: range.start + marker.length, end: range.end - marker.length }
  const backslashes = { start: content.end - backlash.length, end: content.end }
  const ending = backlash ? backslashRun(drawing, drawing.markClass(range), backslashes) : []
  const shown = element(INLINE_FORMATS[type].elements[0], CLASS_NAMES.PK_INLINE_RULE, [
    ...children,
    ...ending,
  ])
  return between(drawing, range, content, shown)
}

export function inlineDiff({ range, marker }: MarkedLeafToken, drawing: Drawing): HTMLElement[] {
  const content = { start: range.start + 2, end: range.end - 2 }
  // Only the second character of the marker decides: anything but a plus is drawn as a deletion.
  const [tagName, kind] = marker[1] === '+' ? ['ins', 'addition'] : ['del', 'deletion']
  const className = `${CLASS_NAMES.PK_INLINE_RULE} pk-inline-diff-${kind}`
  return between(
    drawing,
    range,
    content,
    element(tagName, className, drawing.source(content.start, content.end)),
  )
}

export function superSubScript({ range, marker }: MarkedLeafToken, drawing: Drawing): HTMLElement[] {
  const content = { start: range.start + 1, end: range.end - 1 }
  const script = element(
    marker === '^' ? 'sup' : 'sub',
    CLASS_NAMES.PK_INLINE_RULE,
    drawing.source(content.start, content.end),
  )
  return between(drawing, range, content, withoutSpellcheck(script))
}

export function inlineCode({ raw, range, contentRange }: InlineCodeToken, drawing: Drawing): HTMLElement[] {
  const { start, end } = contentRange
  // Line feeds stay as they are while the caret or a match touches the code.
  const isAsWritten = drawing.isRevealed(range) || !raw.includes('\n')
  const content = isAsWritten ? drawing.source(start, end) : codeOnOneLine(drawing, start, end)
  const code = withoutSpellcheck(element('code', CLASS_NAMES.PK_INLINE_RULE, content))
  return between(drawing, range, contentRange, code)
}

/** In code, a line feed stands for a blank. */
function codeOnOneLine(drawing: Drawing, start: number, end: number): Child[] {
  const content: Child[] = []
  let position = start
  for (const { index } of drawing.settings.text.slice(start, end).matchAll(/\n/g)) {
    // `index` counts from the start of the slice. With `a`, a line feed and `b` from 10 on, the
    // line feed is at 11 and the next piece starts at 12. It keeps its character, in a span of its
    // own.
    const lineEnd = start + index
    content.push(...drawing.source(position, lineEnd))
    position = lineEnd + 1
    content.push(element('span', CLASS_NAMES.PK_SOFT_NEWLINE_AS_SPACE, drawing.source(lineEnd, position)))
  }
  return [...content, ...drawing.source(position, end)]
}

export function footnoteIdentifier({ range, content }: MarkedLeafToken, drawing: Drawing): HTMLElement[] {
  // Two characters lead and one closes: `[^1]` at 0 to 4 has its label at 2 to 3. Here the marks
  // go inside the `sup`.
  const label = { start: range.start + 2, end: range.end - 1 }
  const link = withoutSpellcheck(element('a', '', drawing.source(label.start, label.end)))
  const className = `${CLASS_NAMES.PK_INLINE_FOOTNOTE_IDENTIFIER} ${CLASS_NAMES.PK_INLINE_RULE}`
  const reference = element('sup', className, between(drawing, range, label, link))
  reference.id = `noteref-${content}`
  return [reference]
}

import type { Format } from '../../block/content/formattedText'
import { changedText, type EditedText, edited, placeAfter, type TextChange } from '../../utils/textChange'
import {
  COLOR_SPAN_CLOSE_TAG,
  type ColorStyle,
  colorSpanOpenTag,
  isColorStyleEmpty,
  parseColorStyle,
} from '../colorStyle'
import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { type FormattedText, partFormats, withText } from './cutFormats'
import { formattablePart, holderOf, overlap, rangeOf, readsAlike, withOwnMarks } from './tokenRanges'

/** The colour of the text, or of what is behind it. */
export type ColorFormat = 'color' | 'bg_color'

type ColorProperty = keyof ColorStyle

const NO_STYLE: ColorStyle = { color: null, backgroundColor: null }

/** What is coloured by a tag that sets nothing but a colour; null for every other token. */
export const colorOfSpan = (token: InlineToken): ColorStyle | null =>
  token.type === 'html_tag' && token.tag === 'span' && token.closeTag !== undefined
    ? parseColorStyle(token.attrs.style)
    : null

export function formatColor(content: Format, type: ColorFormat, value: string | null): void {
  const cursor = content.getCursor()
  const selected = cursor && formattablePart(content.parse(), rangeOf(cursor))
  if (!selected || selected.start === selected.end) return
  const property = type === 'color' ? 'color' : 'backgroundColor'
  const colored = recolor(content, selected, property, value?.toLowerCase() ?? null)
  if (!colored) return
  content.take(colored)
  content.setCursor(colored.start, colored.end, true)
}

/**
 * The text with the selection in that colour; the selection gives up a colour that all of it has already. Null where tags
 * would be text, as behind a backslash, or change what marks beside them mean.
 */
export function recolor(
  source: FormattedText,
  range: SourceRange,
  property: ColorProperty,
  value: string | null,
): EditedText | null {
  const selected = withOwnMarks(source.parse(), range)
  const parting = partFormats(source, selected)
  const parted = withText(source, changedText(source.text, parting))
  const [start, end] = [placeAfter(parting, selected.start), placeAfter(parting, selected.end, true)]
  const colored = recolorWhole(parted, { start, end }, property, value)
  return colored && { ...colored, steps: [parting, ...colored.steps] }
}

/** The same for a selection that cuts no formats. */
function recolorWhole(
  source: FormattedText,
  selected: SourceRange,
  property: ColorProperty,
  value: string | null,
): EditedText | null {
  const tokens = source.parse()
  const present = fieldAround(tokens, selected)
  const isTakenAway = [...piecesOf(present, selected)].every(
    ({ style, isSelected }) => !isSelected || (style[property] ?? present.inherited[property]) === value,
  )
  const color = isTakenAway ? null : value
  const field = fieldAround(tokens, selected, color === null ? property : undefined)

  const pieces = joined(piecesOf(field, selected))
  const changes: TextChange[] = []
  let [position, closeTag] = [field.start, '']
  for (const { isSelected, style, start, end } of pieces) {
    const own = isSelected ? { ...style, [property]: color } : style
    const isBare = isColorStyleEmpty(own)
    changes.push({ start: position, end: start, insert: closeTag + (isBare ? '' : colorSpanOpenTag(own)) })
    if (isSelected) changes.push(...withoutColor(field.tokens, { start, end }, property))
    ;[position, closeTag] = [end, isBare ? '' : COLOR_SPAN_CLOSE_TAG]
  }
  changes.push({ start: position, end: field.end, insert: closeTag })
  const colored = pieces.filter(({ isSelected }) => isSelected)
  const recolored = {
    ...edited(source, changes, placeAfter(changes, colored[0]?.start ?? selected.start)),
    end: placeAfter(changes, colored.at(-1)?.end ?? selected.end, true),
  }
  return readsAlike(source.parse(recolored.text), tokens) ? recolored : null
}

/** Neighbouring tokens of which some are to change their colour. */
interface Field extends SourceRange {
  readonly tokens: readonly InlineToken[]
  /** What the tags around the field colour. */
  readonly inherited: ColorStyle
}

/**
 * The smallest field that holds the selection: the text in some other format, or all of it. To take a colour away, the
 * field has to hold the tag that gives it.
 */
function fieldAround(tokens: readonly InlineToken[], selected: SourceRange, removed?: ColorProperty): Field {
  let field = { tokens, inherited: NO_STYLE }
  let style = NO_STYLE
  for (let holder = holderOf(tokens, selected); holder; holder = holderOf(holder.children, selected)) {
    const color = colorOfSpan(holder)
    if (removed && color?.[removed]) break
    if (color) style = mixed(style, color)
    else field = { tokens: holder.children, inherited: style }
  }
  const [first, last] = [field.tokens[0], field.tokens.at(-1)]
  return { ...field, start: first?.range.start ?? 0, end: last?.range.end ?? 0 }
}

const mixed = (outer: ColorStyle, inner: ColorStyle): ColorStyle => ({
  color: inner.color ?? outer.color,
  backgroundColor: inner.backgroundColor ?? outer.backgroundColor,
})

/** A stretch of one colour, wholly inside or outside the selection. */
interface Piece extends SourceRange {
  readonly style: ColorStyle
  /** The tag that colours it. */
  readonly span: InlineToken | null
  readonly isSelected: boolean
}

/** Takes a field apart: text is cut where the selection ends, everything else goes with the selection as a whole. */
function* piecesOf(
  { tokens }: Pick<Field, 'tokens'>,
  selected: SourceRange,
  style = NO_STYLE,
  span: InlineToken | null = null,
): Generator<Piece> {
  for (const token of tokens) {
    const { start, end } = token.range
    // A backslash goes with the character that it escapes.
    const inside = overlap(token.type === 'backlash' ? { start: end, end: end + 1 } : token.range, selected)
    const color = inside && colorOfSpan(token)
    if (color && 'children' in token) {
      yield* piecesOf({ tokens: token.children }, selected, mixed(style, color), token)
    } else if (!inside || token.type !== 'text') {
      yield { start, end, style, span, isSelected: inside !== null }
    } else {
      if (start < inside.start) yield { start, end: inside.start, style, span, isSelected: false }
      yield { ...inside, style, span, isSelected: true }
      if (inside.end < end) yield { start: inside.end, end, style, span, isSelected: false }
    }
  }
}

/** The pieces, with neighbours in one that are coloured by the same tag and change in the same way. */
function joined(pieces: Iterable<Piece>): Piece[] {
  const all: Piece[] = []
  for (const piece of pieces) {
    const last = all.at(-1)
    if (last?.span === piece.span && last.isSelected === piece.isSelected)
      all.splice(-1, 1, { ...last, end: piece.end })
    else all.push(piece)
  }
  return all
}

/** What takes that colour out of all tags in a range. */
function withoutColor(
  tokens: readonly InlineToken[],
  { start, end }: SourceRange,
  property: ColorProperty,
): readonly TextChange[] {
  const changes: TextChange[] = []
  for (const { token, exiting } of tokenEvents(tokens)) {
    const color = token.range.start >= start && token.range.end <= end && colorOfSpan(token)
    if (!color || token.type !== 'html_tag' || !color[property]) continue
    const rest = { ...color, [property]: null }
    const isBare = isColorStyleEmpty(rest)
    const { range, openTag, closeTag = '' } = token
    const opening = { start: range.start, end: range.start + openTag.length }
    if (!exiting) changes.push({ ...opening, insert: isBare ? '' : colorSpanOpenTag(rest) })
    else if (isBare) changes.push({ start: range.end - closeTag.length, end: range.end, insert: '' })
  }
  return changes
}

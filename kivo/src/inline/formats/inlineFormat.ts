import type { FormatType } from '../../config/actions'
import { changedText, type EditedText, placeAfter } from '../../utils/textChange'
import { tokenEvents } from '../projections'
import { type InlineToken, isImageToken, type SourceRange } from '../token'
import { switchedAtCaret } from './caretFormat'
import { type FormattedText, partFormats, withText } from './cutFormats'
import { formatsInRange, isOfType, textSelected } from './formatsInRange'
import { isRead, readablyMarked, withMarks } from './markedText'
import { marksFor } from './markerPairs'
import { formattablePart, isTouching, overlap, readsAlike, touchedBy, widenToTokens } from './tokenRanges'
import { type ReadText, withoutFormats } from './unmarkedText'

/** The text with the format switched on or off; null where it can take none. */
export function toggled(source: FormattedText, selected: SourceRange, type: FormatType): EditedText | null {
  const { formats, neighbors, tokens } = formatsInRange(source, selected)
  const read = { text: source.text, tokens }
  if (type === 'clear') return withoutFormats(read, selected, neighbors)
  if (type === 'image' && holdsPicture(tokens, selected)) return null
  const { start: caret } = selected
  const switched =
    caret === selected.end && type !== 'link' && type !== 'image'
      ? switchedAtCaret(source, caret, type)
      : null
  if (switched) return switched
  const isPresent = (token: InlineToken): boolean =>
    isOfType(token, type) && !(type === 'image' && isBeside(selected, token))
  const present = formats.filter(isPresent)
  if (present.length > 0) return withoutFormats(read, selected, present)
  const ofType = neighbors.filter(isPresent)
  return withFormat(source, read, textSelected(read, selected), type, ofType)
}

/** Whether there is only a caret, right before or behind a picture: the next one may come there. */
const isBeside = ({ start, end }: SourceRange, { range }: InlineToken): boolean =>
  start === end && (start === range.start || start === range.end)

/** Whether a picture is selected. As a part of another one's description it would be gone. */
const holdsPicture = (tokens: readonly InlineToken[], { start, end }: SourceRange): boolean =>
  [...tokenEvents(touchedBy(tokens, { start, end }))].some(
    ({ token }) =>
      (isImageToken(token) || token.type === 'reference_image') &&
      start <= token.range.start &&
      token.range.end <= end,
  )

/** A caret overlaps what it touches. */
const overlaps = (range: SourceRange, selected: SourceRange): boolean =>
  selected.start === selected.end || (range.start < selected.end && range.end > selected.start)

/**
 * Formats the selected text, together with what has the format already and goes on with it. Null where the text can take
 * no format.
 */
function withFormat(
  source: FormattedText,
  read: ReadText,
  selected: SourceRange,
  type: Exclude<FormatType, 'clear'>,
  neighbors: readonly InlineToken[],
): EditedText | null {
  const isAddressed = type === 'link' || type === 'image'
  const removed = neighbors.filter(({ range }) =>
    isAddressed ? overlaps(range, selected) : isTouching(range, selected),
  )
  const joined = isAddressed ? [] : removed
  const joint = {
    start: Math.min(selected.start, ...joined.map(({ range }) => range.start)),
    end: Math.max(selected.end, ...joined.map(({ range }) => range.end)),
  }
  const whole = withoutFormats(read, joint, removed)
  const isVerbatim = type === 'inline_code' || type === 'inline_math'
  const parting = isAddressed || isVerbatim ? [] : partFormats(withText(source, whole.text), whole)
  const text = changedText(whole.text, parting)
  const steps = [...whole.steps, parting]
  const placed = ({ start, end }: SourceRange): SourceRange => ({
    start: placeAfter(parting, start),
    end: placeAfter(parting, end, true),
  })
  const bare = placed(withoutFormats(read, selected, removed))
  const tokens = source.parse(text)
  const formattable = formattablePart(tokens, placed(whole))
  if (!formattable) return null

  const widened = widenToTokens(tokens, formattable)
  if (isAddressed) {
    const linked = withMarks(text, widened, marksFor(type)[0])
    const isText = widened.start < widened.end
    if (isText && !isRead(source, { text, tokens }, linked, type)) return null
    // Between the parentheses, where the address goes.
    const address = linked.end + 2
    return { text: linked.text, start: address, end: address, steps: [...steps, ...linked.steps] }
  }
  // Without the marks that go, those of another format can mean something else.
  const isChanged = removed.length > 0 && !readsAlike(tokens, read.tokens)
  if (isChanged && !isVerbatim) return null
  const marked =
    widened.start < widened.end
      ? readablyMarked(source, { text, tokens }, widened, type)
      : withMarks(text, widened, marksFor(type)[0])
  // Blanks, a comma by itself or a letter before a digit can often not be marked.
  if (!marked) return null
  const shift = marked.start - marked.part.start
  // A caret in code selects nothing: the next letter would replace the code.
  const caret = Math.max(marked.part.start, Math.min(bare.start, marked.part.end))
  const kept = selected.start === selected.end ? { start: caret, end: caret } : null
  const { start, end } = kept ?? ((joined.length > 0 && overlap(bare, marked.part)) || marked.part)
  return { text: marked.text, start: start + shift, end: end + shift, steps: [...steps, ...marked.steps] }
}

import type { EditedText, TextChange } from '../../utils/textChange'
import { refillFormat, typeBehindHalf, typeBehindMark, typeBlankOver } from '../formatting/typedFormats'
import { withoutLostMarks } from '../keys/deletion'
import { completeTyping, type TypedText } from '../writing/autoPair'
import type { Format } from './formattedText'

/** An input in a text with formats, as the browser has carried it out. */
export interface WrittenInput extends Pick<InputEvent, 'inputType' | 'data'> {
  readonly shown: EditedText
  /** What has come into the text; null if anything has gone from it. */
  readonly inserted: TextChange | null
}

/** Where an input makes something else of the text than it says: the first rule that returns a text. Each begins with its condition. */
const INPUT_RULES = [
  // First, since it is meant for the very next input after a deletion, and forgets that with any other.
  refillFormat,
  // These keep formats that would be undone, before marks that would be read otherwise can bring their closers.
  typeBehindMark,
  typeBehindHalf,
  writeBesideMarks,
  typeBlankOver,
] as const

/** What an input makes of the text: what it says, with the closers that come and go with it, unless a rule knows better. */
export function textAfter(content: Format, input: WrittenInput): TypedText {
  for (const rule of INPUT_RULES) {
    const text = rule(content, input)
    if (text) return text
  }
  const { inputType, shown } = input
  const isDeletion = inputType.startsWith('delete') && shown.text !== content.text
  const left = isDeletion ? withoutLostMarks(content, shown, inputType) : shown
  return completeTyping(content, input, left, content.parse())
}

function writeBesideMarks(content: Format, { inserted }: WrittenInput): EditedText | null {
  return inserted && content.besideMarks(inserted)
}

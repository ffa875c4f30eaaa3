import { withoutHardBreak } from '../../inline/oneLine'
import type { BlockState } from '../../state/blockState'
import { blankEnd } from '../../utils/markdown/blanks'
import { lineBounds } from '../../utils/range'
import type { TextChange } from '../../utils/textChange'
import type { Format } from '../content/formattedText'

/** Where a text begins below its empty lines. Blanks before its first line would make code of that. */
const startOf = (text: string): number => /^(?:[ \t]*\n)+[ \t]*/.exec(text)?.[0].length ?? 0

/** Where the last line ends that is not empty, without the mark at its end that breaks it. */
function endOf(text: string): number {
  const lineEnd = text.indexOf('\n', blankEnd(text))
  if (lineEnd < 0) return text.length
  return withoutHardBreak(text.slice(0, lineEnd)).length || lineEnd
}

/** A text without the empty lines at its end, and without the mark of a line break that would have no line below it. */
export const withoutEmptyEnd = (text: string): string => text.slice(0, endOf(text))

export const hasEmptyEnds = (state: BlockState): boolean =>
  (state.name === 'paragraph' || state.name === 'setext-heading') &&
  (startOf(state.text) > 0 || endOf(state.text) < state.text.length)

/** Whether the caret is in an empty line of a text that has others. */
export function isOnEmptyLine(content: Format): boolean {
  const { text } = content
  const [start, end] = lineBounds(text, content.getCursor()?.end.offset ?? 0)
  return end - start < text.length && !text.slice(start, end).trim()
}

/** Takes away empty lines at the ends of a text, which are not saved, as soon as nobody is about to write there. */
export function dropEmptyEnds(content: Format): void {
  const { text, kivo, block } = content
  if (!text.trim() || !hasEmptyEnds(block.getState())) return
  const { anchor, focus } = kivo.editor.selection.getTextSelection() ?? {}
  const places = [anchor, focus].flatMap((end) => (end?.block === content ? end.offset : []))
  const [start, end] = [startOf(text), endOf(text)]
  const changes: TextChange[] = []
  if (places.every((place) => place >= start)) changes.push({ start: 0, end: start, insert: '' })
  if (places.every((place) => place <= text.indexOf('\n', end)))
    changes.push({ start: end, end: text.length, insert: '' })
  content.editBeside(changes)
}

import { parseFenceLine } from '../fence'
import { isBlank } from './blanks'

const OURS = /^<{7}(?: |$)/
const END = /^>{7}(?: |$)/

/** Whether a text has a line with which git begins or ends the versions that it could not merge. */
export const holdsConflict = (text: string): boolean => /^(?:<{7}|>{7})(?: |$)/m.test(text)

/** The text with a backslash before such lines. */
export const withoutConflict = (text: string): string => text.replace(/^(?:<{7}|>{7})(?= |$)/gm, '\\$&')

/** The last line of those that are removed when conflicts are solved. */
export const lastConflictMark = (text: string): string | undefined =>
  text.match(/^(?:[<|>]{7}(?: .*)?|={7})$/gm)?.at(-1)

/**
 * Finds the texts that hold merge conflicts, by their first and last rows. The versions may be parts of the blocks around them, so a
 * text goes on to the next line that stands below a blank one and is not set in.
 */
export function conflictsIn(source: string, lines: readonly string[]): ReadonlyMap<number, number> {
  const texts = new Map<number, number>()
  if (!holdsConflict(source)) return texts
  const lastEnd = lines.findLastIndex((line) => END.test(line))
  let first = lines.findIndex((line) => !isBlank(line))
  let last = first
  /** That of code at the margin. A mark there would end any other, which stands in an item or a box. */
  let fence = ''
  let [isOpen, isConflict] = [false, false]
  /** Where the text with the last "=======" begins: the version above it may have been solved and saved. */
  let theirs: number | undefined
  for (const [row, line] of lines.entries()) {
    if (isBlank(line)) continue
    if (last < row - 1 && !isOpen && !fence && /^\S/.test(line)) {
      if (isConflict) texts.set(first, last)
      ;[first, isConflict] = [row, false]
    }
    last = row
    const mark = fence || /^[`~]/.test(line) ? parseFenceLine(line) : null
    if (mark) {
      const marks = mark.fenceChar.repeat(mark.fenceLength)
      if (!fence) fence = marks
      else if (marks.startsWith(fence) && isBlank(mark.info)) fence = ''
    } else if ((isOpen || !fence) && holdsConflict(line)) {
      if (!isOpen && END.test(line)) first = theirs ?? first
      isOpen = row < lastEnd && OURS.test(line)
      isConflict = true
      theirs = undefined
    } else if (!fence && line === '=======') theirs = first
  }
  if (isConflict) texts.set(first, last)
  return texts
}

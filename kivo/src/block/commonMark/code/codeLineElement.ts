import { countBefore } from '@quirelle/primitives'
import { CLASS_NAMES } from '../../../config/classNames'
import type { SearchHighlight } from '../../../engine'
import { element } from '../../../inline/renderer/element'
import { withMarksApart } from '../../../inline/renderer/manyAccents'
import type { CodeRun } from '../../../utils/highlight/codeLines'

/** Draws a line of code. `start` is where it begins in the text that the search has marked. */
export function codeLineElement(
  text: string,
  runs: readonly CodeRun[],
  start: number,
  highlights: readonly SearchHighlight[],
): HTMLElement {
  const line = element('span', 'pk-code-line')
  let around: HTMLElement[] = []
  let offset = 0
  for (const { length, classes } of markMatches(runs, start, highlights)) {
    const names = classes ? classes.split('\n') : []
    const shared = names.findIndex((name, depth) => around[depth]?.className !== name)
    around = around.slice(0, shared < 0 ? names.length : shared)
    for (const name of names.slice(around.length)) {
      const coloured = element('span', name)
      ;(around.at(-1) ?? line).append(coloured)
      around.push(coloured)
    }
    ;(around.at(-1) ?? line).append(...withMarksApart(text.slice(offset, offset + length)))
    offset += length
  }
  return line
}

/** Cuts the runs at the ends of the matches, and puts the matched ones into an extra element. */
function markMatches(
  runs: readonly CodeRun[],
  start: number,
  highlights: readonly SearchHighlight[],
): readonly CodeRun[] {
  if (highlights.length === 0) return runs
  const marked: CodeRun[] = []
  let offset = start
  for (const { length, classes } of runs) {
    const end = offset + length
    // There may be as many thousands of matches as lines.
    const first = countBefore(highlights, (match) => match.end <= offset)
    const last = countBefore(highlights, (match) => match.start < end)
    for (const match of highlights.slice(first, last)) {
      if (match.start > offset) marked.push({ length: match.start - offset, classes })
      const from = Math.max(match.start, offset)
      const to = Math.min(match.end, end)
      const mark = match.active ? CLASS_NAMES.PK_HIGHLIGHT : CLASS_NAMES.PK_SELECTION
      marked.push({ length: to - from, classes: classes ? `${mark}\n${classes}` : mark })
      offset = to
    }
    if (offset < end) marked.push({ length: end - offset, classes })
    offset = end
  }
  return marked
}

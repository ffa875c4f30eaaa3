import type { Parent } from '../block/base/parent'
import { type BlockState, childrenOf } from '../state/blockState'
import { recordChanges } from '../state/recordChanges'
import { conflictMarksIn, isConflictMark } from '../utils/markdown/conflictMarks'

type Records = readonly BlockState[]

/** A quick look, as texts may be long. */
const MAY_HOLD_MARK = /(?:^|\n)[<=>]{7}/

/** A text is looked at once when it comes, and not again when it goes. */
const marksOfTexts = new WeakMap<BlockState, string>()

function marksIn(record: BlockState | undefined): string {
  if (!record) return ''
  if (!('text' in record)) return childrenOf(record).map(marksIn).join('')
  const { text } = record
  const marks = marksOfTexts.get(record) ?? (MAY_HOLD_MARK.test(text) ? linesWithMarks(text).join('\n') : '')
  marksOfTexts.set(record, marks)
  return marks
}

const linesWithMarks = (text: string): readonly string[] => text.split('\n').filter(isConflictMark)

/** Whether an edit has taken, added or moved lines with which git marks a merge conflict. */
export const mayPartConflict = (before: Records, after: Records): boolean =>
  [...recordChanges(before, after)].some(({ before: old, after: state }) =>
    old && state && 'children' in old && 'children' in state
      ? mayPartConflict(old.children, state.children)
      : marksIn(old) !== marksIn(state),
  )

/**
 * As long as a conflict is whole, its marks are text wherever they stand. What is left of one that is being solved would be read as
 * a heading or as quotes, so that it gets a backslash.
 */
export function keepMarksAsText(root: Parent): void {
  const marks = [...root.descendants()].flatMap((content) => {
    if (!content.isContent() || !MAY_HOLD_MARK.test(content.text)) return []
    let start = 0
    return content.text.split('\n').flatMap((line) => {
      const mark = { content, line, start }
      start += line.length + 1
      return isConflictMark(line) ? mark : []
    })
  })
  // In a list or a quote, they do not stand where git writes them.
  const whole = conflictMarksIn(marks.map(({ content, line }) => (content.path.length === 2 ? line : '')))
  // From the last to the first, so that those before it stay in their places.
  for (const [row, { content, line, start }] of [...marks.entries()].reverse()) {
    const isText = line.startsWith('>') || (line.startsWith('=') && start > 0)
    if (isText && !whole.has(row) && content.blockName === 'paragraph.content')
      content.editBeside([{ start, end: start, insert: '\\' }])
  }
}

import type { Parent } from '../block/base/parent'
import { type BlockState, childrenOf } from '../state/blockState'
import { recordChanges } from '../state/recordChanges'
import { conflictMarksIn, isConflictMark } from '../utils/markdown/conflictMarks'

type Records = readonly BlockState[]

const MARKS = ['<<<<<<<', '=======', '>>>>>>>']

const marksIn = (record: BlockState | undefined): readonly string[] => {
  if (!record) return []
  if (!('text' in record)) return childrenOf(record).flatMap(marksIn)
  const { text } = record
  return MARKS.some((mark) => text.includes(mark)) ? text.split('\n').filter(isConflictMark) : []
}

/** Whether an edit has taken, added or moved lines with which git marks a merge conflict. */
export const mayPartConflict = (before: Records, after: Records): boolean =>
  [...recordChanges(before, after)].some(({ before: old, after: state }) =>
    old && state && 'children' in old && 'children' in state
      ? mayPartConflict(old.children, state.children)
      : marksIn(old).join('\n') !== marksIn(state).join('\n'),
  )

/**
 * As long as a conflict is whole, its marks are text wherever they stand. What is left of one that is being solved would be read as
 * a heading or as quotes, so that it gets a backslash.
 */
export function keepMarksAsText(root: Parent): void {
  const marks = [...root.descendants()].flatMap((content) => {
    if (!content.isContent() || !MARKS.some((mark) => content.text.includes(mark))) return []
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

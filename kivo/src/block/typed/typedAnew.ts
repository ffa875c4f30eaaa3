/*
 * Drops a mark typed a second time at the start of an item or quote that has kept its own, instead
 * of nesting another block there. `typedBlock` reads the text like any typed line, the result is
 * compared with the holder, and only a match is taken out. All checks come before the first edit.
 */
import { Block } from '../base/block'
import { isListItem, isQuote } from '../base/nodeKinds'
import type { Format } from '../content/formattedText'
import { TaskListItem } from '../gfm/taskListItem'
import { rememberDivided } from '../writing/takenBack'
import { endTyping, expectAnew, isTypedAnew } from '../writing/writing'
import { TASK_MARKER, typedBlock } from './typedBlock'
import { areMarkedAlike } from './typedMarks'
import { isNumberOf } from './typedNumber'

/**
 * Who deletes all of a text and types it anew may type the mark of its item or quote, too, which has stayed. True when that is
 * what stands there.
 */
export function takeMarkTypedAnew(content: Format): boolean {
  const { block, text, kivo } = content
  const holder = block.parent
  if (!(holder instanceof Block) || !block.isFirstChild() || !isTypedAnew(content)) return false
  const typed = typedBlock(text, 0, { host: block.getState(), isInItem: isListItem(holder) }, kivo.options)
  // Nothing may stand behind the mark: "- " has its text start at 2, which is its whole length,
  // while "- a" is one longer.
  if (!typed || typed.start !== text.length) return false
  const [, tick] = (holder instanceof TaskListItem && TASK_MARKER.exec(text)) || []
  const { mark = '' } = typed
  // "[ ] " counts as well, since the blank it captures is a non-empty string; further down it
  // unticks the task.
  const isOfHolder = isQuote(holder)
    ? mark === '>'
    : Boolean(tick) ||
      (isListItem(holder) && areMarkedAlike(holder, mark, kivo.options) && isNumberOf(holder, typed.state))
  if (!isOfHolder) return false
  const typedText = { name: 'paragraph', text: text.slice(0, -1) } as const
  kivo.editor.transactions.thenConvert(() => {
    if (tick && holder instanceof TaskListItem) holder.checked = tick !== ' '
    content.edit({ start: 0, end: text.length, insert: '' })
    content.setCursor(0, 0, true)
    endTyping(content)
    rememberDivided(content, [block], typedText, typedText.text.length)
    expectAnew(content, holder instanceof TaskListItem && !tick)
  })
  return true
}

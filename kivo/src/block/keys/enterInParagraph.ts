import { formatsAround } from '../../inline/formats/cutFormats'
import { rangeOf } from '../../inline/formats/tokenRanges'
import { withoutBreakMark } from '../../inline/oneLine'
import { emptyStates } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { matchGithubAlertMarker } from '../../utils/githubAlert'
import { textChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import { isListBlock } from '../base/listBlock'
import { isListItem, isQuote } from '../base/nodeKinds'
import { BlockQuote } from '../commonMark/blockQuote'
import { leaveList, leaveQuote, startItem } from '../commonMark/levelMoves'
import { newItem } from '../commonMark/listItemMoves'
import { recordBelow } from '../commonMark/listRecords'
import { Format } from '../content/formattedText'
import type { ParagraphContent } from '../content/paragraphContent'
import { convertGithubAlert } from '../gfm/githubAlertConversion'
import { moveTick } from '../gfm/taskListItem'
import { beginsFormula, blockInLastLine, blockOnEnter, endsInWholeBlock } from '../typed/blockOnEnter'
import { convertToTask } from '../typed/taskShortcut'
import { paragraphBelow } from '../typed/textBelow'
import { dateWith } from '../typed/typedDate'
import { markOf } from '../typed/typedMarks'
import { addRow } from '../typed/typedRows'
import { isEmptyLine } from '../writing/offeredLine'
import { caretIn, rememberSplit, waitBelow } from '../writing/takenBack'
import { isKeptAsText } from '../writing/writing'
import { withoutEmptyEnd } from './emptyEnds'
import { insertSoftBreak } from './lineBreaks'

/** What Enter makes of a line that says more than its words: the first that takes it. */
const MEANINGS = [openAlert, endQuote, addRow, makeRule, openBlock, breakFormula, endDate] as const

export function enterInParagraph(content: ParagraphContent, event: KeyboardEvent): void {
  if (!isKeptAsText(content) && MEANINGS.some((take) => take(content, event))) return
  const { block } = content
  const { parent } = block
  const isEmpty = isEmptyLine(content)
  if (isListItem(parent) && block.isOnlyChild() && !isInBox(content)) {
    takeEnter(content, event)
    if (isEmpty) {
      leaveList(block, parent, (list) => recordBelow(list, list.offset(parent)))
      content.setCursor(0, 0, true)
    } else {
      splitItem(content, parent)
    }
  } else if (isListItem(parent) && isEmpty) {
    takeEnter(content, event)
    startItem(block, parent).firstContentInDescendant()?.setCursor(0, 0, true)
  } else if (isQuote(parent) && isEmpty) {
    takeEnter(content, event)
    leaveQuote(block, parent)
    content.setCursor(0, 0, true)
  } else {
    content.split(event)
  }
}

/** Whether a line further down ends a box of another program. A new item would take that line along. */
const isInBox = (content: ParagraphContent): boolean =>
  /\n[ \t]*:{3,}[ \t]*(?:\n|$)/.test(content.text.slice(caretIn(content)))

function takeEnter({ kivo }: ParagraphContent, event: KeyboardEvent): void {
  takeKey(event)
  kivo.editor.history.markInputBoundary('insertParagraph', '\n')
}

const isAtEnd = (content: ParagraphContent): boolean => caretIn(content) === content.text.length

/** "[!NOTE]" as the first line of a quote makes it an alert. */
function openAlert(content: ParagraphContent, event: KeyboardEvent): boolean {
  const type = content.kivo.options.githubAlerts ? matchGithubAlertMarker(content.text) : null
  const quote = content.block.parent
  if (!type || event.shiftKey || !isAtEnd(content) || !content.block.isFirstChild()) return false
  if (!(quote instanceof Block) || quote.blockName !== 'block-quote') return false
  if (!convertGithubAlert(quote, `github-alert ${type}`)) return false
  takeKey(event)
  return true
}

/** The line that ends a quote between fences leads below it. */
function endQuote(content: ParagraphContent, event: KeyboardEvent): boolean {
  const { block, text, kivo } = content
  const { parent: quote } = block
  const isInside = quote instanceof BlockQuote && quote.meta?.style === 'fenced' && quote.length() > 1
  if (!isInside || block.next || !kivo.options.multilineBlockquote || !/^>>>[ \t]*$/.test(text)) return false
  takeEnter(content, event)
  kivo.editor.transactions.thenConvert(() => {
    const below = paragraphBelow(quote)
    block.remove()
    below?.content?.setCursor(0, 0, true)
  })
  return true
}

/** Each mark of "* * *" begins a list while it is typed. Enter behind the last one ends a line that is a rule. */
function makeRule(content: ParagraphContent, event: KeyboardEvent): boolean {
  const { block, text, kivo } = content
  const caret = caretIn(content) ?? 0
  const [mark, tail] = [text.slice(0, caret), text.slice(caret)]
  if (!/^[*-]$/.test(mark)) return false
  let line: Block = block
  let marks = mark
  for (let item = line.parent; isListItem(item) && line.isOnlyChild(); item = line.parent) {
    if (markOf(item)?.mark !== mark || !isListBlock(item.parent) || item.next) break
    marks += ` ${mark}`
    line = item.isOnlyChild() ? item.parent : item
  }
  if (marks.length < '* * *'.length) return false
  takeEnter(content, event)
  kivo.editor.transactions.thenConvert(() => {
    const rule = createBlock(kivo, { name: 'thematic-break', text: marks })
    const { parent: list } = line
    if (isListItem(line) && isListBlock(list)) {
      // The items above it have taken it in.
      list.parent?.insertAfter(rule, list)
      line.remove()
    } else line.replaceWith(rule)
    const below = tail.trim() && createBlock(kivo, { name: 'paragraph', text: tail })
    const paragraph = below ? rule.parent?.insertAfter(below, rule) : paragraphBelow(rule)
    paragraph?.content?.setCursor(0, 0, true)
  })
  return true
}

/** A line such as "```js" or "| a | b |" becomes the block that it opens, also below others of its text. */
function openBlock(content: ParagraphContent, event: KeyboardEvent): boolean {
  const { kivo, block, text } = content
  if (isAtEnd(content) && endsInWholeBlock(text, kivo.options)) return false
  const whole = blockOnEnter(text, kivo.options, caretIn(content))
  const opened = whole ?? (isAtEnd(content) ? blockInLastLine(text, kivo.options) : null)
  // In the words of a comment, it breaks the line.
  if (!opened || (text.startsWith('<!--') && !isAtEnd(content))) return false
  takeEnter(content, event)
  kivo.editor.transactions.thenConvert(() => {
    const above = whole ? '' : withoutBreakMark(text.slice(0, text.lastIndexOf('\n')))
    if (above) block.parent?.insertBefore(createBlock(kivo, { ...emptyStates.paragraph, text: above }), block)
    const made = block.replaceWith(createBlock(kivo, opened.state))
    const target = made.queryBlock(opened.path)
    const { offset = 0 } = opened
    if (target?.isContent()) target.setCursor(offset, offset, true)
  })
  return true
}

/** A formula of several lines goes on with the next one, also before its end is written. */
function breakFormula(content: ParagraphContent, event: KeyboardEvent): boolean {
  const { text } = content
  const cursor = content.getCursor()
  if (!cursor) return false
  const [from, to] = [cursor.start.offset, cursor.end.offset]
  const isOfLines = formatsAround(content.parse(), from).some(
    ({ type, seen: { start, end } }) =>
      type === 'inline_math' && from < end && to <= end && /\n|\\begin\{/.test(text.slice(start, end)),
  )
  const isUnfinished = beginsFormula(text.slice(0, from)) && !text.includes('$$', from)
  if (!isOfLines && !isUnfinished) return false
  insertSoftBreak(content, event)
  return true
}

/** The item ends at the caret, and the next one begins with what follows. */
function splitItem(content: ParagraphContent, item: Block): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const { head: above, tail } = content.textAround(rangeOf(cursor))
  const head = withoutEmptyEnd(above)
  if (!head && tail && cursor.isCollapsed) {
    // The item stays what it is, such as a day of a diary.
    const added = item.parent?.insertBefore(newItem(item, [emptyStates.paragraph]), item)
    const empty = added?.firstContentInDescendant()
    if (empty) rememberSplit(content, '', tail, empty)
    content.setCursor(0, 0, true)
    return
  }
  rememberSplit(content, head, tail)
  content.edit(textChange(content.text, head))
  const next = item.parent?.insertAfter(newItem(item, [{ ...emptyStates.paragraph, text: tail }]), item)
  if (next && tail && !head) moveTick(item, next)
  const below = next?.firstContentInDescendant()
  below?.setCursor(0, 0, true)
  // Behind the box of a task everything is text.
  if (item.blockName === 'task-list-item') return
  // Other signs of a sentence stay words at the start of a line, but a box hardly stands in one.
  if (below instanceof Format && !waitBelow(below, content)) convertToTask(below)
}

/** Below a day that has a line for itself stands its text, and not the next item. */
function endDate(content: ParagraphContent, event: KeyboardEvent): boolean {
  const { kivo } = content
  const date = isAtEnd(content) ? dateWith(content) : null
  // That of an item stays in its list.
  if (!date || date === content.block) return false
  takeEnter(content, event)
  const below = createBlock(kivo, emptyStates.paragraph)
  date.parent?.insertAfter(below, date)
  below.content?.setCursor(0, 0, true)
  return true
}

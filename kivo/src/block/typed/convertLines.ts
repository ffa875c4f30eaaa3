import type { AddedCloser } from '../../selection/types'
import { type BlockState, emptyStates, equalProperties, isAnyListState } from '../../state/blockState'
import { indentationWidth } from '../../utils/indentation'
import { lineBounds } from '../../utils/range'
import { type TextChange, textChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import { isListBlock } from '../base/listBlock'
import { isFirstInTask, isListItem } from '../base/nodeKinds'
import type { Format } from '../content/formattedText'
import { borrowTail, moveTail, offeredLine, tailOf } from '../writing/offeredLine'
import { rememberDivided } from '../writing/takenBack'
import { closersIn, isKeptAsText, isTypedAround, remember } from '../writing/writing'
import { beginsFormula } from './blockOnEnter'
import { beginNextItem } from './nextItem'
import { convertToTask } from './taskShortcut'
import { putTailBelowCode } from './textBelow'
import { takeMarkTypedAnew } from './typedAnew'
import { type TypedBlock, typedBlock } from './typedBlock'
import { rememberLines, takeDate } from './typedDate'
import { completeFrontMatter } from './typedFrontMatter'
import { takeTypedLine } from './typedLine'
import { rememberMargin } from './typedMargin'
import { holdersOf, markOf, rememberMarkAround, type TypedMark } from './typedMarks'
import { takeNextNote } from './typedNote'
import { canBeginItem, isCounted, keepsNumbers } from './typedNumber'

/** An edit of a text, with the block that the line in which it has written begins now. */
interface LineEdit {
  readonly content: Format
  readonly typed: TypedBlock
  /** The text from before; undefined for one that has come from elsewhere. */
  readonly before: string | undefined
  readonly written: TextChange
  readonly caret: number
}

/** What becomes of such a line: the first rule that takes it. Each begins with its condition, and says whether that holds. */
const LINE_RULES = [
  // First, since most edits leave the block as it is.
  staysAsItIs,
  // Second, since the rules below ask what has been written, and in a text from elsewhere nobody has.
  becomesAtOnce,
  // Before the line can wait or become a block: one that was text in spite of its marks does neither.
  staysText,
  // Before it becomes a block: a line that only a deletion has left so may still begin with a word.
  waitsForWord,
  becomesAsTyped,
] as const

/** Turns the block of a text into the one whose syntax the text holds, and divides it at its empty lines. */
export function convertIfNeeded(content: Format, last?: string): void {
  const isEdited = last !== undefined
  if (isEdited && (takeNextNote(content, last) || takeTypedLine(content, last))) return
  // Marks that repeat what is there already would begin another block by themselves.
  if (isEdited && (takeMarkTypedAnew(content) || takeDate(content, last))) return
  if (isEdited && !isInGap(content)) divideAtGaps(content)
  if (!content.outMostBlock) return
  const { text } = content
  const before = isEdited ? withoutClosersOfRule(content, last) : last
  const caret = content.getCursor()?.end.offset ?? text.length
  const written = before === undefined ? BEGINNING : textChange(before, text, caret)
  const typed = blockAt(content, written.start + Math.max(0, written.insert.length - 1))
  if (typed) LINE_RULES.some((take) => take({ content, typed, before, written, caret }))
  else loseSyntax(content, before)
}

const BEGINNING: TextChange = { start: 0, end: 0, insert: '' }

function staysAsItIs({ content, typed }: LineEdit): boolean {
  return isSameBlock(content.block, typed.state) || isUnfinished(content, typed)
}

/** Nobody has written the number or the dash of a text from elsewhere as the marker of an item: there it is a word. */
function becomesAtOnce({ content, typed, before }: LineEdit): boolean {
  return before === undefined && (isAnyListState(typed.state) || convert(content, typed))
}

/**
 * A line break is no mark, and what comes to stand behind the caret was text elsewhere, as when Backspace takes back Enter. What was
 * text before stays text, for whatever reason.
 */
function staysText(edit: LineEdit): boolean {
  const { content, before, written, caret } = edit
  const { start, end, insert } = written
  const isMoved = insert.startsWith('\n') || (insert !== '' && start === end && caret <= start)
  if (isMoved || isSignOfSentence(edit) || isNumberOfText(edit)) {
    // A heading may have lost its marks.
    convertToParagraph(content)
    return true
  }
  return content.block.blockName === 'paragraph' && blockAt(content, start, before) !== null
}

/**
 * Whether a deletion has taken away the words before a sign: that belongs to the same sentence. A letter right before a mark may have
 * been typed there by mistake.
 */
function isSignOfSentence({ content, before = '', written: { start, insert } }: LineEdit): boolean {
  const { text } = content
  const [line] = lineBounds(text, start)
  const { length } = text.slice(line).trimStart()
  const head = before.slice(line, -length)
  if (insert || start > text.length - length || !/[^\s\\#>*+-]/.test(head)) return false
  return /\s$/.test(head) || !isTypedAround(content, start)
}

/**
 * Whether the number at the start of a line is a word, as in a date: those before it are gone, or it has come with others in their
 * place. Only a number that is written by itself is the marker of an item.
 */
function isNumberOfText({ content: { text }, typed, written: { start, end, insert } }: LineEdit): boolean {
  if (!isCounted(typed.state)) return false
  // Somebody writes behind it, or it has come with the line above, or with words behind it.
  if (start >= typed.start) return true
  if (start === end) return start < typed.before.length || start + insert.length > typed.start
  return insert ? start + insert.length > typed.start : !/\S$/.test(text.slice(0, start))
}

/** Where something was deleted, or is written in the middle of a marker, the line may still begin with a word. */
function waitsForWord({ content, typed, written }: LineEdit): boolean {
  const { block } = content
  const isHeadingStill = block.blockName === 'atx-heading' && typed.state.name === 'atx-heading'
  if (isHeadingStill || (written.insert && !isInMarker(content, typed))) return false
  const text = convertToParagraph(content)?.content ?? content
  // Behind the box of a task, all of the line is text.
  if (!isFirstInTask(block) || typed.before) content.kivo.editor.undecidedText.wait(text)
  return true
}

function becomesAsTyped({ content, typed, before = '' }: LineEdit): boolean {
  const { text, block, kivo } = content
  // A heading or a rule changes within the same step: undoing must not lead to one whose text begins with something else.
  const isText = block.blockName === 'paragraph' || block.blockName === 'setext-heading'
  if (!isText || text.length <= before.length) return convert(content, typed, before)
  kivo.editor.transactions.thenConvert(() => {
    // The same edit may have been settled twice.
    if (content.outMostBlock) convert(content, typed, before)
  })
  return true
}

/** The caret has left a line that waited for that. */
export function convertLine(content: Format, line: number): void {
  const typed = blockInLine(content, line)
  if (typed) convert(content, typed)
}

/** The block that such a line begins; null when it stays text. */
export function blockInLine(content: Format, line: number, text = content.text): TypedBlock | null {
  const start = text.split('\n', line).join('\n').length + Math.min(line, 1)
  const typed = blockAt(content, start, text)
  return typed && !isSameBlock(content.block, typed.state) ? typed : null
}

/** The block that a line of a text begins, unless its author has taken that back. */
function blockAt(content: Format, place: number, text = content.text): TypedBlock | null {
  if (beginsFormula(text.slice(0, place))) return null
  const { block, kivo } = content
  const around = { host: block.getState(), isInItem: isListItem(block.parent) }
  const read = (source: string): TypedBlock | null => typedBlock(source, place, around, kivo.options)
  const typed = read(text)
  // The blank with which Enter has parted a text is not that of a marker before it.
  const tail = tailOf(content)
  const isBefore = tail !== '' && text.endsWith(tail) && place <= text.length - tail.length
  if (isBefore && !read(text.slice(0, -tail.length))) return null
  if (!typed || isKeptAsText(content, typed.state.name === 'task-list-item' ? 0 : typed.start)) return null
  const isInItem = isListItem(block.parent) && block.isFirstChild() && !typed.before
  // Behind a box, readers find no list.
  if (isInItem && isFirstInTask(block) && isAnyListState(typed.state)) return null
  // Right behind a number that was typed, a dash stands between two days: "24. - 26. Mai".
  const isTyped = isListItem(block.parent) && markOf(block.parent) !== undefined
  if (isInItem && isTyped && typed.mark === '-' && block.parent?.parent?.blockName === 'order-list')
    return null
  return (!isInItem || canBeginItem(typed.state, block.parent)) && keepsNumbers(block, typed.state)
    ? typed
    : null
}

const isSameBlock = (block: Block, state: BlockState): boolean =>
  block.blockName === state.name && equalProperties(block.getState(), state)

/** Whether somebody writes right before the blank of an item's marker: in the place of a word, "1." may become "1.5". */
function isInMarker(content: Format, { state, start }: TypedBlock): boolean {
  const caret = content.getCursor()?.end.offset ?? start
  return isAnyListState(state) && caret < start && /\S$/.test(content.text.slice(0, caret))
}

/** The text from before a third star made a rule of two: these had closing ones, which would look like a rule that was text. */
function withoutClosersOfRule({ text }: Format, before: string): string {
  const [rule, mark = ''] = /^ {0,3}([*_])\1\1$/.exec(text) ?? []
  return rule && before === rule + mark ? rule.slice(0, -1) : before
}

/** A letter before the marks of a heading or a rule makes text of it; taking it back gives back the block. */
function loseSyntax(content: Format, before?: string): void {
  const { text, block } = content
  const host = block.getState()
  const caret = content.getCursor()?.end.offset
  const made = convertToParagraph(content)
  if (!made?.content || before === undefined || caret === undefined || !('text' in host)) return
  const { start, end } = textChange(before, text, caret)
  if (start === end && caret === start + 1)
    rememberDivided(made.content, [made], { ...host, text: before }, start)
}

/** How a line becomes the block that it begins: the first that takes it. `before` is missing when nobody has just typed in it. */
const CONVERSIONS = [
  // First, since "[ ] " changes the item around the line, where the others put a block into it.
  becomeTask,
  // Before the whole text becomes code: what Enter has brought along is no part of that.
  becomeCodeAboveText,
  // Before the line becomes a list, which would stand inside the item above.
  beginNextItem,
  becomeBlock,
] as const

const convert = (content: Format, typed: TypedBlock, before?: string): boolean =>
  CONVERSIONS.some((become) => become(content, typed, before))

function becomeTask(content: Format, { state }: TypedBlock): boolean {
  if (state.name !== 'task-list-item') return false
  convertToTask(content)
  return true
}

function becomeCodeAboveText(content: Format, { state }: TypedBlock, before?: string): boolean {
  if (state.name !== 'code-block' || !putTailBelowCode(content)) return false
  const code = blockAt(content, 0)
  if (code) convert(content, code, before)
  return true
}

function becomeBlock(content: Format, typed: TypedBlock, before?: string): boolean {
  const host = content.block.getState()
  const { text } = content
  const mark = typedMarkOf(content, typed)
  const caret = content.getCursor()?.end.offset
  const blanks = partedBlanks(content, typed, tailOf(content))
  const made = replaceBlock(content, typed.state, typed.start, typed)
  const first = made.content ?? made.firstContentInDescendant()
  if (!first) return true
  if (typed.mark) borrowTail(first)
  if (blanks) {
    first.edit({ start: 0, end: 0, insert: blanks })
    first.setCursor(0, 0, true)
  }
  if (before !== undefined) {
    const blocks = [typed.before ? made.prev : null, made, typed.after ? made.next : null].filter(isBlock)
    // Backspace has to put back the whole block where its text alone would be another one: below a link definition it would
    // move away from that, and a heading would lose its marks.
    const isMore = host.name === 'paragraph' ? host.meta : host.name !== made.blockName
    // The first letter behind ">" or ">>>" has made the quote, and may have been one too many.
    const isByLetter = typed.state.name === 'block-quote' && text.slice(typed.start).trim() !== ''
    const isDivided = blocks.length > 1 || typed.state.name === 'setext-heading' || isMore || isByLetter
    if (isDivided && caret !== undefined && 'text' in host)
      rememberDivided(first, blocks, { ...host, text: before }, textChange(before, text, caret).end)
    else if (isListBlock(made)) remember(first, { item: text.slice(0, typed.start) })
    if (mark) rememberMarkAround(first, mark)
    if (isListBlock(made))
      rememberLines(first, typed.before ? made.prev : null, typed.after ? made.next : null)
  }
  // "- [ ] " typed at once, or put before a text that was a task already.
  if (first.blockName === 'paragraph.content') convertToTask(first)
  if (before !== undefined && made.blockName === 'thematic-break') completeFrontMatter(made)
  if (before !== undefined && made.blockName === 'code-block') rememberMargin(made)
  return true
}

/**
 * The blanks with which a text begins that Enter has brought along, as the one in "one| two". Once a mark is typed before
 * them they look like its own, but they belong to the text.
 */
function partedBlanks({ text }: Format, { start, after }: TypedBlock, tail: string): string {
  return after ? '' : (/^ */.exec(text.slice(text.length - tail.length, start))?.[0] ?? '')
}

/** The mark of a list or a quote that has just been typed. */
function typedMarkOf(content: Format, { start, mark, before }: TypedBlock): TypedMark | null {
  if (!mark) return null
  const [, indent = ''] = /(?:^|\n)( *)[^\n]*$/.exec(content.text.slice(0, start)) ?? []
  const line = offeredLine(content)
  const isBehindOther = !line && !before && holdersOf(content).blocks.length > 0
  return {
    mark,
    column: isBehindOther ? null : indentationWidth(line?.marks ?? '') + indent.length,
    indent: isBehindOther ? indent.length : 0,
  }
}

/** Whether the caret is in an empty line with others above and below it. */
export function isInGap(content: Format): boolean {
  const { text } = content
  const [start, end] = lineBounds(text, content.getCursor()?.end.offset ?? 0)
  return start > 0 && end < text.length && !text.slice(start, end).trim()
}

/** Empty lines in the middle of a text, in which nobody writes any more, part it, as they do when it is read. */
export function divideAtGaps(content: Format): void {
  const { block, text } = content
  if (block.blockName !== 'paragraph' || !/\n[ \t]*\n/.test(text)) return
  const gap = [...text.matchAll(/[^ \t\n]([ \t]*\n[ \t]*\n[ \t\n]*)(?=[^ \t\n])/g)].at(-1)
  if (!gap) return
  const start = gap.index + 1
  const below = text.slice(start + (gap[1]?.length ?? 0))
  const above = { ...emptyStates.paragraph, text: text.slice(0, start) }
  replaceBlock(content, above, 0, { after: below }).content?.checkInlineUpdate(above.text)
}

/** Format marks that wait for their text are no rule yet, nor the bullet of a list when a blank comes to stand behind them. */
function isUnfinished(content: Format, typed: TypedBlock): boolean {
  const closers = closersIn(content)
  if (typed.state.name === 'thematic-break') return closers.length > 0
  const isMarker = ({ open }: AddedCloser): boolean =>
    open !== null && open.end <= typed.start && !content.text.slice(open.end, typed.start).trim()
  return typed.state.name === 'bullet-list' && closers.some(isMarker)
}

/** Unless forced, a setext heading stays what it is: its text holds no syntax that could be broken. */
export function convertToParagraph(content: Format, force = false): Block | null {
  const { block } = content
  if (!force && (block.blockName === 'paragraph' || block.blockName === 'setext-heading')) return null
  return replaceBlock(content, { ...emptyStates.paragraph, text: content.text }, 0)
}

/**
 * Puts a new block in the place of the text's own, between paragraphs for the lines around it. The caret stays at its
 * character; `start` is where the new block's text begins in the old one.
 */
function replaceBlock(
  content: Format,
  state: BlockState,
  start: number,
  { before, after }: { readonly before?: string; readonly after?: string } = {},
): Block {
  const { kivo, block } = content
  const cursor = content.getCursor()
  const paragraph = (text: string): Block => createBlock(kivo, { name: 'paragraph', text })
  const above = before ? block.parent?.insertBefore(paragraph(before), block) : null
  const made = block.replaceWith(createBlock(kivo, state))
  const below = after ? made.parent?.insertAfter(paragraph(after), made) : null
  const text = made.content ?? made.firstContentInDescendant()
  if (text) kivo.editor.closers.moveTo(text, content, start)
  if (text) moveTail(text, content)
  if (!cursor) return made
  const { anchor, focus } = cursor
  const belowStart = content.text.length - (after?.length ?? 0)
  // The caret may have gone to another line before its block was decided.
  const [holder, from] =
    above && before && focus.offset <= before.length
      ? [above.content, 0]
      : below && focus.offset >= belowStart
        ? [below.content, belowStart]
        : [text, start]
  holder?.setCursor(anchor.offset - from, focus.offset - from, true)
  return made
}

const isBlock = (node: unknown): node is Block => node instanceof Block

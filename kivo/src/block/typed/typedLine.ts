import type { SyntaxOptions } from '../../config/syntaxOptions'
import { isRule } from '../../state/blockBoundaries'
import { CODE_INDENT, indentationWidth } from '../../utils/indentation'
import { trimBlankStart } from '../../utils/markdown/blanks'
import type { Block } from '../base/block'
import { blocksOf, fillWith, moveBlocks, removeWithEmptied } from '../base/blockMoves'
import { isListBlock } from '../base/listBlock'
import { isFirstInTask, isListItem, isQuote } from '../base/nodeKinds'
import type { Parent } from '../base/parent'
import type { TreeNode } from '../base/treeNode'
import { leaveList, leaveQuote, startItem } from '../commonMark/levelMoves'
import { newItem } from '../commonMark/listItemMoves'
import { recordFrom } from '../commonMark/listRecords'
import { withOwnNumber } from '../commonMark/ownNumber'
import type { Format } from '../content/formattedText'
import { TaskListItem } from '../gfm/taskListItem'
import { acceptOffer, type OfferedLine, offer, offeredLine, withdrawOffer } from '../writing/offeredLine'
import { expectAnew, keepAsText, lengthAdded, remember } from '../writing/writing'
import { type Level, type LinePlace, marginsOf, type OpenBlock, placeBelow, QUOTE, WORD } from './lineBelow'
import { convertToItem } from './taskShortcut'
import { TASK_MARKER, type TypedBlock, typedBlock } from './typedBlock'
import {
  areMarkedAlike,
  type Holders,
  hasTypedMark,
  holdersOf,
  isPlacedByHand,
  markOf,
  openBlockOf,
  rememberMargins,
  rememberMark,
  rememberMarkAround,
  type TypedMark,
} from './typedMarks'
import { takeNoteLine } from './typedNote'
import { canBeginItem, canFollow, isNextNumber, isNumberOf } from './typedNumber'

// A line that is typed below a text in a list or a quote is read as in a file: its blanks and marks say where it stands, and
// what they repeat is there already.

/** What has been typed in a line says that it is to stand elsewhere, or repeats what is there. */
interface Step {
  /** Where the line is to stand; null where it is. */
  readonly level: Level | null
  /** So much of it is no text. */
  readonly used: number
  /**
   * "item" and "mark" accept the marker of an item and the mark of a quote, "box" ticks a task, "holder" begins another, and
   * "number" is a number that no item can have.
   */
  readonly kind: 'item' | 'mark' | 'box' | 'holder' | 'number' | 'text'
  /** What is left of the blanks before it. */
  readonly indent?: number
  /** The mark with which it begins. */
  readonly mark?: TypedMark
}

/** A line as far as it is typed. */
interface Line extends OfferedLine {
  readonly blanks: string
  /** Without the blanks. */
  readonly body: string
  readonly holders: Holders
  readonly open: readonly OpenBlock[]
  /** Where it stands; null when that is elsewhere, as behind Tab. */
  readonly level: Level | null
  readonly syntax: SyntaxOptions
}

/**
 * Takes what has been typed in a line that Enter has begun as what it is in a file. True when it does, or waits for the first
 * word to know.
 */
export function takeTypedLine(content: Format, before: string): boolean {
  const line = offeredLine(content)
  if (!line) return false
  const { text } = content
  // What has been accepted is gone from it.
  if (line.left === text) return false
  if (line.left !== before) {
    withdrawOffer(content)
    return false
  }
  const typed = typedIn(content, line)
  offer(content, { ...line, left: text, length: typed?.length ?? 0 })
  // Behind its first word, it is decided.
  if (!typed || typed.length <= line.length || /\p{L}\S*\s/u.test(typed.slice(0, line.length))) return false
  if (takeNoteLine(content, line, typed)) return true
  const step = nextStep(content, line, typed)
  if (!step || step === 'waits') return step === 'waits'
  // Undoing takes back what a mark has done, but leaves the mark, which is text then.
  if (step.kind !== 'text') content.kivo.editor.transactions.thenConvert(() => take(content, line, step))
  else take(content, line, step)
  return true
}

/** Enter ends a line: now its first characters mean what they are. */
export function completeTypedLine(content: Format): void {
  const line = offeredLine(content)
  const typed = line?.left === content.text ? typedIn(content, line) : null
  const step = line && typed ? nextStep(content, line, typed, true) : null
  if (line && step && step !== 'waits') take(content, line, step)
}

/** What has been typed in a line since Enter has begun it; null when the caret is not behind that. */
function typedIn(content: Format, { tail }: OfferedLine): string | null {
  const { text } = content
  const cursor = content.getCursor()
  const end = text.length - tail.length
  const caret = cursor?.isCollapsed ? cursor.end.offset : -1
  const isBehind = caret >= 0 && caret === end - lengthAdded(content)
  return isBehind && text.endsWith(tail) ? text.slice(0, caret) : null
}

function nextStep(
  content: Format,
  offered: OfferedLine,
  typed: string,
  isEnded = false,
): Step | 'waits' | null {
  const holders = holdersOf(offered.above)
  if (holders.blocks.length === 0) return null
  const body = trimBlankStart(typed)
  const blanks = typed.slice(0, typed.length - body.length)
  // Shift+Enter has begun another line.
  if (blanks.includes('\n')) return null
  if (!body) return blanks ? 'waits' : null
  const { options } = content.kivo
  const open = holders.blocks.map((block) => openBlockOf(block, options))
  const level = levelOf(content.block, holders)
  const line: Line = { ...offered, blanks, body, holders, open, level, syntax: options }

  const source = isEnded ? `${body} ` : body
  const place = { host: { name: 'paragraph', text: source }, isInItem: false } as const
  if (TASK_MARKER.test(source)) return isFirstInTask(content.block) ? stepOfBox(line) : null
  const opened = typedBlock(source, 0, place, options)
  if (!opened && !isEnded && !/\p{L}/u.test(body)) return level && blanks ? 'waits' : null
  const { mark } = opened ?? {}
  if (!opened || !mark) return stepOfText(line)
  const step = stepOfMark(line, opened, mark, content.block)
  const item = step?.kind === 'item' && step.level ? holders.blocks[step.level.depth] : undefined
  if (!item || canFollow(item, opened.state)) return step
  // Any other number is meant: it is the text of the item that Enter has begun.
  const isBegun = item.next === content.block.parent
  const isTyped = item.prev ? markOf(item) !== undefined : hasTypedMark(item)
  if (isBegun && !isTyped) return { level: null, used: blanks.length, kind: 'number' }
  // Whoever types the numbers may write dates. It ends the list, and an item that begins with it.
  const depth = holders.blocks.indexOf(item)
  const isNext = isListItem(holders.blocks[depth - 1] ?? null) && item.parent?.isFirstChild() === true
  return { level: { depth: isNext ? depth - 1 : depth, isNext }, used: blanks.length, kind: 'number' }
}

function stepOfBox({ blanks, body }: Line): Step {
  const [box = ''] = TASK_MARKER.exec(body) ?? []
  return { level: null, used: blanks.length + box.length, kind: 'box' }
}

function stepOfMark(line: Line, opened: TypedBlock, mark: string, paragraph: Block): Step | null {
  const { blanks, body, marks, gaps, open, level, syntax } = line
  if (!level || !isSetByHand(line)) return stepOnLevel(line, opened, mark, paragraph)
  const end = opened.start
  const used = blanks.length + end
  const source = body.slice(0, end) + WORD
  const read = (margin: string): LinePlace | null =>
    placeBelow(open, [...gaps.map((gap) => gap || margin.trimEnd()), margin + blanks + source], syntax)
  const typed = read(marks)
  const margin = mark === QUOTE ? marks : marginOf(line)
  const place = typed?.isNext || margin === marks ? typed : read(margin)
  if (!place) return mark === QUOTE ? { level: null, used, kind: 'mark' } : null
  const { depth, isNext, type } = place
  if (type === 'code') return stepOfText(line)
  const typedMark = markIn(line, mark, depth, typed?.isNext ? marks : margin)
  if (isNext) return { level: { depth, isNext }, used, kind: 'item', mark: typedMark }
  if (type === 'paragraph') return { level: { depth, isNext }, used, kind: 'mark' }
  // A date, for one, stays where Enter has led.
  if (!blanks && isOffered(line) && !canBeginItem(opened.state, paragraph.parent))
    return stepOnLevel(line, opened, mark, paragraph)
  const isInside = level.depth === depth && (!level.isNext || isOffered(line))
  if (isInside && !blanks) return null
  return {
    level: isInside ? null : { depth, isNext },
    used: blanks.length,
    kind: 'holder',
    mark: typedMark,
  }
}

/** On a level to which Enter or Tab has led the caret, a mark goes on with what stands there, or begins a list or a quote. */
function stepOnLevel(line: Line, typed: TypedBlock, mark: string, paragraph: Block): Step | null {
  const { blanks, holders, level, syntax } = line
  const { blocks } = holders
  const used = blanks.length + typed.start
  if (mark === QUOTE)
    return blocks.slice(0, level?.depth).some(isQuote) ? { level: null, used, kind: 'mark' } : null
  const next = level && nextLevel(line, level, typed, mark, paragraph)
  if (next) return { level: next, used, kind: 'item', mark: markIn(line, mark, next.depth) }
  const depth = level?.depth ?? blocks.findIndex((block) => block === ownerOf(paragraph)) + 1
  const typedMark = markIn(line, mark, depth)
  const item = paragraph.isFirstChild() && isListItem(paragraph.parent) ? paragraph.parent : null
  // Tab has chosen the level, and not how the items on it are marked.
  if (!level && item && areMarkedAlike(item, mark, syntax) && isNumberOf(item, typed.state))
    return { level, used, kind: 'item', mark: typedMark }
  if (!item || isOffered(line) || !canBeginItem(typed.state, item)) return null
  return { level: { depth, isNext: false }, used: blanks.length, kind: 'holder', mark: typedMark }
}

/**
 * Where a marker begins the next item: on this level, or else beside an item around it that ends with the paragraph. Any other one
 * would lose what follows there.
 */
function nextLevel(
  line: Line,
  level: Level,
  { state }: TypedBlock,
  mark: string,
  paragraph: Block,
): Level | null {
  const {
    holders: { root, blocks },
    syntax,
  } = line
  const item = blocks[level.depth]
  // All bullets look the same in the window: whoever has not typed that of the list repeats it with any of them.
  const isBullet = level.isNext && /^[-*+]$/.test(mark) && item?.parent?.blockName !== 'order-list'
  const isRepeated = isBullet && item && (markOf(item)?.mark ?? mark) === mark
  const here = isRepeated || areMarkedAlike(item, mark, syntax) ? { ...level, isNext: true } : null
  if (here && level.isNext) return here
  for (let node: TreeNode = paragraph; !node.next && node.parent; node = node.parent) {
    const { parent } = node
    if (parent === root || isQuote(parent)) break
    const depth = blocks.findIndex((block) => block === parent)
    if (areMarkedAlike(blocks[depth], mark, syntax) && isNextNumber(parent, state))
      return { depth, isNext: true }
  }
  return here
}

function markIn({ marks, blanks, open }: Line, mark: string, depth: number, margin = marks): TypedMark {
  const around = marginsOf(open)[depth]?.length ?? 0
  return {
    mark,
    column: indentationWidth(marks + blanks),
    indent: Math.max(0, indentationWidth(margin + blanks) - around),
  }
}

/** Whether Enter has begun the next item right there. Beside its marker, one of another kind begins a list inside. */
const isOffered = ({ gaps, open, level }: Line): boolean =>
  gaps.length === 0 && level?.depth === open.length - 1

function stepOfText(line: Line): Step | null {
  const { blanks, body, gaps, open, level, syntax } = line
  if (!level || (!blanks && gaps.length === 0) || !isSetByHand(line)) return null
  const margin = marginOf(line)
  const used = blanks.length
  const indentIn = ({ type, column }: LinePlace): number =>
    type === 'code' ? indentationWidth(margin + blanks) - column : 0
  if (gaps.length === 0) {
    // It goes on with the text above if it reaches the start of that, and Enter has made a paragraph of its own of it.
    const place = placeBelow(open, [margin.trimEnd(), margin + blanks + WORD], syntax)
    const below: Level = { depth: open.length, isNext: false }
    if (place?.depth === open.length && !isSame(level, below)) return { level: below, used, kind: 'text' }
    return used < CODE_INDENT
      ? null
      : { level: null, used, kind: 'text', indent: place ? indentIn(place) : 0 }
  }
  const place = placeBelow(
    open,
    [...gaps.map((gap) => gap || margin.trimEnd()), margin + blanks + body],
    syntax,
  )
  if (!place) return null
  const target: Level = { depth: place.depth, isNext: false }
  const indent = indentIn(place)
  if (isSame(target, level) && indent === used && place.type !== 'code') return null
  return { level: target, used, kind: 'text', indent }
}

/** What the line begins with: the marks of the quotes that it stands in need not be typed. */
function marginOf(line: Line): string {
  const { marks, gaps, open, level } = line
  if (marks || (gaps.length > 0 && isSetAbove(line))) return marks
  const place = open.slice(0, level?.depth).findLastIndex(({ mark }) => mark === QUOTE)
  return marginsOf(open)[place + 1] ?? ''
}

/** Whether blanks or marks that were typed say how far in a line stands. Otherwise, it stays where Enter or Tab has led. */
function isSetByHand(line: Line): boolean {
  const { blanks, marks, gaps, open, level } = line
  const isMovedByTab = gaps.length === 0 && level !== null && level.depth < open.length - 1
  return blanks !== '' || marks !== '' || (!isMovedByTab && isSetAbove(line))
}

/** Whether those of the lines above do, which a file would go on with. */
const isSetAbove = ({ gaps, holders, open }: Line): boolean =>
  gaps.some(Boolean) || isPlacedByHand(holders.blocks, open)

function take(content: Format, line: OfferedLine, { level, used, kind, indent = 0, mark }: Step): void {
  const typed = typedIn(content, line)
  if (typed === null) return
  const holders = holdersOf(line.above)
  const { block } = content
  if (level) bring(block, holders, level)
  if ((kind === 'text' || kind === 'mark') && used > 0) rememberMargins(content)
  const rest = ' '.repeat(indent) + typed.slice(used)
  const marks = line.marks + typed.slice(0, used)
  const { closers } = content.kivo.editor
  // A rule has no marks to close.
  if (isRule(rest)) closers.set(content, [])
  const end = isRule(rest) ? content.text.length - line.tail.length : typed.length
  content.edit({ start: 0, end, insert: rest })
  // What has gone from it was its mark, and no text that somebody would type anew.
  expectAnew(content, false)
  content.setCursor(rest.length, rest.length, true)
  if (kind === 'mark') {
    const goesOn = { ...line, marks, left: content.text, length: rest.length }
    offer(content, goesOn)
    const next = rest ? nextStep(content, goesOn, rest) : null
    if (next && next !== 'waits') take(content, goesOn, next)
    else if (rest) content.checkInlineUpdate('')
    return
  }
  acceptOffer(content)
  const item = block.parent
  if (kind === 'box' && item instanceof TaskListItem) item.checked = !typed.includes('[ ]')
  if (kind === 'item' && isListItem(item)) {
    if (mark) rememberMark(item, mark)
    remember(content, { item: typed.slice(0, used) })
    if (item instanceof TaskListItem) {
      convertToItem(content)
      content.setCursor(rest.length, rest.length, true)
    }
  }
  if (kind === 'number') {
    keepAsText(content)
    // The number of a single item above was a word, too, if no list goes on below.
    const above =
      level && !isListBlock(block.next) && isListBlock(block.prev)
        ? block.prev.firstContentInDescendant()
        : null
    if (above?.parent?.isOnlyChild()) withOwnNumber(above)
  } else if (rest && kind !== 'box') content.checkInlineUpdate('')
  const made = content.kivo.editor.activeContentBlock
  if (kind === 'holder' && mark && made) rememberMarkAround(made, mark)
}

/** The block that holds the list of a text. */
const ownerOf = ({ parent: item }: Block): Parent | null => (isListItem(item) && item.parent?.parent) || null

/** On which level a paragraph stands; null when that is neither in one of these blocks nor beside one. */
function levelOf(paragraph: Block, { root, blocks }: Holders): Level | null {
  const { parent } = paragraph
  if (parent === root) return { depth: 0, isNext: false }
  const inside = blocks.findIndex((block) => block === parent)
  if (inside >= 0) return { depth: inside + 1, isNext: false }
  const above = isListItem(parent) && paragraph.isFirstChild() ? parent.prev : null
  const beside = blocks.findIndex((block) => block === above)
  return beside >= 0 ? { depth: beside, isNext: true } : null
}

const isSame = (level: Level, other: Level): boolean =>
  level.depth === other.depth && level.isNext === other.isNext

/** The next item beside one stands further in than a text beside its list. */
const isFurtherIn = (level: Level | null, other: Level): boolean =>
  level !== null &&
  (level.depth > other.depth || (level.depth === other.depth && level.isNext && !other.isNext))

/** Moves a paragraph to another level, with what belongs to it. */
function bring(paragraph: Block, holders: Holders, level: Level): void {
  // Tab has begun an item for it, in whose place it is to stand.
  if (!levelOf(paragraph, holders)) leave(paragraph)
  while (isFurtherIn(levelOf(paragraph, holders), level)) leave(paragraph)
  const { parent } = paragraph
  const holder = holders.blocks[level.isNext ? level.depth : level.depth - 1]
  const reached = levelOf(paragraph, holders)
  if (!holder || (reached && isSame(reached, level))) return
  const isInItem = isListItem(parent) && paragraph.isFirstChild()
  const blocks = isInItem ? blocksOf(parent) : [paragraph]
  if (level.isNext) holder.parent?.insertAfter(fillWith(newItem(holder, []), blocks), holder)
  else moveBlocks(blocks, holder)
  if (isInItem) removeWithEmptied(parent)
}

/** One step out, as Enter leads there. */
function leave(paragraph: Block): void {
  const { parent } = paragraph
  if (isQuote(parent)) leaveQuote(paragraph, parent)
  else if (isListItem(parent) && paragraph.isFirstChild())
    // The items below keep the numbers that they had before Enter began this one.
    leaveList(paragraph, parent, (list) => recordFrom(list, list.offset(parent)))
  else if (isListItem(parent)) startItem(paragraph, parent)
}

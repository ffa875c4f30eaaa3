import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import type { BlockCursor, Engine } from '../engine'
import { findContentDOM, getNodeAndOffset } from '../inline/pagePosition'
import { lineBounds } from '../utils/range'
import { commonStart } from '../utils/textDiff'
import { segmentAt } from '../utils/words'
import { lineAtPoint, placeAtPoint, type TextSpan, wordAt, wordAtPoint } from './dom'
import { wordBesideMarks } from './hiddenMarks'
import { isBehindPreview } from './passSources'

/** One click selects these as a whole. */
const WHOLES = `.${CLASS_NAMES.PK_MATH_RENDER}, .${CLASS_NAMES.PK_RUBY_RENDER}, .${CLASS_NAMES.PK_INLINE_IMAGE}`

/** What the first of several clicks was aimed at, and where the caret was then. */
interface Aim {
  readonly word: TextSpan | null
  readonly line: TextSpan | null
  /** What the block of both held. */
  readonly text: string
  readonly isWhole: boolean
  /** The block, if it was aimed at what that shows instead of its source. */
  readonly drawn: Element | null
  readonly caretBlock: Content | null
  readonly cursor: BlockCursor | null
}

/**
 * A click shows and hides marks, so that the text moves away from under the pointer. The clicks that follow at once are
 * still meant for what was there at the first: two select its word, three its line.
 */
export function keepAimOfClicks(kivo: Engine): void {
  const { eventCenter, domNode } = kivo
  let aim: Aim | null = null

  const takeAim = ({ detail, target, clientX: x, clientY: y }: MouseEvent): void => {
    if (detail > 1) return
    const caretBlock = kivo.editor.activeContentBlock
    const element = target instanceof Element ? target : null
    const isInText = findContentDOM(element) !== null
    const word = isInText ? wordAtPoint(document, x, y) : null
    const line = lineAtPoint(document, x, y)
    aim = {
      word: word && wordBesideMarks(word),
      line,
      text: line?.block.text ?? '',
      isWhole: Boolean(element?.closest(WHOLES)),
      drawn: isInText ? null : (element?.closest('figure') ?? null),
      caretBlock,
      cursor: caretBlock?.getCursor() ?? null,
    }
  }

  const press = (event: MouseEvent): void => {
    const { button, detail, shiftKey, clientX: x, clientY: y } = event
    if (!aim || detail < 2 || button !== 0 || shiftKey || kivo.isReadOnly || event.defaultPrevented) return
    const aimNow = inSource(kivo, aim) ?? withTextNow(aim)
    const { word, line, isWhole } = aimNow
    if (isWhole) {
      event.preventDefault()
    } else if (detail > 2 && line) {
      event.preventDefault()
      line.block.setCursor(line.start, line.end)
    } else if (detail === 2 && word && !isFoundByBrowser(word, x, y)) {
      event.preventDefault()
      showAsBefore(kivo, aimNow)
      selectWord(word)
    }
  }

  // Selected text keeps a press to itself.
  eventCenter.attachDOMEvent(document, 'mousedown', takeAim, true)
  eventCenter.attachDOMEvent(domNode, 'mousedown', press)
}

/** The first click on a drawing has opened its source, with the caret where that says what was clicked. */
function inSource(kivo: Engine, aim: Aim): Aim | null {
  const { block, offset } = kivo.editor.selection.getTextSelection()?.anchor ?? {}
  if (!block || offset === undefined || !isBehindPreview(block) || !aim.drawn?.contains(block.domNode))
    return null
  const [start, end] = lineBounds(block.text, offset)
  return {
    ...aim,
    word: wordBeside(block, offset),
    line: { block, start, end },
    caretBlock: block,
    cursor: block.getCursor(),
  }
}

/** The word that an offset touches, at its start or its end. */
function wordBeside(block: Content, offset: number): TextSpan {
  const isWord = (at: number): boolean => segmentAt(block.text, at)?.isWordLike === true
  return wordAt(block, !isWord(offset) && isWord(offset - 1) ? offset - 1 : offset)
}

/** The aim in the text that the first click has left: marks that nobody typed go with the caret, and join what they parted. */
function withTextNow(aim: Aim): Aim {
  const { word, line, text: before } = aim
  const { text } = line?.block ?? {}
  if (!line || text === undefined || text === before) return aim
  const kept = commonStart(before, text, Math.min(before.length, text.length))
  const moved = (offset: number): number =>
    offset <= kept ? offset : Math.max(kept, offset + text.length - before.length)
  return {
    ...aim,
    word: word && wordBesideMarks(wordAt(word.block, moved(word.start))),
    line: { ...line, start: moved(line.start), end: moved(line.end) },
  }
}

/** The browser takes the letter behind the nearest gap, and at the end of a paragraph the gap to the next one. */
function isFoundByBrowser({ block, start, end }: TextSpan, x: number, y: number): boolean {
  const place = placeAtPoint(document, x, y)
  const found = place?.block === block ? wordAt(block, place.offset) : null
  return start < end && found?.start === start && found.end === end
}

/** Shows the marks that were in sight at the first click, so that a drag begins under the pointer. */
function showAsBefore(kivo: Engine, { caretBlock, cursor }: Aim): void {
  const block = kivo.isBlockInDocument(caretBlock) ? caretBlock : null
  kivo.editor.activeContentBlock = block
  block?.update(cursor)
  if (block) block.scrollPage?.showForCaretIn(block)
}

function selectWord({ block: { domNode }, start, end }: TextSpan): void {
  const [anchor, focus] = [getNodeAndOffset(domNode, start), getNodeAndOffset(domNode, end)]
  document.getSelection()?.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset)
}

import type { Content } from '../block/base/content'
import type { TreeNode } from '../block/base/treeNode'
import type { Kivo } from '../kivo'
import { seenCaret } from '../selection/cursorCoords'
import { frames } from './mouse'

/** What a place shows when a walk fails. */
interface Stop {
  readonly block: Content
  readonly offset: number
  /** The height at which the caret is seen, from the start of its text: blocks above may get another height meanwhile. */
  readonly y: number
  readonly scrolled: number
}

export type WalkingKey = 'ArrowDown' | 'ArrowUp' | 'PageDown' | 'PageUp'

/** In pixels, less than the space between two lines. */
const SAME_LINE = 18
/** More than the longest documents take. */
const LONGEST = 20_000

/**
 * Presses keys until they lead no further, to the end of the document or to its start. `keys` names the next one: all of a
 * walk go the same way. Throws when one leads nowhere, back, or past a text.
 */
export async function walk(kivo: Kivo, view: HTMLElement, keys: () => WalkingKey): Promise<number> {
  let here = stopIn(kivo, view)
  for (let presses = 0; presses < LONGEST; presses++) {
    const key = keys()
    const direction = key.endsWith('Down') ? 1 : -1
    const isPage = key.startsWith('Page')
    press(kivo, key)
    // A key that is held gives a page some frames to be drawn in, and comes between two, never while one is being made.
    if (isPage || presses % 5 === 0) {
      await frames(1)
      await new Promise((resolve) => setTimeout(resolve))
    }
    const next = stopIn(kivo, view)
    const moved = distance(here, next) || (isPage ? fall(here.scrolled, next.scrolled) : 0)
    if (moved * direction <= 0) {
      // What is drawn late, such as a picture or the source of a formula that the caret enters, moves the caret, too.
      const stays = here.block === next.block && here.offset === next.offset
      if (stays && isAtEnd(here, direction, isPage)) return presses
      throw new Error(`${key} ${moved === 0 ? 'does nothing' : 'goes back'}: ${show(here)} → ${show(next)}`)
    }
    if (!isPage && !isNextTo(here, next, direction))
      throw new Error(`${key} leaves a text out: ${show(here)} → ${show(next)}`)
    here = next
  }
  throw new Error(`No end after ${LONGEST} keys: ${show(here)}`)
}

/** The engine moves the caret by itself for all of these keys, so that they need not come from a keyboard. */
function press(kivo: Kivo, key: WalkingKey): void {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  if (kivo.domNode.dispatchEvent(event)) throw new Error(`${key} is left to the page`)
  kivo.domNode.dispatchEvent(new KeyboardEvent('keyup', { key, bubbles: true }))
}

function stopIn(kivo: Kivo, view: HTMLElement): Stop {
  const { focus } = kivo.editor.selection.getTextSelection() ?? {}
  const caret = seenCaret()
  if (!focus || !caret) throw new Error('There is no caret')
  if (/[\ud800-\udbff]$/.test(focus.block.text.slice(0, focus.offset)))
    throw new Error('The caret is in a character')
  const { scrollTop } = view
  return {
    block: focus.block,
    offset: focus.offset,
    y: Math.round(caret.top - focus.block.domNode.getBoundingClientRect().top),
    scrolled: scrollTop,
  }
}

/** What is drawn later moves the rest by some pixels. */
const fall = (from: number, to: number): number => (Math.abs(to - from) < SAME_LINE ? 0 : to - from)

/** Above zero from an earlier place to a later one. Where a line wraps, one offset stands for two places. */
function distance(from: Stop, to: Stop): number {
  if (from.block === to.block) return to.offset - from.offset || fall(from.y, to.y)
  const position = from.block.domNode.compareDocumentPosition(to.block.domNode)
  return position & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1
}

const nextText = ({ block }: { readonly block: TreeNode }, direction: number): Content | null =>
  direction > 0 ? block.nextContentInContext(true) : block.previousContentInContext(true)

/** By lines, the caret goes from text to text, or from one row of a table to the next. */
const isNextTo = (here: Stop, { block }: Stop, direction: number): boolean =>
  [here, { block }].some((stop) => stop.block.closestBlock('table')) ||
  block === here.block ||
  block === nextText(here, direction)

/** A page may show no text at all: by pages, the caret reaches the last text that is seen, or one beside it. */
function isAtEnd(here: Stop, direction: number, isPage: boolean): boolean {
  if (!isPage) {
    const table = here.block.closestBlock('table')
    const next = nextText({ block: table ?? here.block }, direction)
    return next === null && (direction > 0 ? !here.block.text : table !== null || here.offset === 0)
  }
  const { top, bottom } = here.block.domNode.getBoundingClientRect()
  for (let block = nextText(here, direction); block; block = nextText({ block }, direction)) {
    const box = block.domNode.getBoundingClientRect()
    if (box.width > 0 && (direction > 0 ? box.top >= bottom : box.bottom <= top)) return false
  }
  return true
}

const show = ({ block, offset, y, scrolled }: Stop): string =>
  `${block.path.join('.')} "${block.text.slice(Math.max(0, offset - 20), offset)}|${block.text.slice(offset, offset + 20)}" at ${y}, scrolled by ${scrolled}`

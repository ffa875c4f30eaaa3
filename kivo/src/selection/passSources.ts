import type { Content } from '../block/base/content'
import type { Engine, ResolvedTextSelection } from '../engine'
import { keepSkipped } from '../page/keepLaidOut'
import { isOsx } from '../utils/platform'
import { createTextSelectionState } from './state'
import { SelectionDirection } from './types'

/**
 * Nobody sees where in a source behind its preview a selection ends. So keys that extend one never leave it between the
 * letters there: sideways it takes in the source as a whole, by lines it goes on behind it. It has to listen before those who
 * prepare the browser for a key.
 */
export function passSources(kivo: Engine): void {
  const { eventCenter, domNode } = kivo
  const read = ({ key }: KeyboardEvent): ResolvedTextSelection | null =>
    key.startsWith('Arrow') && !kivo.isReadOnly && !kivo.editor.isComposing
      ? kivo.editor.selection.getTextSelection()
      : null

  eventCenter.attachDOMEvent(
    domNode,
    'keydown',
    (event: KeyboardEvent) => {
      const selection = read(event)
      if (!selection) return
      const isForward = event.key === 'ArrowRight' || event.key === 'ArrowDown'
      if (!event.shiftKey) leaveBesideSource(selection, event, isForward)
      else if (isSideways(event)) endAtEdge(kivo, selection, isForward)
      else skipSources(selection, isForward)
    },
    true,
  )
  eventCenter.attachDOMEvent(
    domNode,
    'keyup',
    (event: KeyboardEvent) => {
      const selection = isSideways(event) ? read(event) : null
      if (selection) endAtEdge(kivo, selection, selection.direction === SelectionDirection.FORWARD)
    },
    true,
  )
}

const isSideways = ({ key }: KeyboardEvent): boolean => key === 'ArrowLeft' || key === 'ArrowRight'

/** Whether a text is a source of which its preview is seen, unless the caret stands in it. */
export const isBehindPreview = ({ domNode }: Content): boolean =>
  domNode.closest('.pk-html-block:not(.pk-disable-html-render), .pk-math-block, .pk-diagram-block') !== null

/** Of a selection that ends in another source than it begins in. */
function endAtEdge({ editor }: Engine, selection: ResolvedTextSelection, isForward: boolean): void {
  const { anchor, focus, isSelectionInSameBlock } = selection
  if (isSelectionInSameBlock || !isBehindPreview(focus.block)) return
  const offset = isForward ? focus.block.text.length : 0
  if (offset !== focus.offset)
    editor.selection.setSelection(createTextSelectionState(anchor, { block: focus.block, offset }))
}

export const textBeside = (text: Content, isForward: boolean, skipFolded = false): Content | null =>
  isForward ? text.nextContentInContext(skipFolded) : text.previousContentInContext(skipFolded)

/**
 * Where the browser leads the caret from a selection into a source beside it depends on what it has laid out by then. So the
 * caret is put where the key starts from, and goes on as it does without a selection.
 */
function leaveBesideSource(selection: ResolvedTextSelection, event: KeyboardEvent, isForward: boolean): void {
  if (isSideways(event) || event.ctrlKey || event.altKey || event.metaKey) return
  const isFocusAhead = (selection.direction === SelectionDirection.FORWARD) === isForward
  const { block, offset } = isOsx && !isFocusAhead ? selection.anchor : selection.focus
  const next = textBeside(block, isForward)
  if (!next || !isBehindPreview(next) || isBehindPreview(block)) return
  // The key before may have had it skipped until the next frame.
  next.parent?.domNode.style.removeProperty('display')
  if (!selection.isSelectionInSameBlock) block.setCursor(offset, offset, true)
}

/** The browser goes past a source that it skips, but on the way back it would enter one that is selected. */
function skipSources({ anchor, focus }: ResolvedTextSelection, isForward: boolean): void {
  const passed: Content[] = []
  let next = textBeside(focus.block, isForward)
  for (; next && next !== anchor.block && isBehindPreview(next); next = textBeside(next, isForward))
    passed.push(next)
  if (next) for (const { parent } of passed) if (parent) keepSkipped(parent.domNode)
}

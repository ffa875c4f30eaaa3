import { EVENT_KEYS } from '../../config/constants'
import type { KivoOptions } from '../../config/options'
import { isOsx } from '../../utils/platform'
import { changedText, placeAfter, type TextChange } from '../../utils/textChange'
import type { Content } from '../base/content'

type TabSize = KivoOptions['tabSize']

/** The text after Tab, with what is selected in it. */
interface TabEdit {
  readonly text: string
  readonly anchor: number
  readonly focus: number
}

export const tabText = (tabSize: TabSize): string => (tabSize === 'tab' ? '\t' : ' '.repeat(tabSize))

/** A source that is set in by tabs goes on with them: some languages take no blanks instead. */
export const tabSizeIn = ({ text, kivo }: Content): TabSize =>
  /^\t/m.test(text) ? 'tab' : kivo.options.tabSize

/**
 * What Tab does to a text: it replaces a selection inside one line by an indentation, and indents or unindents whole lines
 * otherwise, or always with `forceLines`.
 */
export function editTab(...input: Parameters<typeof tabChanges>): TabEdit {
  const [text, anchor, focus] = input
  const changes = tabChanges(...input)
  return {
    text: changedText(text, changes),
    anchor: placeAfter(changes, anchor),
    focus: placeAfter(changes, focus),
  }
}

function tabChanges(
  text: string,
  anchor: number,
  focus: number,
  tabSize: TabSize,
  unindent = false,
  forceLines = false,
): readonly TextChange[] {
  const [start, end] = [Math.min(anchor, focus), Math.max(anchor, focus)]
  const unit = tabText(tabSize)
  if (!unindent && !forceLines && !text.slice(start, end).includes('\n'))
    return [{ start, end, insert: unit }]

  const changes: TextChange[] = []
  let line = text.slice(0, start).lastIndexOf('\n') + 1
  do {
    const blanks = unindent ? indentationAt(text, line, tabSize) : 0
    const isEmpty = line === text.length || text[line] === '\n'
    const insert = unindent || (isEmpty && start !== end) ? '' : unit
    if (blanks || insert) changes.push({ start: line, end: line + blanks, insert })
    line = text.indexOf('\n', line) + 1
  } while (line > 0 && line < end)

  return changes
}

/** How many characters one step of indentation takes at the start of a line. */
function indentationAt(text: string, line: number, tabSize: TabSize): number {
  if (text[line] === '\t') return 1
  const most = tabSize === 'tab' ? 4 : tabSize
  let length = 0
  while (length < most && text[line + length] === ' ') length++
  return length
}

/** Applies Tab, or Shift+Tab, to the text that holds the selection. */
export function insertTab(content: Content, unindent = false, forceLines = false): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const { anchor, focus } = cursor
  const selected = indentLines(content, anchor.offset, focus.offset, unindent, forceLines)
  content.setCursor(selected.anchor, selected.focus, true)
}

/** Applies Tab, or Shift+Tab, to a part of a text, and returns where that part is afterwards. */
export function indentLines(
  content: Content,
  anchor: number,
  focus: number,
  unindent: boolean,
  forceLines = true,
): Omit<TabEdit, 'text'> {
  const { text } = content
  const changes = tabChanges(text, anchor, focus, tabSizeIn(content), unindent, forceLines)
  content.edit(changes)
  return { anchor: placeAfter(changes, anchor), focus: placeAfter(changes, focus) }
}

export const isTabKey = ({ type, key }: KeyboardEvent): boolean =>
  type === 'keydown' && key === EVENT_KEYS.Tab

/** The keys that indent lines wherever the caret is in them: Ctrl+] and Ctrl+[, on macOS with Command. */
export function isIndentShortcut({
  type,
  key,
  ctrlKey,
  metaKey,
  shiftKey,
  altKey,
  defaultPrevented,
}: KeyboardEvent): boolean {
  const hasModifier = isOsx ? metaKey && !ctrlKey : ctrlKey && !metaKey
  return (
    type === 'keydown' &&
    (key === '[' || key === ']') &&
    hasModifier &&
    !shiftKey &&
    !altKey &&
    !defaultPrevented
  )
}

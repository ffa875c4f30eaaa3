import { EVENT_KEYS } from '../../config/constants'
import type { KivoOptions } from '../../config/options'
import { isOsx } from '../../utils/platform'
import type { Content } from '../base/content'

type TabSize = KivoOptions['tabSize']

interface TabEdit {
  readonly text: string
  readonly anchor: number
  readonly focus: number
}

interface LineChange {
  readonly offset: number
  readonly remove: number
  readonly insert: string
}

export const tabText = (tabSize: TabSize): string => (tabSize === 'tab' ? '\t' : ' '.repeat(tabSize))

/**
 * What Tab does to a text: it replaces a selection inside one line by an indentation, and indents or unindents whole lines
 * otherwise, or always with `forceLines`.
 */
export function editTab(
  text: string,
  anchor: number,
  focus: number,
  tabSize: TabSize,
  unindent = false,
  forceLines = false,
): TabEdit {
  const [start, end] = [Math.min(anchor, focus), Math.max(anchor, focus)]
  const unit = tabText(tabSize)
  if (!unindent && !forceLines && !text.slice(start, end).includes('\n')) {
    const caret = start + unit.length
    return { text: text.slice(0, start) + unit + text.slice(end), anchor: caret, focus: caret }
  }

  const changes: LineChange[] = []
  let line = text.slice(0, start).lastIndexOf('\n') + 1
  do {
    const remove = unindent ? indentationAt(text, line, tabSize) : 0
    const isEmpty = line === text.length || text[line] === '\n'
    const insert = unindent || (isEmpty && start !== end) ? '' : unit
    if (remove || insert) changes.push({ offset: line, remove, insert })
    line = text.indexOf('\n', line) + 1
  } while (line > 0 && line < end)

  const moved = (point: number): number =>
    changes.reduce(
      (place, { offset, remove, insert }) =>
        offset > point ? place : place + insert.length - Math.min(remove, point - offset),
      point,
    )
  const ends = changes.map(({ offset, remove }) => offset + remove)
  const edited = changes.map(({ offset, insert }, index) => text.slice(ends[index - 1], offset) + insert)
  return { text: edited.join('') + text.slice(ends.at(-1)), anchor: moved(anchor), focus: moved(focus) }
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
  const { text, anchor, focus } = editTab(
    content.text,
    cursor.anchor.offset,
    cursor.focus.offset,
    content.kivo.options.tabSize,
    unindent,
    forceLines,
  )
  content.text = text
  content.setCursor(anchor, focus, true)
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

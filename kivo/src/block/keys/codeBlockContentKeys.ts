import { HTML_TAGS, VOID_HTML_TAGS } from '../../config/htmlTags'
import { showCaret } from '../../selection/showCaret'
import { isConflict } from '../../state/blockBoundaries'
import { emptyStates } from '../../state/blockState'
import { firstWordOfInfo } from '../../utils/fence'
import { lineBounds } from '../../utils/range'
import { edited } from '../../utils/textChange'
import { createBlock } from '../base/blockTypes'
import type { CodeBlockContent } from '../content/codeBlockContent'
import { clearSurrounded } from '../writing/surroundedText'
import { keepAsText } from '../writing/writing'
import { tabSizeIn, tabText } from './tabEdit'

const PAIRS: ReadonlySet<string> = new Set(['{}', '[]', '()', '><'])

/** Starts a line that is indented like the one before it. Between brackets the caret gets a line of its own. */
export function breakLine(content: CodeBlockContent): void {
  const { kivo } = content
  clearSurrounded(content)
  const opensLine = isBetweenBrackets(content)
  if (opensLine) kivo.editor.closers.accept(content)
  else kivo.editor.closers.leave()
  const cursor = content.getCursor()
  if (!cursor) return
  const { text } = content
  const [start, end] = [cursor.start.offset, cursor.end.offset]
  const [lineStart, lineEnd] = lineBounds(text, start)
  const isBlank = !text.slice(lineStart, lineEnd).trim()
  const indentation = isBlank ? content.margin : (/^\s*/.exec(text.slice(lineStart, start))?.[0] ?? '')
  const before = `\n${indentation}${opensLine ? tabText(tabSizeIn(content)) : ''}`
  const behind = opensLine ? `\n${indentation}` : ''
  kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  content.apply(edited(content, [{ start, end, insert: before + behind }], start + before.length))
}

function isBetweenBrackets(content: CodeBlockContent): boolean {
  const cursor = content.getCursor()
  if (!cursor) return false
  const [start, end] = [cursor.start.offset, cursor.end.offset]
  return PAIRS.has(content.text.slice(Math.max(0, start - 1), start) + content.text.slice(end, end + 1))
}

/** Puts the caret behind the block, where a paragraph is made if nothing follows. */
export function leaveCode({ kivo, scrollPage, owner }: CodeBlockContent): void {
  const next =
    owner.nextContentInContext() ??
    scrollPage?.insertBefore(createBlock(kivo, emptyStates.paragraph)).firstContentInDescendant()
  if (!next) return
  next.setCursor(0, 0, true)
  showCaret(next)
}

/** Makes paragraphs of a source, parted at its empty lines. What looks like Markdown there stays the text that it was. */
export function unwrapCode({ kivo, owner, text }: CodeBlockContent): void {
  // Backslashes in what is left of a conflict would come into the file.
  if (text && isConflict(owner.getState())) return
  kivo.editor.history.cutoff()
  const parts = text.replace(/^[ \t]+/, '').split(/\n(?:[ \t]*\n)+/)
  const blocks = parts.map((part) => createBlock(kivo, { name: 'paragraph', text: part }))
  for (const block of blocks) {
    owner.parent?.insertBefore(block, owner)
    if (block.content) keepAsText(block.content)
  }
  owner.remove()
  blocks[0]?.content?.setCursor(0, 0, true)
}

const MARKUP = /markup|html|xml|svg|mathml/

/** A text in three parts, the second of which is to be selected. */
type Template = readonly [before: string, selected: string, behind: string]

/** Attributes that an element is no use without. */
const ATTRIBUTES: Readonly<Record<string, Template>> = {
  img: [' alt="" src="', '', '"'],
  input: [' type="', 'text', '"'],
  a: [' href="', '', '"'],
  link: [' rel="stylesheet" href="', '', '"'],
}

/** Writes the element that a selector before the caret describes, such as "img#logo"; false when there is none. */
export function expandTag(content: CodeBlockContent): boolean {
  const cursor = content.getCursor()
  if (!cursor?.isCollapsed || !MARKUP.test(firstWordOfInfo(content.owner.lang))) return false
  const { text } = content
  const caret = cursor.start.offset
  const selector = /\S*$/.exec(text.slice(lineBounds(text, caret)[0], caret))?.[0] ?? ''
  const element = elementOf(selector)
  if (!element) return false
  const [before, selected, behind] = element
  const start = caret - selector.length
  const place = start + before.length
  const change = { start, end: caret, insert: before + selected + behind }
  content.kivo.editor.history.cutoff()
  content.apply({ ...edited(content, [change], place), end: place + selected.length })
  return true
}

function elementOf(selector: string): Template | null {
  const [, tag = '', rest = ''] = /^(\w+)((?:[#.].*)?)$/.exec(selector) ?? []
  if (!HTML_TAGS.has(tag)) return null
  const names = { '#': '', '.': '' }
  for (const [, sign, name = ''] of rest.matchAll(/([#.])([^#.]+)/g)) names[sign === '#' ? '#' : '.'] = name
  const attributes = (names['#'] && ` id="${names['#']}"`) + (names['.'] && ` class="${names['.']}"`)
  const end = VOID_HTML_TAGS.has(tag) ? '' : `</${tag}>`
  const own = ATTRIBUTES[tag]
  if (!own) return [`<${tag}${attributes}>`, '', end]
  return [`<${tag}${own[0]}`, own[1], `${own[2]}${attributes}>${end}`]
}

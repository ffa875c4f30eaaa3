import type { AddedCloser } from '../../selection/types'
import type { BlockState } from '../../state/blockState'
import { ExportMarkdown } from '../../state/exportMarkdown'
import { MarkdownToState } from '../../state/markdownToState'
import { isClosedHtml, isOpenHtml } from '../../utils/markdown/htmlBlocks'
import { lineBounds } from '../../utils/range'
import type { CodeBlockContent } from '../content/codeBlockContent'
import { type TypedText, takeTyped } from '../writing/autoPair'
import { lastLineOf } from '../writing/unusedClosers'
import {
  addFrom,
  beginTyping,
  closersIn,
  endTyping,
  isAddedFrom,
  keepAdded,
  lengthAdded,
} from '../writing/writing'
import { blocksReadInSource } from './leftText'
import { paragraphBelow } from './textBelow'
import { completeFrontMatter } from './typedFrontMatter'
import { acceptMargin, dropMargin, isIndentedByHand } from './typedMargin'

// The engine writes the line that ends a source, such as "```". Who types it as the last one means the same: it goes at
// Enter, with the caret below the block, or when the block is left in another way.

/** A line that every source can hold. */
const SAMPLE = 'a: b'

/** Makes what an input has left of a source its text. Only somebody who types can end the block. */
export function takeSource(content: CodeBlockContent, typed: TypedText, inputType = ''): void {
  const isAdded = inputType.startsWith('insert')
  const isTyped = isAdded && !inputType.startsWith('insertFrom')
  const wasEnded = endOf(content) !== undefined
  const [place] = typed.steps[0] ?? []
  if (isTyped && place) beginTyping(content, place)
  else endTyping(content)
  if (isAdded && place && place.end + lengthAdded(content) >= content.text.length)
    addFrom(content, place.start)
  takeTyped(content, typed)
  if (isTyped) {
    acceptClosingTag(content, typed.start)
    acceptMargin(content, typed.start)
    dropMargin(content, typed.start, place?.insert.length ?? 0, isFirstLine(content, typed.start))
  }
  const [lastLine] = lineBounds(content.text, content.text.length)
  if (wasEnded || isAddedFrom(content, lastLine)) awaitEnd(content)
  if (isTyped && isIndentedByHand(content.owner)) completeFrontMatter(content.owner)
}

/** HTML begins with its first tag, other sources behind a line that opens them. */
const isFirstLine = ({ text, owner }: CodeBlockContent, caret: number): boolean =>
  text.slice(0, caret).split('\n', 3).length === (owner.blockName === 'html-block' ? 2 : 1)

const endOf = (content: CodeBlockContent): AddedCloser | undefined =>
  closersIn(content).find(({ kind }) => kind === 'last line')

/** The last line of a source has been typed: what ends the block there waits to go. */
export function awaitEnd(content: CodeBlockContent): void {
  const { text, kivo } = content
  const { closers } = kivo.editor
  const others = closersIn(content).filter(({ kind }) => kind !== 'last line')
  const before = textBeforeEnd(content, lastTyped(text))
  closers.set(content, before === null ? others : [...others, lastLineOf(text, before)])
}

/** The last line of a source without the blanks that Enter has taken over from the one above. */
function lastTyped(text: string): string {
  const [start] = lineBounds(text, text.length)
  const above = start > 0 ? text.slice(lineBounds(text, start - 1)[0], start - 1) : ''
  const line = text.slice(start)
  const [indentation = ''] = /^[ \t]*(?=\S)/.exec(above) ?? []
  return line.startsWith(indentation) ? line.slice(indentation.length) : line
}

/**
 * What the source keeps of a line at which its block ends when it is read, as of the last one of a formula with the mark behind
 * it; null when the block goes on.
 */
function textBeforeEnd({ owner, kivo }: CodeBlockContent, line: string): string | null {
  const state = owner.getState()
  if (!line.trim() || !('text' in state) || state.name === 'html-block') return null
  const sample: BlockState = { ...state, text: SAMPLE }
  const lines = new ExportMarkdown().generate([sample]).trimEnd().split('\n')
  const source = [...lines.slice(0, -1), line, '', SAMPLE].join('\n')
  const read = new MarkdownToState(kivo.options).generate(source)
  const [first] = read
  const isEnd = read.length === 2 && first?.name === state.name && 'text' in first
  return isEnd && first.text.startsWith(SAMPLE) ? first.text.slice(SAMPLE.length).trim() : null
}

/** A closing tag or `-->` that was typed where only the one that the engine has added follows takes its place. */
function acceptClosingTag(content: CodeBlockContent, caret: number): void {
  const { text, owner, kivo } = content
  if (owner.blockName !== 'html-block' || text[caret - 1] !== '>') return
  const [closing = '', name = ''] = /(?:<\/([a-z\d-]+)|--)>$/.exec(text.slice(0, caret)) ?? []
  if (!closing || text.slice(caret).trim() !== closing) return
  const before = text.slice(0, caret)
  const count = (pattern: string): number => before.match(new RegExp(pattern, 'g'))?.length ?? 0
  // One that ends an element within leaves the added one its own.
  if (name && count(`<${name}(?=[\\s>])`) > count(closing)) return
  // On a line of its own, it stands where the other one stood.
  const [wanted = ''] = /[ \t]*(?=<)/.exec(text.slice(caret)) ?? []
  const [line] = lineBounds(text, caret)
  const [blanks] = /^[ \t]*(?=(?:<[^<\n]*>|-->)$)/.exec(before.slice(line)) ?? []
  const margin = blanks === undefined ? [] : [{ start: line, end: line + blanks.length, insert: wanted }]
  kivo.editor.transactions.thenConvert(() => {
    content.edit([...margin, { start: caret, end: text.length, insert: '' }])
    const { length: end } = content.text
    content.setCursor(end, end, true)
  })
}

/** Enter behind the line that ends a source leads below its block. False anywhere else. */
export function leaveEndedSource(content: CodeBlockContent): boolean {
  const { kivo, owner, text } = content
  const { closers, transactions } = kivo.editor
  const cursor = content.getCursor()
  const end = endOf(content)
  const start = end ? end.close.start : startOfGap(content)
  if (start === null || !cursor?.isCollapsed || cursor.end.offset !== text.length) return false
  closers.set(
    content,
    closersIn(content).filter((closer) => closer !== end),
  )
  transactions.isolate()
  content.edit({ start, end: text.length, insert: '' })
  content.update()
  const below = paragraphBelow(owner)
  content.leaveText()
  // Taken back, the line is one of the source.
  keepAdded(content)
  if (start === 0 && isIndentedByHand(owner)) owner.remove()
  below?.firstContentInDescendant()?.setCursor(0, 0, true)
  return true
}

/**
 * HTML ends behind what closes it, or else at an empty line, and so does code that was begun by four blanks. A formula ends
 * with the line that has its closing mark.
 */
function startOfGap(content: CodeBlockContent): number | null {
  const { owner, text } = content
  if (owner.blockName === 'math-block')
    return blocksReadInSource(content, owner.getState()) ? text.length : null
  if (owner.blockName === 'html-block' && isClosedHtml(text)) return text.trimEnd().length
  const isByHand = isIndentedByHand(owner)
  // Blanks alone are no code.
  if (isByHand && !text.trim()) return 0
  const canEnd = owner.blockName === 'html-block' ? !isOpenHtml(text) : isByHand
  return canEnd && /\S[ \t]*\n[ \t]*$/.test(text) ? text.trimEnd().length : null
}

import { CODE_INDENT } from '../../utils/indentation'
import { lineBounds } from '../../utils/range'
import type { Block } from '../base/block'
import type { Content } from '../base/content'
import type { CodeBlockContent } from '../content/codeBlockContent'
import { typedBefore } from '../writing/writing'
import { marginsOf } from './lineBelow'
import { holdersOf, isWrittenInFull, openBlockOf } from './typedMarks'
import { marginOfNote } from './typedNote'

// Whoever types a source as it stands in a file begins each of its lines with the margin of the item or quote around it. The
// engine writes that by itself.

/** Of sources whose first line was typed behind a margin: their authors type it in the others, too. */
const margins = new WeakMap<Content, string>()

/** Takes the margin from a line whose first word has just been begun, with `length` letters. */
export function dropMargin(content: Content, caret: number, length: number, isFirst: boolean): void {
  const { text, kivo } = content
  const { start = caret } = typedBefore(content, caret) ?? {}
  const typed = text.slice(start, caret)
  const margin = isFirst ? marginAround(content) : margins.get(content)
  // Taken back, it belongs to the first line, and so it does to the others.
  const isTakenBack = !isFirst && margin && text.startsWith(margin)
  if (!margin || isTakenBack || !typed.startsWith(margin) || !/\S$/.test(typed)) return
  const isWord = typed.slice(margin.length, -length).trim() !== ''
  // Only blanks that Enter has taken over from the line above stand before it.
  if (isWord || typed === margin || text.slice(lineBounds(text, caret)[0], start).trim()) return
  margins.set(content, margin)
  kivo.editor.transactions.thenConvert(() => {
    content.edit({ start, end: start + margin.length, insert: '' })
    content.setCursor(caret - margin.length, caret - margin.length, true)
  })
}

/** Empty unless the author has typed the marks of all that the source stands in. */
function marginAround(content: Content): string {
  const { root, blocks } = holdersOf(content)
  if (!blocks.every(isWrittenInFull)) return ''
  const open = blocks.map((block) => ({ ...openBlockOf(block, content.kivo.options), gap: 1 }))
  return marginOfNote(root) + (marginsOf(open).at(-1) ?? '')
}

/** Code that somebody has begun by typing its margin, with the numbers of the lines before which he has typed it. */
const indented = new WeakMap<Block, Set<number>>()

export const isIndentedByHand = (code: Block): boolean => indented.has(code)

export function rememberMargin(code: Block): void {
  indented.set(code, new Set([0]))
}

/** In a file, each of its lines begins with that margin: typed once more, it is not doubled. */
export function acceptMargin(content: CodeBlockContent, caret: number): void {
  const { text, owner, kivo } = content
  const lines = indented.get(owner)
  if (caret !== text.length || !lines) return
  const [, last = '', typed = ''] = /(?:^|\n)( *)\S[^\n]*\n( +)$/.exec(text) ?? []
  if (typed.length !== last.length + CODE_INDENT) return
  lines.add(text.split('\n').length - 1)
  kivo.editor.transactions.thenConvert(() => {
    const start = caret - typed.length
    content.edit({ start, end: caret, insert: '' })
    content.setCursor(start, start, true)
  })
}

/**
 * The lines of such code as they stand in a file, behind its margin. A line that `isOutside` of the code has none, unless
 * its author has typed it.
 */
export function linesOfCode(
  code: Block,
  text: string,
  isOutside: (line: string) => boolean,
): readonly string[] {
  const typed = indented.get(code)
  return text
    .split('\n')
    .map((line, place) => (!typed?.has(place) && isOutside(line) ? line : ' '.repeat(CODE_INDENT) + line))
}

import { countBefore } from '@quirelle/primitives'
import { canEndAt, isBetweenWords } from './divideText'
import { fromRange, getNodeAndOffset, type PagePosition, textsOf } from './pagePosition'
import type { Passage } from './passage'

/** How many characters at the end of a passage may hold its last line, or that and some before it. */
const LAST_LINE = 200
const LAST_LINES = 1000
/** How long a word may be that is tried in the line before. */
const WORD = 200

/**
 * The last lines that had no room for the next word, by where they end. As long as they end there, they need not be measured:
 * that takes longer than all else that a key does in a line of many formats.
 */
const fullLines = new WeakMap<HTMLElement, string>()

/**
 * Where in the text the next passage has to begin instead when its first word would still fit into the last line of this
 * one: that would end for no reason that the reader can see. It is the start of the last line that can be moved, which may
 * be the start of the passage.
 */
export function lineToMove(passage: Passage, next: Passage, text: string): number | null {
  const { stretch, element } = passage
  const source = text.slice(stretch.start, stretch.end)
  const wordEnd = firstWordEnd(text.slice(next.stretch.start, next.stretch.end))
  const firstWord = lineOf(
    rectsBetween(getNodeAndOffset(next.element, 0), getNodeAndOffset(next.element, wordEnd)),
    'first',
  )
  const end = endOf(element)
  if (!end || !firstWord) return null
  const { width: room, left, bottom } = element.getBoundingClientRect()
  const shown = [end.left - left, end.right - left, bottom - end.bottom, firstWord.width, room].join()
  if (fullLines.get(element) === shown) return null
  const rectsIn = rectsOf(element)
  const lastLine = lastLineOf(rectsIn, source.length)
  if (!lastLine || lastLine.width + firstWord.width > room) {
    fullLines.set(element, shown)
    return null
  }

  const from = Math.max(0, source.length - LAST_LINES)
  let { top } = lastLine
  let wordStart = source.length
  for (let place = source.length - 1; place > from; place--) {
    if (!isBetweenWords(source, place) || /\s/.test(source.charAt(place))) continue
    const start = lineOf(rectsIn(place, wordStart), 'first')
    if (start && start.bottom <= top + 1) {
      const seam = stretch.start + wordStart
      if (canEndAt(stretch, seam, text)) return seam
      top = start.top
    }
    wordStart = place
  }
  return from === 0 ? stretch.start : null
}

/** The last that is seen of a passage. */
function endOf({ lastChild }: HTMLElement): DOMRect | undefined {
  for (let node = lastChild; node; node = node.previousSibling) {
    const seen = rectsWhen((range) => range.selectNode(node)).at(-1)
    if (seen) return seen
  }
  return undefined
}

/** The browser takes its time over each format that it is asked about. */
function lastLineOf(rectsIn: RectsIn, end: number): DOMRect | null {
  const rects = rectsIn(Math.max(0, end - LAST_LINE), end)
  const line = lineOf(rects, 'last')
  const isWhole = line && rects.some(({ bottom }) => bottom <= line.top + 1)
  return isWhole ? line : lineOf(rectsIn(Math.max(0, end - LAST_LINES), end), 'last')
}

function firstWordEnd(text: string): number {
  let end = Math.min(1, text.length)
  while (end < Math.min(text.length, WORD) && !isBetweenWords(text, end)) end++
  return end
}

/** Where the characters between two offsets are seen. */
type RectsIn = (start: number, end: number) => DOMRect[]

/** Knows the texts of a passage, which has a thousand of them: so many places are asked for that each may not walk through all. */
function rectsOf(passage: HTMLElement): RectsIn {
  const [texts, ends]: [Text[], number[]] = [[], []]
  const walker = textsOf(passage)
  let length = 0
  for (let text = walker.nextNode(); text instanceof Text; text = walker.nextNode()) {
    length += text.length
    texts.push(text)
    ends.push(length)
  }
  const positionAt = (offset: number): PagePosition => {
    const index = countBefore(ends, (end) => end < offset)
    const [node, end] = [texts[index], ends[index]]
    return node && end !== undefined
      ? { node, offset: offset - end + node.length }
      : getNodeAndOffset(passage, offset)
  }
  return (start, end) => rectsBetween(positionAt(start), positionAt(end))
}

const rectsBetween = (from: PagePosition, to: PagePosition): DOMRect[] =>
  rectsWhen((range) => {
    range.setStart(from.node, from.offset)
    range.setEnd(to.node, to.offset)
  })

const rectsWhen = (select: (range: Range) => void): DOMRect[] =>
  fromRange((range) => {
    select(range)
    return [...range.getClientRects()].filter(({ width }) => width > 0)
  })

/** The rectangle around what stands on the first or the last line of some text. */
function lineOf(rects: readonly DOMRect[], which: 'first' | 'last'): DOMRect | null {
  const edge = which === 'first' ? rects[0] : rects.at(-1)
  if (!edge) return null
  const middle = (edge.top + edge.bottom) / 2
  const line = rects.filter(({ top, bottom }) => top < middle && middle < bottom)
  const [left, right] = [
    Math.min(...line.map((rect) => rect.left)),
    Math.max(...line.map((rect) => rect.right)),
  ]
  return new DOMRect(left, edge.top, right - left, edge.height)
}

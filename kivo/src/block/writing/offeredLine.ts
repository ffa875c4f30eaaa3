import type { Content } from '../base/content'

/**
 * A line that Enter has begun below a text. The marks of the quotes and items in which that stands are an offer: their author
 * may type them, too.
 */
export interface OfferedLine {
  /** The text above. */
  readonly above: Content
  /** The marks that were typed in the empty lines between the two. */
  readonly gaps: readonly string[]
  /** What Enter has brought along from behind the caret. */
  readonly tail: string
  /** The marks of quotes that have been typed in this line, and are accepted. */
  readonly marks: string
  /** The text as the last key has left it. One that was changed in any other way is offered nothing. */
  readonly left: string
  /** How much of that was typed. */
  readonly length: number
  /** The margin of a footnote has been typed in it, and is accepted. */
  readonly isInNote?: boolean
}

/** By their texts, as long as the caret is there. */
const offers = new WeakMap<Content, OfferedLine>()

/** What Enter has brought to a text from behind the caret. */
const tails = new WeakMap<Content, string>()

/**
 * Texts whose list or quote was begun in front of such a tail: that only stands there, and is no part of the list or the
 * quote.
 */
const borrowed = new WeakSet<Content>()

export const offeredLine = (content: Content): OfferedLine | undefined => offers.get(content)

export function offer(content: Content, line: OfferedLine): void {
  offers.set(content, line)
}

/** The author of a line has said where it stands, and is offered nothing more. */
export function acceptOffer(content: Content): void {
  offers.delete(content)
}

export function withdrawOffer(content: Content): void {
  offers.delete(content)
  tails.delete(content)
}

/** What Enter has brought to the line in which somebody writes. */
export const tailOf = (content: Content): string => tails.get(content) ?? ''

/** The line is that of another block now. */
export function moveTail(content: Content, from: Content): void {
  const tail = tailOf(from)
  if (tail) tails.set(content, tail)
  if (borrowed.has(from)) borrowed.add(content)
}

/** A list or a quote has been begun in front of what Enter has brought there. */
export function borrowTail(content: Content): void {
  if (tailOf(content)) borrowed.add(content)
}

/** Whether nobody has written in a line: at most, what stood behind the place where its list or quote was begun is behind the caret. */
export const isEmptyLine = (content: Content): boolean =>
  !content.text ||
  (borrowed.has(content) && content.text === tailOf(content) && content.getCursor()?.start.offset === 0)

/** Lets Enter do its work in a text, and offers its author the line that this has begun. */
export function offerLineBelow(content: Content, enter: () => void): void {
  const { kivo } = content
  const isEmpty = isEmptyLine(content) || !content.text.trim()
  const isBorrowed = borrowed.has(content)
  const line = offeredLine(content)
  enter()
  const below = kivo.editor.activeContentBlock
  const cursor = below?.getCursor()
  if (!below || !cursor?.isCollapsed || cursor.end.offset > 0) return
  tails.set(below, below.text)
  if (isBorrowed) borrowed.add(below)
  const begun = { marks: '', left: below.text, length: 0, tail: below.text }
  const above = content.outMostBlock ? content : aboveIn(below)
  // An empty line leaves its list or quote, but what stands above is still open to those who go on with it.
  if (!isEmpty) {
    if (above && below !== content) offer(below, { above, gaps: [], ...begun })
  } else if (line) offer(below, { ...line, gaps: [...line.gaps, line.marks.trimEnd()], ...begun })
}

/** The text above a new line, when Enter has made a table or an alert of the one in which it was pressed. */
const aboveIn = (below: Content): Content | null =>
  below.parent?.prev ? below.previousContentInContext() : below

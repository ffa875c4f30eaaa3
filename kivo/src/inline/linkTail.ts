import { decodeMarkdownString, isPunctuationEscape } from '../utils/markdownEscape'
import type { ReferenceInfo } from './token'

/** Destination and title of a link, and where the ")" after them stands. */
interface LinkTail extends ReferenceInfo {
  readonly end: number
}

const isSpace = (character: string | undefined): boolean =>
  character === ' ' || character === '\t' || character === '\n' || character === '\r'

const TITLE_CLOSERS: Readonly<Record<string, string>> = { '"': '"', "'": "'", '(': ')' }

/** Reads what stands in a link's parentheses: `[text](<destination> "title")`. */
export class LinkTailReader {
  /** Parentheses that are known to have no partner before the next blank. */
  private readonly unbalanced = new Set<number>()

  constructor(private readonly text: string) {}

  /** Reads from after the opening parenthesis on; null when it is no link's. */
  read(start: number): LinkTail | null {
    const { text } = this
    const destinationStart = this.skipSpace(start)
    if (destinationStart < 0) return null
    const destination =
      text[destinationStart] === '<' ? this.readBracketed(destinationStart) : this.readBare(destinationStart)
    if (!destination) return null

    const titleStart = this.skipSpace(destination.end)
    if (text[titleStart] === ')') return this.tail(destination.content, '', titleStart)
    const title = titleStart > destination.end ? this.readTitle(titleStart) : null
    const end = title ? this.skipSpace(title.end) : -1
    return title && text[end] === ')' ? this.tail(destination.content, title.content, end) : null
  }

  private tail(href: string, title: string, end: number): LinkTail {
    return { href: decodeMarkdownString(href), title: decodeMarkdownString(title), end }
  }

  private isBlankLine(start: number): boolean {
    let index = start
    while (this.text[index] === ' ' || this.text[index] === '\t') index++
    return this.text[index] === '\n' || this.text[index] === '\r'
  }

  /** Skips blanks and at most one line ending; -1 when there are more. */
  private skipSpace(start: number): number {
    let index = start
    let lineEndings = 0
    while (isSpace(this.text[index])) {
      const isLineEnding =
        this.text[index] === '\n' || (this.text[index] === '\r' && this.text[index + 1] !== '\n')
      if (isLineEnding && ++lineEndings > 1) return -1
      index++
    }
    return index
  }

  private readBracketed(start: number): { content: string; end: number } | null {
    const { text } = this
    for (let index = start + 1; index < text.length; index++) {
      const character = text[index]
      if (character === '>') return { content: text.slice(start + 1, index), end: index + 1 }
      if (character === '<' || character === '\n' || character === '\r') return null
      if (isPunctuationEscape(text, index)) index++
    }
    return null
  }

  /** Without angle brackets a destination ends at a blank, and its parentheses are balanced. */
  private readBare(start: number): { content: string; end: number } | null {
    const { text } = this
    if (this.unbalanced.has(start - 1)) return null
    const open: number[] = []
    let index = start
    for (; index < text.length; index++) {
      const code = text.charCodeAt(index)
      if (code <= 0x20 || code === 0x7f) break
      if (text[index] === '(') open.push(index)
      else if (text[index] === ')' && open.pop() === undefined) break
      else if (isPunctuationEscape(text, index)) index++
    }
    if (open.length === 0) return { content: text.slice(start, index), end: index }
    // The last of them is followed by balanced text; all others would be read to the same end in vain.
    open.pop()
    for (const parenthesis of open) this.unbalanced.add(parenthesis)
    return null
  }

  private readTitle(start: number): { content: string; end: number } | null {
    const { text } = this
    const closer = TITLE_CLOSERS[text[start] ?? '']
    if (!closer) return null
    for (let index = start + 1; index < text.length; index++) {
      const character = text[index]
      if (character === closer) return { content: text.slice(start + 1, index), end: index + 1 }
      if (character === '(' && closer === ')') return null
      if (character === '\n' && this.isBlankLine(index + 1)) return null
      if (isPunctuationEscape(text, index)) index++
    }
    return null
  }
}

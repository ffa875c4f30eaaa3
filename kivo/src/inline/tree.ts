import { VOID_HTML_TAGS } from '../config/htmlTags'
import { FORMAT_BY_MARK } from '../config/inlineFormats'
import { type BareLinkCandidate, isLinkBoundary, readBareLink } from './autoLinks'
import { trimmedEnd } from './characters'
import { type DelimiterRun, type DelimiterSpan, isLooseMark, pairDelimiters } from './delimiters'
import { leadingSources } from './htmlTag'
import type { FormatToken, HtmlTagToken, InlineToken } from './token'

/** A stretch of text with what was found in it: tokens without the text between them, and delimiters to pair. */
interface ScannedText {
  readonly text: string
  readonly start: number
  readonly end: number
  readonly tokens: readonly InlineToken[]
  readonly runs: readonly DelimiterRun[]
}

/**
 * Makes the tree of tokens: fills in the text between them, and puts into emphasis and into paired HTML tags what these
 * hold. Of two containers that cross each other the first one counts.
 */
export function buildTree(scanned: ScannedText, bareLinks: readonly BareLinkCandidate[] = []): InlineToken[] {
  const { tokens } = scanned
  if (tokens.length + scanned.runs.length + bareLinks.length === 0) return textOnly(scanned)
  const spans = pairDelimiters(bareLinks.length > 0 ? runsOutsideLinks(scanned, bareLinks) : scanned.runs)
  const closingTags = pairTags(tokens)
  const builder = new TreeBuilder(scanned)
  const never = scanned.end + 1

  let nextToken = 0
  let nextSpan = 0
  let nextLink = 0
  for (;;) {
    const token = tokens[nextToken]
    const span = spans[nextSpan]
    const link = bareLinks[nextLink]
    const tokenStart = token?.range.start ?? never
    const spanStart = span?.start ?? never
    const start = Math.min(tokenStart, spanStart, link?.start ?? never)
    if (builder.leaveBefore(start)) continue
    if (token && start === tokenStart) {
      builder.addToken(token, closingTags.get(token))
      nextToken++
    } else if (span && start === spanStart) {
      builder.openSpan(span)
      nextSpan++
    } else if (link) {
      builder.addBareLink(link)
      nextLink++
    } else return builder.root
  }
}

/** A list of tokens that is being filled, and the part of the text that it covers. */
interface Level {
  readonly list: InlineToken[]
  readonly start: number
  readonly end: number
  /** Where the text goes on after the container that holds the list. */
  readonly next: number
  readonly allowsLinks: boolean
}

class TreeBuilder {
  readonly root: InlineToken[] = []
  private readonly text: string
  private readonly outer: Level[] = []
  private level: Level
  /** The end of what the tree covers so far. */
  private position: number

  constructor({ text, start, end }: ScannedText) {
    this.text = text
    this.position = start
    this.level = { list: this.root, start, end, next: end, allowsLinks: true }
  }

  /** Completes the current list when what comes at `start` is no part of it; false for the outermost one. */
  leaveBefore(start: number): boolean {
    const { list, end, next } = this.level
    if (start < end) return false
    this.addText(end)
    const last = list.at(-1)
    if (last?.type === 'soft_line_break' || last?.type === 'hard_line_break')
      last.isAtEnd = last.range.end === end
    this.position = next
    const outer = this.outer.pop()
    if (outer) this.level = outer
    return outer !== undefined
  }

  /** Adds a token; an opening tag with all that stands before `closingTag`. */
  addToken(token: InlineToken, closingTag: HtmlTagToken | undefined): void {
    const { start, end } = token.range
    if (start < this.position) return
    this.addText(start)
    this.add(token)
    this.position = end
    if (token.type !== 'html_tag' || !closingTag || closingTag.range.end > this.level.end) return

    const { range, openTag } = closingTag
    const content = this.text.slice(end, range.start)
    const sources = token.tag === 'picture' ? leadingSources(content) : ''
    token.openTag += sources
    token.closeTag = openTag
    token.content = content.slice(sources.length)
    token.raw = this.text.slice(start, range.end)
    token.range = { start, end: range.end }
    const contentStart = end + sources.length
    this.enter({
      list: token.children,
      start: contentStart,
      end: range.start,
      next: range.end,
      allowsLinks: false,
    })
  }

  openSpan({ start, end, markerLength }: DelimiterSpan): void {
    if (start < this.position || end > this.level.end) return
    this.addText(start)
    const innerStart = start + markerLength
    const closerStart = end - markerLength
    let innerEnd = closerStart
    while (innerEnd > innerStart && this.text[innerEnd - 1] === '\\') innerEnd--
    const marker = this.text.slice(start, innerStart)
    const token: FormatToken = {
      type: FORMAT_BY_MARK.get(marker) ?? 'em',
      raw: this.text.slice(start, end),
      range: { start, end },
      marker,
      backlash: this.text.slice(innerEnd, closerStart),
      children: [],
    }
    this.add(token)
    const { allowsLinks } = this.level
    this.enter({ list: token.children, start: innerStart, end: innerEnd, next: end, allowsLinks })
  }

  addBareLink({ start: earliest, at }: BareLinkCandidate): void {
    const { level, position, text } = this
    // An e-mail address may have its first characters taken away by emphasis.
    const start = at === undefined ? earliest : Math.max(earliest, position)
    const isPossible = start === level.start || isLinkBoundary(text[start - 1])
    if (!level.allowsLinks || start < position || !isPossible) return
    const link = readBareLink(text, start, level.end, at)
    if (!link) return
    this.addText(start)
    const { end, ...address } = link
    const raw = text.slice(start, end)
    this.add({ type: 'auto_link_extension', raw, range: { start, end }, ...address })
    this.position = end
  }

  private add(token: InlineToken): void {
    this.level.list.push(token)
  }

  private enter(level: Level): void {
    this.outer.push(this.level)
    this.level = level
    this.position = level.start
  }

  private addText(end: number): void {
    if (end <= this.position) return
    addText(this.level.list, this.text, this.position, end)
    this.position = end
  }
}

function addText(list: InlineToken[], text: string, start: number, end: number): void {
  const raw = text.slice(start, end)
  const content = end === text.length ? raw.slice(0, trimmedEnd(raw)) : raw
  list.push({ type: 'text', raw, range: { start, end }, content })
}

function textOnly({ text, start, end }: ScannedText): InlineToken[] {
  const list: InlineToken[] = []
  if (start < end) addText(list, text, start, end)
  return list
}

/** Opening tags with the tags that close them: each closing tag belongs to the last open one of its name. */
function pairTags(tokens: readonly InlineToken[]): Map<InlineToken, HtmlTagToken> {
  const pairs = new Map<InlineToken, HtmlTagToken>()
  const unclosed = new Map<string, HtmlTagToken[]>()
  for (const token of tokens) {
    if (token.type !== 'html_tag') continue
    const { tag, kind, openTag } = token
    const sameName = unclosed.get(tag)
    if (kind === 'closing-tag') {
      const opener = sameName?.pop()
      if (opener) pairs.set(opener, token)
    } else if (kind === 'tag' && !VOID_HTML_TAGS.has(tag) && !openTag.endsWith('/>')) {
      if (sameName) sameName.push(token)
      else unclosed.set(tag, [token])
    }
  }
  return pairs
}

/** The delimiter runs without those that are part of a bare address. Only a loose mark may end inside one. */
function runsOutsideLinks(
  { text, start: textStart, end, tokens, runs }: ScannedText,
  candidates: readonly BareLinkCandidate[],
): readonly DelimiterRun[] {
  if (runs.length === 0) return runs
  const links: { start: number; end: number }[] = []
  let position = textStart
  let nextToken = 0
  for (const { start: earliest, at } of candidates) {
    // The destination of a link is no bare address, which would go on behind that link.
    for (; (tokens[nextToken]?.range.start ?? Infinity) <= earliest; nextToken++)
      position = Math.max(position, tokens[nextToken]?.range.end ?? 0)
    let start = Math.max(earliest, position)
    while (text[start] === '_') start++
    const isPossible = start === textStart || isLinkBoundary(text[start - 1])
    const link = start >= earliest && isPossible ? readBareLink(text, start, end, at) : null
    if (!link) continue
    links.push({ start, end: link.end })
    position = link.end
  }
  let next = 0
  return runs.filter(({ char, left }) => {
    while ((links[next]?.end ?? Infinity) <= left) next++
    return isLooseMark(char) || left < (links[next]?.start ?? Infinity)
  })
}

/*
 * Splits inline Markdown into tokens and delimiter runs in one pass. The scan steps over plain
 * characters and hands each possible mark to a reader, which records what it finds and returns the
 * offset to go on from. Brackets wait on a stack; when a closing one finds a target, the tokens
 * and runs gathered since its opener are cut out of the shared lists and become the children of a
 * link or picture. Whatever fails to match adds no token and so stays text.
 */
import { FORMAT_BY_MARK, INLINE_FORMATS, markCharacters } from '../config/inlineFormats'
import { CHARACTER_REFERENCE, decodeCharacterReference, isPunctuationEscape } from '../utils/markdownEscape'
import { readAutoLink } from './autoLinks'
import { codePointAfter, codePointBefore, isBlank } from './characters'
import { BacktickRuns, codeSpanContent } from './codeSpans'
import { type DelimiterRun, delimiterFlanking, isCjkLabelCloser, isDivisible } from './delimiters'
import { getAttributes, readRawHtml } from './htmlTag'
import { type BracketOpener, imageToken, LinkReader, linkToken } from './links'
import { type InlineFeatures, type LeafSource, readMarkedLeaf } from './markedLeaves'
import { MarkFinder } from './markFinder'
import type { InlineLabels, InlineToken, TokenBase } from './token'
import { buildTree } from './tree'

const FORMAT_MARKS = markCharacters()
/** Characters at which something other than text may begin. */
const MARKS = `\n\\\`<&[]!$^{:${FORMAT_MARKS}`
/**
 * A table by character code keeps the check in the main loop to one lookup. Codes from 128 on are
 * text without a lookup.
 */
const IS_MARK = Array.from({ length: 128 }, (_, code) => MARKS.includes(String.fromCharCode(code)))

/**
 * The sticky flag lets it match only exactly at lastIndex, which therefore has to be set before
 * each use.
 */
const REFERENCE = new RegExp(CHARACTER_REFERENCE, 'iy')

/**
 * Reads a text once, from left to right, and so settles what binds tighter: a code span, a tag or a formula takes
 * everything inside it, brackets pair around these, and emphasis pairs around brackets. What it finds are the tokens
 * without the text between them, and the delimiter runs that are still to pair.
 */
export class InlineScanner {
  /**
   * In source order. A closed link replaces the tokens that it takes in, so the list holds the
   * outer ones only.
   */
  readonly tokens: InlineToken[] = []
  readonly runs: DelimiterRun[] = []
  private readonly source: LeafSource
  private readonly backticks: BacktickRuns
  private readonly links: LinkReader
  /**
   * Brackets still open, innermost last. The place of one in this list is its depth.
   */
  private readonly openers: BracketOpener[] = []
  /** Links hold no links: openers below this depth can only begin images. */
  private linksFrom = 0

  constructor(
    private readonly text: string,
    private readonly end: number,
    labels: InlineLabels,
    features: InlineFeatures,
  ) {
    this.source = { text, finder: new MarkFinder(text), features }
    this.backticks = new BacktickRuns(text)
    this.links = new LinkReader(text, labels)
  }

  /**
   * Each reader has to return an offset beyond the one it was given, or this loop would not end.
   */
  scan(start: number): void {
    let index = start
    while (index < this.end) {
      const code = this.text.charCodeAt(index)
      index = code < 128 && IS_MARK[code] ? this.readMark(index) : index + 1
    }
  }

  /** Reads what begins at a mark and returns the place to go on from. */
  private readMark(index: number): number {
    // Leaves come before the switch, so that nothing inside one is read as a bracket or a
    // delimiter.
    const leaf = readMarkedLeaf(this.source, index)
    if (leaf) {
      const { type, marker, contentEnd, end } = leaf
      const content = this.text.slice(index + marker.length, contentEnd)
      const { raw, range } = this.covering(index, end)
      this.tokens.push({ type, raw, range, marker, content })
      return end
    }
    switch (this.text[index]) {
      case '\\':
        return this.readBackslash(index)
      case '`':
        return this.readBackticks(index)
      case '<':
        return this.readAngleBracket(index)
      case '&':
        return this.readCharacterReference(index)
      case '\n':
        return this.readLineBreak(index)
      case '!':
        return this.beginsPicture(index + 1) ? this.openBracket(index, true) : index + 1
      case '[':
        return this.openBracket(index, false)
      case ']':
        return this.closeBracket(index)
      default:
        // A mark that began no leaf and belongs to no format is text.
        return FORMAT_MARKS.includes(this.text.charAt(index)) ? this.readDelimiters(index) : index + 1
    }
  }

  /** The caller destructures this: spreading it into the token would take most of the parsing time. */
  private covering(start: number, end: number): TokenBase {
    return { raw: this.text.slice(start, end), range: { start, end } }
  }

  private readBackslash(index: number): number {
    if (isPunctuationEscape(this.text, index)) {
      const { raw, range } = this.covering(index, index + 1)
      this.tokens.push({ type: 'backlash', raw, range, marker: raw, content: '' })
      // The token covers the backslash only, but the step is two: the escaped character must not
      // begin anything.
      return index + 2
    }
    // With a second line ending behind the first, the backslash is text.
    const breaksLine = this.text[index + 1] === '\n' && this.text[index + 2] !== '\n'
    return breaksLine ? this.addHardLineBreak(index, index + 1) : index + 1
  }

  private readBackticks(index: number): number {
    let markerEnd = index + 1
    while (this.text[markerEnd] === '`') markerEnd++
    // Only a run of the same length closes a code span. Without one the whole run is text, and
    // none of its backticks is tried again as a shorter opener.
    const closer = this.backticks.next(markerEnd - index, markerEnd)
    if (closer < 0) return markerEnd

    // The closer is as long as the opener: with two backticks at 0 and the closer at 5, the end is
    // 7.
    const end = closer + markerEnd - index
    const { content, leading, trailing } = codeSpanContent(this.text.slice(markerEnd, closer))
    const { raw, range } = this.covering(index, end)
    this.tokens.push({
      type: 'inline_code',
      raw,
      range,
      marker: this.text.slice(index, markerEnd),
      content,
      contentRange: { start: markerEnd + leading, end: closer - trailing },
      backlash: '',
    })
    return end
  }

  private readAngleBracket(index: number): number {
    // An address between angle brackets is tried first, before the same "<" is read as HTML.
    const link = readAutoLink(this.text, index)
    if (link) {
      const { end, ...address } = link
      const { raw, range } = this.covering(index, end)
      this.tokens.push({ type: 'auto_link', raw, range, marker: '<', ...address })
      return end
    }
    const html = readRawHtml(this.text, index, this.source.finder)
    // A tag that reaches beyond the scanned part is not taken; its "<" is then text.
    if (!html || html.end > this.end) return index + 1
    const { kind, tag, end } = html
    const { raw, range } = this.covering(index, end)
    const attrs = kind === 'tag' ? getAttributes(raw) : {}
    this.tokens.push({ type: 'html_tag', raw, range, tag, kind, openTag: raw, attrs, children: [] })
    return end
  }

  private readCharacterReference(index: number): number {
    REFERENCE.lastIndex = index
    const reference = REFERENCE.exec(this.text)?.[0]
    const content = reference && decodeCharacterReference(reference)
    // A reference that decodes to nothing or to itself is text, and reading goes on right behind
    // the "&".
    if (!reference || !content || content === reference) return index + 1
    const end = index + reference.length
    const { raw, range } = this.covering(index, end)
    this.tokens.push({
      type: 'html_escape',
      raw,
      range,
      escapeCharacter: reference,
      content,
    })
    return end
  }

  /** The blanks around a line ending belong to the break; of two line endings in a row the first is text. */
  private readLineBreak(lineEnd: number): number {
    const { text } = this
    if (text[lineEnd + 1] === '\n') return lineEnd + 1
    // The blanks are taken back only as far as the last token, so that ranges never overlap.
    const textStart = this.tokens.at(-1)?.range.end ?? 0
    let start = lineEnd
    while (start > textStart && isBlank(text[start - 1])) start--
    // The last two characters have to be spaces. In "ab  " before a line ending at 4, start is 2,
    // and the break takes both blanks as its marker.
    if (lineEnd - start >= 2 && text.endsWith('  ', lineEnd)) return this.addHardLineBreak(start, lineEnd)

    let end = lineEnd + 1
    while (isBlank(text[end])) end++
    const { raw, range } = this.covering(start, end)
    this.tokens.push({
      type: 'soft_line_break',
      raw,
      range,
      lineBreak: '\n',
      isAtEnd: false,
    })
    return end
  }

  private addHardLineBreak(start: number, lineEnd: number): number {
    // Only spaces are taken in here, whereas a soft break takes whatever counts as blank.
    let end = lineEnd + 1
    while (this.text[end] === ' ') end++
    const { raw, range } = this.covering(start, end)
    this.tokens.push({
      type: 'hard_line_break',
      raw,
      range,
      marker: this.text.slice(start, lineEnd),
      lineBreak: '\n',
      leadingSpaces: this.text.slice(lineEnd + 1, end),
      isAtEnd: false,
    })
    return end
  }

  private readDelimiters(index: number): number {
    const { text, features } = this.source
    const char = text[index] ?? ''
    let end = index + 1
    while (text[end] === char) end++
    const length = end - index
    if (!isDivisible(char)) {
      // A character that cannot be divided needs a run that is exactly the mark of a format, and
      // that format's option, if it has one, has to be on. Otherwise the whole run is text.
      const format = FORMAT_BY_MARK.get(text.slice(index, end))
      const option = format && INLINE_FORMATS[format].option
      // A single "~" is the mark of a subscript that has found no end.
      const isLiteral = !format || (option && !features[option]) || (length === 1 && features.superSubScript)
      if (isLiteral) return end
    }

    // Whole code points, as a character outside the basic plane takes two units and half of one
    // could not be classified.
    const before = codePointBefore(text, index)
    const after = codePointAfter(text, end)
    const flanking = delimiterFlanking(char, before, after, features.cjkEmphasis)
    const canClose = flanking.canClose || (features.cjkEmphasis && isCjkLabelCloser(text, index, end))
    this.runs.push({ char, length, left: index, right: end, canOpen: flanking.canOpen, canClose })
    return end
  }

  /** Behind a "!", a bracket does, unless it is the mark of a note at the end of a sentence. That may describe a picture, too. */
  private beginsPicture(index: number): boolean {
    if (this.text[index] !== '[') return false
    const note = readMarkedLeaf(this.source, index)
    if (note?.type !== 'footnote_identifier') return true
    // The end of the note less one is its closing bracket. Without a target there the "!" is text,
    // and the next step reads the note from its "[".
    return this.links.read({ textStart: index + 1, holdsBracket: false }, note.end - 1) !== null
  }

  private openBracket(start: number, isImage: boolean): number {
    const outer = this.openers.at(-1)
    if (outer) outer.holdsBracket = true
    // How long both lists are now: closeBracket cuts them from here to get what stands between the
    // brackets.
    const firstToken = this.tokens.length
    const firstRun = this.runs.length
    const textStart = start + (isImage ? 2 : 1)
    this.openers.push({ start, textStart, isImage, firstToken, firstRun, holdsBracket: false })
    return textStart
  }

  private closeBracket(index: number): number {
    const opener = this.openers.pop()
    if (!opener) return index + 1
    const depth = this.openers.length
    const { isImage } = opener
    // In "[a [b](x) c](y)" the inner link closes at depth 1 and sets linksFrom to 1. The outer
    // bracket closes at depth 0, which is below that, so it becomes no link.
    const isInsideLink = depth < this.linksFrom
    // The opener at this depth is gone. Lowering the limit lets a later bracket at the same depth
    // begin a link again, while those further out stay barred.
    this.linksFrom = Math.min(this.linksFrom, depth)
    const target = isImage || !isInsideLink ? this.links.read(opener, index) : null
    // The opener is dropped, but its tokens and runs stay in the lists, where an outer bracket or
    // the whole text can still use them.
    if (!target) return index + 1

    // What stands between the brackets pairs among itself.
    const children = buildTree({
      text: this.text,
      start: opener.textStart,
      end: index,
      tokens: this.tokens.splice(opener.firstToken),
      runs: this.runs.splice(opener.firstRun),
    })
    const toToken = isImage ? imageToken : linkToken
    // The source as written, with the marks in it.
    const description = this.text.slice(opener.textStart, index)
    this.tokens.push(toToken(this.covering(opener.start, target.end), description, target, children))
    // Only a link bars the brackets around it; a picture may stand inside a link.
    if (!isImage) this.linksFrom = depth
    return target.end
  }
}

import { countBefore } from '@quirelle/primitives'
import { WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { FORMAT_ELEMENTS } from '../config/inlineFormats'
import type { KivoOptions } from '../config/options'
import { parseInline } from '../inline/parseInline'
import { tokenEvents } from '../inline/projections'
import { type InlineToken, isFormatToken, type SourceRange } from '../inline/token'
import { asText } from '../state/textLines'
import { trimBlankStart } from '../utils/markdown/blanks'
import { BLOCKS, textsIn } from './pastedWhiteSpace'

/** What is no syntax, or means everywhere what it means here. */
const PLAIN: ReadonlySet<InlineToken['type']> = new Set([
  'text',
  'backlash',
  'soft_line_break',
  'hard_line_break',
  'auto_link_extension',
])

/** Marks within others are found only once those are text. */
const MOST_LEVELS = 10

/** A line that begins with one of these begins with its marks. */
const WITH_MARKS = ['a', ...WRITTEN_AS_HTML, ...FORMAT_ELEMENTS].join()

/** Text that stands above a line in its paragraph. */
const LINE_ABOVE = 'x\n'

/** Gives the texts of a page the backslashes with which Markdown reads them as they are. */
export function escapeTexts(root: HTMLElement, options: KivoOptions): void {
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node instanceof Text; node = walker.nextNode()) {
    if (!node.data.trim() || node.parentElement?.closest('pre, code')) continue
    const text = withoutMarks(node.data, options)
    node.data = withoutBlockMarks(node, isBesideMarks(node) ? withoutLooseMarks(text, node) : text)
  }
}

/** Before a small letter stands no title: "# apt install", "# of pages". */
const NUMBER_OR_SIGN = /^[\s>]*(?:\d{1,9}(?=[.)](?:\s|$))|(?=[-+*](?:\s|$)|#\s+\p{Ll}|(?:~{3,}|\$\$)\s*$))/u
const NUMBER_IN_ITEM = /^[\s>]*-\s+\d{1,9}(?=[.)]\s)/

/** A page says what is an item and what a heading. Other numbers and signs are words, as in dates, prices and signatures. */
export function escapeLines(root: HTMLElement): void {
  const lines = textsIn(root).filter(
    (text) =>
      text.data.trim() && !text.parentElement?.closest('td, th') && edgeOfLine(text, 'previousSibling'),
  )
  const typed = typedItems(lines)
  const quoted = quotedLines(lines)
  for (const [index, text] of lines.entries()) {
    // Right below a quoted line, a reply would go on with it.
    const isReply = isBelowText(text) && !quoted[index] && quoted[index - 1]
    if (isReply) text.before(root.ownerDocument.createElement('br'))
    const isUnderline =
      isBelowText(text) && /^\s*(?:-+|=+)\s*$/.test(text.data) && edgeOfLine(text, 'nextSibling')
    const isSign = isUnderline || (!quoted[index] && /^\s*>/.test(text.data))
    const start = typed.has(text) ? NUMBER_IN_ITEM : isSign ? /^\s*/ : NUMBER_OR_SIGN
    text.data = text.data.replace(start, '$&\\')
  }
}

/** "> 500 kr" is no quote, unless one goes on beside it. But "> 15. May" is. */
const LIMIT = /^\s*>\s*(?:\p{Sc}\s*)?\d+(?![.)\d]*[.)]\s)/u

function quotedLines(lines: readonly Text[]): readonly boolean[] {
  const isQuote = ({ data }: Text): boolean => /^\s*>/.test(data) && !LIMIT.test(data)
  return lines.map((line, index) => {
    const [above, below] = [lines[index - 1], lines[index + 1]]
    const beside = [isBelowText(line) && above, below && isBelowText(below) && below]
    return isQuote(line) || (LIMIT.test(line.data) && beside.some((other) => other && isQuote(other)))
  })
}

/** Of the lines of a page, the items of lists that somebody typed: several with a dash, one below the other. */
function typedItems(lines: readonly Text[]): ReadonlySet<Text> {
  const hasDash = (line: Text | undefined): boolean => line !== undefined && /^[\s>]*-\s/.test(line.data)
  // Other lines right below an item belong to it.
  const first = lines.filter((line) => hasDash(line) || !isBelowText(line))
  return new Set(
    first.filter((line, index) => hasDash(line) && (hasDash(first[index - 1]) || hasDash(first[index + 1]))),
  )
}

/** Whether only a line break parts a line from the one above. */
function isBelowText(line: Text): boolean {
  const above = edgeOfLine(line, 'previousSibling')
  return above?.localName === 'br' && above.previousSibling?.nodeName !== 'BR'
}

/** The line break or block at which a line of the page begins or ends with a node; null for one within its line. */
function edgeOfLine(node: ChildNode, side: 'previousSibling' | 'nextSibling'): Element | null {
  const { parentElement: parent, [side]: beside } = node
  if (beside instanceof Text && !beside.data.trim()) return edgeOfLine(beside, side)
  if (beside) return beside instanceof Element && beside.matches(`br, ${BLOCKS}`) ? beside : null
  if (!parent || parent.matches(`${WITH_MARKS}, pre, code`)) return null
  return parent.matches(BLOCKS) ? parent : edgeOfLine(parent, side)
}

/** Here a backslash would be taken for a part of the syntax. */
const BEFORE_SIGN = /\\(?=[!-/:-@[-`{-~]|$)/g

function withoutMarks(source: string, options: KivoOptions): string {
  let text = source.replace(BEFORE_SIGN, '\\\\')
  for (let level = 0; level < MOST_LEVELS; level++) {
    const marks = parseInline(text, { options, profile: 'inline' }).filter(({ type }) => !PLAIN.has(type))
    if (marks.length === 0) return text
    text = withBackslashes(
      text,
      marks.map(({ range }) => range.start),
    )
  }
  return text.replace(/\\.|[*_`~^$=[<&:]/gs, (mark) => (mark.length > 1 ? mark : `\\${mark}`))
}

const withBackslashes = (text: string, places: readonly number[]): string =>
  [...places, text.length].map((end, index) => text.slice(places[index - 1] ?? 0, end)).join('\\')

const LINE_BREAK = '  \n'
/** Stands for the marks of an element between two texts. */
const ELEMENT = '"\ufffc'

/** Signs of a page that would be marks, but stand for a note, a sum or a gap: "5 €*, 7 €*", "60*40*30", "5~10", "__/__". */
export function escapeSigns(root: HTMLElement): void {
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const starts = new Map<Text, number>()
  let [source, breaks] = ['', 0]
  let block: Element | null | undefined
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.nodeName === 'BR') breaks++
    if (!(node instanceof Text) || node.parentElement?.closest('pre, code')) continue
    const owner = node.parentElement?.closest(BLOCKS)
    if (owner !== block || breaks > 1) {
      escapeTogether(source, starts)
      starts.clear()
      source = ''
    }
    source += source && breaks === 0 ? ELEMENT : LINE_BREAK
    starts.set(node, source.length)
    source += node.data
    block = owner
    breaks = 0
  }
  escapeTogether(source, starts)
}

/** Marks find each other across line breaks and elements: the texts of a paragraph are read as one. */
function escapeTogether(source: string, starts: ReadonlyMap<Text, number>): void {
  const signs = signsIn(source + LINE_BREAK)
  for (const [text, start] of starts) {
    const [first, last] = [start, start + text.data.length].map((end) =>
      countBefore(signs, (sign) => sign < end),
    )
    const own = signs.slice(first, last).map((sign) => sign - start)
    const data = withBackslashes(text.data, own)
    // A star would go with the marks around it.
    text.data = text.parentElement?.closest(FORMAT_ELEMENTS.join())
      ? data.replace(/\\.|\*/gs, (mark) => (mark === '*' ? '\\*' : mark))
      : data
  }
}

/** Where such a sign lowers a text, it strikes none out. */
const readSigns = (text: string, superSubScript = false): readonly InlineToken[] =>
  parseInline(text, { profile: 'inline', options: { superSubScript } })

/** The places of a text at which a backslash keeps its signs from being read as marks. */
function signsIn(source: string): readonly number[] {
  const tokens = readSigns(source)
  // Only marks that find each other now are meant. Between backslashes, others will: "__name and __init__", "$PATH and '\$'".
  const typed = typedMarks(source, tokens)
  const signs = new Set([...ownBackslashes(source, tokens), ...carets(source)])
  for (let level = 0; level < MOST_LEVELS; level++) {
    const places = [...signs].sort((a, b) => a - b)
    const inSource = (at: number): number => at - countBefore(places, (place, index) => place + index < at)
    const isSign = (token: InlineToken): boolean =>
      (token.type === 'inline_math' || isFormatToken(token)) &&
      typed.get(inSource(token.range.start)) !== inSource(token.range.end)
    const read = places.length > 0 ? readSigns(withBackslashes(source, places)) : tokens
    for (const { token } of tokenEvents(read, (holder) => !isSign(holder)))
      if (isSign(token)) signs.add(inSource(token.range.start))
    if (signs.size === places.length) break
  }
  return [...signs].sort((a, b) => a - b)
}

/** The backslashes of paths and faces: "C:\\_old", "¯\\_(ツ)_/¯". Those of code and formulas are their own. */
function ownBackslashes(source: string, tokens: readonly InlineToken[]): readonly number[] {
  const read = new Set<number>()
  // The sign behind such a backslash may be another one.
  for (const { token } of tokenEvents(tokens))
    if (token.type === 'backlash') read.add(token.range.start).add(token.range.start + 1)
  return Array.from(source.matchAll(BEFORE_SIGN), ({ index }) => index).filter((place) => read.has(place))
}

/** Signs that would raise a text with the next one, but not behind a word: "^_^", "a^b^c". */
function carets(source: string): readonly number[] {
  if (!source.includes('^')) return []
  const isPower = ({ start, end }: SourceRange): boolean =>
    /^[\p{L}\p{N})][^\p{L}\p{N}]$/u.test(source.charAt(start - 1) + source.charAt(end))
  return [...tokenEvents(readSigns(source, true))]
    .filter(({ token: { type, raw } }) => type === 'super_sub_script' && raw.startsWith('^'))
    .flatMap(({ token: { range } }) => (isPower(range) ? [] : [range.start, range.end - 1]))
    .filter((place) => /^\^[^\s^]+\^/.test(source.slice(place)))
}

/** Where the formulas and formats begin and end that somebody has typed. They hold no elements. */
function typedMarks(source: string, tokens: readonly InlineToken[]): ReadonlyMap<number, number> {
  const elements = Array.from(source.matchAll(/\ufffc/g), ({ index }) => index)
  const elementsBefore = (end: number): number => countBefore(elements, (place) => place < end)
  const typed = new Map<number, number>()
  /** Where the text of a format begins or ends, another format may do so, too. */
  const edges = new Set<number>()
  for (const { token } of tokenEvents(tokens)) {
    const { start, end } = token.range
    if (elementsBefore(start) !== elementsBefore(end)) continue
    if (token.type === 'inline_math' && isFormula(source, token.range)) typed.set(start, end)
    if (!isFormatToken(token) || !isAroundWords(source, token.range, edges)) continue
    typed.set(start, end)
    edges.add(start + token.marker.length).add(end - token.marker.length)
  }
  return typed
}

/**
 * Whether signs of money stand around a formula, and not beside prices or names, or around words: "5$-10$", "$$ - $$$",
 * "${HOST}:${PORT}", "$PATH, then set IFS=$". Some scripts have no blanks between their words.
 */
function isFormula(text: string, { start, end }: SourceRange): boolean {
  if (/[\p{Lu}\p{Ll}\p{N}{]/u.test(text.charAt(start - 1) + text.charAt(end))) return false
  const inside = text.slice(start, end)
  const words = inside.match(/(?:^\$|\s)\p{L}{2}/gu) ?? []
  return /[\\^_]/.test(inside) || (words.length < 2 && !/^\$+\s[^=]+$/.test(inside))
}

/**
 * Whether a format stands where somebody would put marks around words: neither within a word or a path, nor behind a sign.
 * "__init__" is a name. Some scripts have no blanks between their words.
 */
const isAroundWords = (text: string, { start, end }: SourceRange, edges: ReadonlySet<number>): boolean =>
  (edges.has(start) || /[\s\p{Lo}\p{Ps}\p{Pi}\p{Pd}"'\ufffc]/u.test(text.charAt(start - 1))) &&
  (edges.has(end) || /[^\p{L}\p{N}/*_~]|\p{Lo}/u.test(text.charAt(end))) &&
  // A few characters tell, however many marks there are.
  /^[*_~]{1,3}(?![\p{Pe}.,:;!?/]).{0,9}[\p{L}\p{N}]/su.test(text.slice(start, Math.min(end, start + 13))) &&
  !/\/[*_~]+$/.test(text.slice(end - 3, end)) &&
  !/^__[a-z]\w*__$/i.test(text.slice(start, end))

/** Whether marks will stand around a text or beside it, or another text of its line behind those. */
const isBesideMarks = ({ parentElement, previousSibling, nextSibling }: Text): boolean =>
  parentElement?.matches(WITH_MARKS) === true || previousSibling !== null || nextSibling !== null

/** Marks that find nothing to go with in their text could do so beyond it. */
function withoutLooseMarks(text: string, { parentElement: parent }: Text): string {
  const hasPricesOnly = !BEGINS_FORMULA.test((parent?.closest(BLOCKS) ?? parent)?.textContent ?? '')
  return text.replace(/\\.|[*_`~$]/gs, (mark, place: number) => {
    const around = (text[place - 1] ?? mark) + (text[place + 1] ?? mark)
    const isLoose = CANNOT_PAIR[mark]?.test(around) || (mark === '$' && hasPricesOnly)
    return mark.length > 1 || isLoose ? mark : `\\${mark}`
  })
}

/** Not so "R$ 20" and "20$". */
const BEGINS_FORMULA = /(?<![a-z\d\\])\$\S|(?<!\\)\$[\\_^]/i

/** The characters on both sides of a mark with which it goes with no other. */
const BETWEEN_BLANKS = /^\s\s$/
const CANNOT_PAIR: Readonly<Record<string, RegExp>> = {
  '*': BETWEEN_BLANKS,
  '~': BETWEEN_BLANKS,
  _: /^(?:\s\s|[\p{L}\p{N}]{2})$/u,
  // A formula ends behind its last letter, and before no figure.
  $: /^(?:\s.|.\d)$/s,
}

/** A line can begin like a block. */
function withoutBlockMarks(node: Text, text: string): string {
  const { parentElement: parent } = node
  let before = node.previousSibling
  while (before instanceof Text && !before.data.trim()) before = before.previousSibling
  if (!parent || parent.matches(WITH_MARKS) || parent.closest('td, th')) return text
  if (before instanceof Element && before.localName === 'br')
    return asText(LINE_ABOVE + trimBlankStart(text)).slice(LINE_ABOVE.length)
  if (before) return text
  // Boxes make tasks of items, and a colon behind brackets makes a link definition of a text.
  return asText(trimBlankStart(text)).replace(/^\[(?=[ x]\]\s|[^\]]*\]:)/i, '\\[')
}

import { WRITTEN_AS_HTML } from '../config/htmlToMarkdownConfig'
import { FORMAT_ELEMENTS, INLINE_FORMATS } from '../config/inlineFormats'
import type { KivoOptions } from '../config/options'
import { parseInline } from '../inline/parseInline'
import { tokenEvents } from '../inline/projections'
import type { InlineToken, SourceRange } from '../inline/token'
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
    text = withBackslashes(text, marks)
  }
  return text.replace(/\\.|[*_`~^$=[<&:]/gs, (mark) => (mark.length > 1 ? mark : `\\${mark}`))
}

function withBackslashes(text: string, tokens: readonly InlineToken[]): string {
  const places = [0, ...tokens.map(({ range }) => range.start), text.length]
  return places
    .slice(1)
    .map((end, index) => text.slice(places[index], end))
    .join('\\')
}

/** Signs of a page that would be marks, but stand for a note, a sum or a gap: "5 €*, 7 €*", "60*40*30", "5~10", "__/__". */
export function escapeSigns(root: HTMLElement): void {
  const lines: Text[] = []
  for (const text of textsIn(root)) {
    const { parentElement: parent } = text
    if (parent?.closest('pre, code')) continue
    if (parent?.closest(FORMAT_ELEMENTS.join())) {
      // A star would go with the marks around it.
      text.data = withoutSigns(text.data).replace(/\\.|\*/gs, (mark) => (mark === '*' ? '\\*' : mark))
      continue
    }
    // Marks find each other across line breaks.
    if (text.previousSibling?.nodeName !== 'BR' || text.previousSibling.previousSibling !== lines.at(-1))
      escapeLinesSigns(lines.splice(0))
    lines.push(text)
  }
  escapeLinesSigns(lines)
}

function escapeLinesSigns(texts: readonly Text[]): void {
  const rows = withoutSigns(texts.map(({ data }) => data).join('\n')).split('\n')
  for (const text of texts) text.data = rows.splice(0, text.data.split('\n').length).join('\n')
}

/** Where such a sign lowers a text, it strikes none out. */
const SIGNS = { superSubScript: false }

/** The backslashes of paths and faces: "C:\\_old", "¯\\_(ツ)_/¯". Those of code and formulas are their own. */
function withOwnBackslashes(text: string): string {
  const read = new Set<number>()
  // The sign behind such a backslash may be another one.
  for (const { token } of tokenEvents(parseInline(text, { profile: 'inline', options: SIGNS })))
    if (token.type === 'backlash') read.add(token.range.start).add(token.range.start + 1)
  // The marks of a format or a link may follow the last one.
  const isSeen = (place: number): boolean => read.has(place) || place === text.length - 1
  return text.replace(BEFORE_SIGN, (sign, place: number) => (isSeen(place) ? '\\\\' : sign))
}

function withoutSigns(source: string): string {
  let text = withOwnBackslashes(source)
  for (let level = 0; level < MOST_LEVELS; level++) {
    const signs = parseInline(text, { profile: 'inline', options: SIGNS }).filter(({ type, range }) =>
      type === 'inline_math'
        ? !isFormula(text, range)
        : type in INLINE_FORMATS && !isAroundWords(text, range),
    )
    if (signs.length === 0) break
    text = withBackslashes(text, signs)
  }
  return text
}

/**
 * Whether signs of money stand around a formula, and not beside prices: "5$-10$", "$$ - $$$". Some scripts have no blanks between
 * their words.
 */
const isFormula = (text: string, { start, end }: SourceRange): boolean =>
  !/[\p{Lu}\p{Ll}\p{N}]/u.test(text.charAt(start - 1)) && !/^\$+\s[^\\^_=]+$/.test(text.slice(start, end))

/**
 * Whether a format stands where somebody would put marks around words: neither within one, nor behind a sign. "__init__" is a
 * name.
 */
function isAroundWords(text: string, { start, end }: SourceRange): boolean {
  const [before, behind] = [text.charAt(start - 1), text.charAt(end)]
  if (/^__\w+__$/.test(text.slice(start, end))) return false
  // Some scripts have no blanks between their words.
  return (
    /^$|[\s\p{Lo}\p{Ps}\p{Pi}\p{Pd}"'/]/u.test(before) &&
    /^$|[^\p{L}\p{N}]|\p{Lo}/u.test(behind) &&
    /^[*_~]+(?![\p{Pe}.,:;!?]).*[\p{L}\p{N}]/su.test(text.slice(start, end))
  )
}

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

import type { FormatType } from '../../config/actions'
import { type MarkPair, PAIRED_MARKS, writtenMarks } from '../../config/inlineFormats'
import { tokenEvents } from '../projections'
import type { InlineToken } from '../token'

/** The characters that format a text from both sides. */
export const MARKERS = `${PAIRED_MARKS}\``

/** What a command can write around a part of a text to format it, the usual marks first. */
export function marksFor(
  type: Exclude<FormatType, 'clear'>,
  part = '',
  text = part,
): readonly [MarkPair, ...MarkPair[]] {
  switch (type) {
    case 'link':
      return [['[', ']()']]
    case 'image':
      return [['![', ']()']]
    case 'u':
    case 'sub':
    case 'sup':
      return [[`<${type}>`, `</${type}>`]]
    case 'inline_code':
      return [codeMarks(part, part), codeMarks(part, text)]
    case 'inline_math':
      return [['$', '$']]
    default:
      return writtenMarks(type)
  }
}

/** A run of backticks that the text does not hold, set off from backticks at the ends of the code. */
function codeMarks(code: string, text: string): MarkPair {
  const runs = new Set(text.match(/`+/g)?.map(({ length }) => length))
  let length = 1
  while (runs.has(length)) length++
  const mark = '`'.repeat(length)
  const isPadded = code.startsWith('`') || code.endsWith('`')
  return isPadded ? [`${mark} `, ` ${mark}`] : [mark, mark]
}

const WORD_CHARACTER = /[\p{L}\p{M}\p{N}]/u
/** Between these words stand no blanks, so that any place may be the start of one. */
const WITHOUT_BLANKS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u

/** Whether the word that a character belongs to goes on behind it. */
export const isWordCharacter = (character = ''): boolean =>
  WORD_CHARACTER.test(character) && !WITHOUT_BLANKS.test(character)

/** How often the character before `place` stands there in a row. */
function runBefore(text: string, place: number): number {
  const character = text[place - 1]
  let start = place
  while (start > 0 && text[start - 1] === character) start--
  return place - start
}

/** Whether a marker typed at `place` ends a format: one that has its end there, or one that is still open. */
export function closesMarker(
  text: string,
  tokens: readonly InlineToken[],
  place: number,
  marker: string,
): boolean {
  const runStart = text[place - 1] === marker ? place - runBefore(text, place) : place
  const opener = new RegExp(`\\${marker}(?![\\s\\${marker}])`)
  for (const { token, exiting } of tokenEvents(tokens, ({ range }) => range.end > place)) {
    if (exiting || token.range.start >= place) continue
    if (token.type === 'text') {
      if (opener.test(text.slice(token.range.start, Math.min(token.range.end, runStart)))) return true
    } else if (token.range.end > place && 'marker' in token && token.marker.startsWith(marker)) {
      if (token.range.end - token.marker.length <= place && !isPrefix(token)) return true
    }
  }
  return false
}

const VERBATIM: ReadonlySet<InlineToken['type']> = new Set([
  'auto_link',
  'inline_code',
  'inline_diff',
  'inline_math',
  'super_sub_script',
])

/** Whether `place` lies in code, a formula or the like, where markers are plain characters. */
export function isInVerbatim(tokens: readonly InlineToken[], place: number): boolean {
  for (const { token } of tokenEvents(tokens, ({ range }) => range.start < place && range.end > place))
    if (VERBATIM.has(token.type) && token.range.start < place && token.range.end > place) return true
  return false
}

const isPrefix = ({ type }: InlineToken): boolean =>
  type === 'hr' || type === 'multiple_math' || type === 'code_fence'

import type { SyntaxOptions } from '../config/syntaxOptions'
import type { MarkFinder } from './markFinder'
import type { MarkedLeafToken } from './token'

/** The extra syntax that a text may use; everything else is always on. */
export type InlineFeatures = Readonly<
  Omit<SyntaxOptions, 'frontMatter' | 'multilineBlockquote' | 'githubAlerts' | 'fancyLists'>
>

/** A construct of which only the markers matter: what stands between them is taken as it is. */
interface MarkedLeaf {
  readonly type: MarkedLeafToken['type']
  readonly marker: string
  readonly contentEnd: number
  readonly end: number
}

/** What the rules read; shared by all of a text. */
export interface LeafSource {
  readonly text: string
  readonly finder: MarkFinder
  readonly features: InlineFeatures
}

type LeafRule = (source: LeafSource, start: number) => MarkedLeaf | null

function leaf(
  type: MarkedLeaf['type'],
  marker: string,
  start: number,
  contentEnd: number,
  closerLength: number,
) {
  const isFilled = contentEnd > start + marker.length
  return isFilled ? { type, marker, contentEnd, end: contentEnd + closerLength } : null
}

const gfmMath: LeafRule = ({ text, finder, features }, start) => {
  if (!features.texMathGfm || text[start + 1] !== '`') return null
  const closer = finder.nextUnescaped('`', start + 2)
  return closer >= 0 && text[closer + 1] === '$' ? leaf('inline_math', '$`', start, closer, 2) : null
}

/** The sign of a currency, as in "R$5", "(US$)", "5$/kg" and "a 5$-note". Formulas also stand behind a letter, as in "H$_2$O". */
const CURRENCY = /^[a-z\d]\$(?:[\d*)\],.;:!?/]|-\p{L})/iu

const dollarMath: LeafRule = ({ text, finder, features }, start) => {
  if (!features.texMathDollars) return null
  if (text[start + 1] === '$') {
    if (text[start + 2] === '$') return null
    const closer = finder.nextUnescaped('$$', start + 2)
    const isClosed = closer >= 0 && !text.startsWith('$$', closer + 2)
    return isClosed ? leaf('inline_math', '$$', start, closer, 2) : null
  }
  const isCurrency = CURRENCY.test(text.slice(Math.max(0, start - 1), start + 3))
  if (isCurrency || !/\S/.test(text[start + 1] ?? '')) return null
  const closer = finder.nextUnescaped('$', start + 1)
  // Amounts of money: "$5 and $10".
  const isAmount = /\s/.test(text[closer - 1] ?? '') && text[closer - 2] !== '\\'
  if (closer < 0 || isAmount || /[\d$]/.test(text[closer + 1] ?? '')) return null
  return leaf('inline_math', '$', start, closer, 1)
}

const backslashMath: LeafRule = ({ text, finder, features }, start) => {
  const isDouble = features.texMathDoubleBackslash && /^\\[([]/.test(text.slice(start + 1, start + 3))
  const isSingle = features.texMathSingleBackslash && /[([]/.test(text[start + 1] ?? '')
  if (!isDouble && !isSingle) return null
  const marker = text.slice(start, start + (isDouble ? 3 : 2))
  const closingMark = marker.slice(0, -1) + (marker.endsWith('(') ? ')' : ']')
  const closer = isDouble
    ? finder.next(closingMark, start + marker.length)
    : finder.nextUnescaped(closingMark, start + marker.length)
  return closer < 0 ? null : leaf('inline_math', marker, start, closer, marker.length)
}

const inlineDiff: LeafRule = ({ text, finder, features }, start) => {
  const sign = text[start + 1] ?? ''
  if (!features.inlineDiff || !/[+-]/.test(sign)) return null
  const closer = finder.next(sign + (text[start] === '{' ? '}' : ']'), start + 3)
  const lineEnd = finder.next('\n', start + 2)
  if (closer < 0 || (lineEnd >= 0 && lineEnd < closer)) return null
  const isBlank = text.slice(start + 2, closer).trim() === ''
  return isBlank ? null : leaf('inline_diff', text.slice(start, start + 2), start, closer, 2)
}

const FOOTNOTE = /\[\^[^^[\]\s]+(?<!\\)\]/y

const footnoteIdentifier: LeafRule = ({ text, features }, start) => {
  // At the start of a block it would be a definition that is being written.
  if (!features.footnote || start === 0) return null
  FOOTNOTE.lastIndex = start
  const end = FOOTNOTE.test(text) ? FOOTNOTE.lastIndex : 0
  return end ? leaf('footnote_identifier', '[^', start, end - 1, 1) : null
}

const superSubScript: LeafRule = ({ text, features }, start) => {
  if (!features.superSubScript) return null
  const marker = text[start] ?? ''
  for (let index = start + 1; index < text.length; index++) {
    const character = text[index] ?? ''
    const isEscaped = text[index - 1] === '\\'
    if (character === marker && !isEscaped) {
      return text[index + 1] === marker ? null : leaf('super_sub_script', marker, start, index, 1)
    }
    if (/\s/.test(character) && !(character === ' ' && isEscaped)) return null
  }
  return null
}

const EMOJI = /:[a-z\d_+-]+:/y

const emoji: LeafRule = ({ text }, start) => {
  // Underscores may open emphasis around it, but not in the middle of a word.
  let before = start - 1
  while (text[before] === '_') before--
  if (/[a-z\d]/i.test(text[before] ?? '')) return null
  EMOJI.lastIndex = start
  return EMOJI.test(text) ? leaf('emoji', ':', start, EMOJI.lastIndex - 1, 1) : null
}

/** The rules to try at a character, in this order. */
const RULES: Readonly<Record<string, readonly LeafRule[]>> = {
  $: [gfmMath, dollarMath],
  '\\': [backslashMath],
  '[': [footnoteIdentifier, inlineDiff],
  '{': [inlineDiff],
  '^': [superSubScript],
  '~': [superSubScript],
  ':': [emoji],
}

export function readMarkedLeaf(source: LeafSource, start: number): MarkedLeaf | null {
  for (const rule of RULES[source.text[start] ?? ''] ?? []) {
    const match = rule(source, start)
    if (match) return match
  }
  return null
}

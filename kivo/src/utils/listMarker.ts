/** How the numbers of an ordered list are written; "default" is the "#" marker, whose items count from 1. */
export type ListStyle = 'default' | 'decimal' | 'lower-alpha' | 'upper-alpha' | 'lower-roman' | 'upper-roman'

const LIST_DELIMITERS = ['.', ')', '()'] as const
/** What closes a marker; "()" stands on both sides of it. */
export type ListDelimiter = (typeof LIST_DELIMITERS)[number]

export interface ListMarker {
  readonly value: number
  readonly style: ListStyle
  readonly delimiter: ListDelimiter
}

interface Notation {
  /** The value of a marker's body, or null when the body is none in this notation. */
  readonly read: (body: string) => number | null
  readonly write: (value: number) => string
}

const ROMAN_NUMERAL = /^M*(?:CM)?D?(?:CD)?C*(?:XC)?L?(?:XL)?X*(?:IX)?V?(?:IV)?I*$/
const ROMAN_DIGITS = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
] as const

function readRoman(numeral: string): number | null {
  if (!ROMAN_NUMERAL.test(numeral)) return null
  let value = 0
  let rest = numeral
  for (const [worth, digits] of ROMAN_DIGITS) {
    while (rest.startsWith(digits)) {
      value += worth
      rest = rest.slice(digits.length)
    }
  }
  return value || null
}

function writeRoman(value: number): string {
  let rest = value
  let numeral = ''
  for (const [worth, digits] of ROMAN_DIGITS) {
    numeral += digits.repeat(Math.floor(rest / worth))
    rest %= worth
  }
  return numeral
}

const readDecimal = (body: string) => (/^\d{1,9}$/.test(body) ? Number(body) : null)
const writeLetter = (value: number, first: 'a' | 'A') =>
  String.fromCharCode(first.charCodeAt(0) + ((((value - 1) % 26) + 26) % 26))

const NOTATIONS: { readonly [Style in ListStyle]: Notation } = {
  default: { read: readDecimal, write: () => '#' },
  decimal: { read: readDecimal, write: String },
  'lower-alpha': {
    read: (body) => (/^[a-z]$/.test(body) ? body.charCodeAt(0) - 96 : null),
    write: (value) => writeLetter(value, 'a'),
  },
  'upper-alpha': {
    read: (body) => (/^[A-Z]$/.test(body) ? body.charCodeAt(0) - 64 : null),
    write: (value) => writeLetter(value, 'A'),
  },
  'lower-roman': {
    read: (body) => (/^[a-z]+$/.test(body) ? readRoman(body.toUpperCase()) : null),
    write: (value) => writeRoman(value).toLowerCase(),
  },
  'upper-roman': {
    read: (body) => (/^[A-Z]+$/.test(body) ? readRoman(body) : null),
    write: writeRoman,
  },
}

function styleOfFirstMarker(body: string): ListStyle {
  if (body === '#') return 'default'
  if (/^\d/.test(body)) return 'decimal'
  const letterCase = body === body.toUpperCase() ? 'upper' : 'lower'
  return `${letterCase}-${body.length > 1 || /^i$/i.test(body) ? 'roman' : 'alpha'}`
}

/**
 * Reads a marker such as "IV.", "(a)" or "3)". A later item of a list is read in the style of its list: "v." continues a
 * roman list as 5, but would open an alphabetic one as 22.
 */
export function parseListMarker(text: string, continueStyle?: ListStyle): ListMarker | null {
  const match = /^\(([^()]+)\)$/.exec(text) ?? /^([^().]+)[.)]$/.exec(text)
  const body = match?.[1]
  if (body === undefined) return null
  const delimiter = text.startsWith('(') ? '()' : text.endsWith(')') ? ')' : '.'
  const style = continueStyle ?? styleOfFirstMarker(body)
  const value = body === '#' ? 1 : NOTATIONS[style].read(body)
  return value === null ? null : { value, style, delimiter }
}

/**
 * Writes a marker. A list that begins with a one-letter numeral other than I writes it in its fifths ("IIIII." for 5),
 * because "V." would be read back as a letter.
 */
export function formatListMarker(
  { value, style, delimiter }: ListMarker,
  position: 'first' | 'continuation' = 'continuation',
): string {
  let body = NOTATIONS[style].write(value)
  if (position === 'first' && style.endsWith('roman') && body.length === 1 && value > 1) {
    body = NOTATIONS[style].write(value / 5).repeat(5)
  }
  return delimiter === '()' ? `(${body})` : body + delimiter
}

const ONE_LETTER_NUMERALS = [1, 5, 10, 50, 100, 500, 1000]

/** The fewest spaces that make a list item of marker and text: "A. Smith" and "p. 5" are prose. */
export function minSpacesAfterMarker({ value, style, delimiter }: ListMarker, text = ''): 1 | 2 {
  if (delimiter !== '.') return 1
  if (style === 'upper-alpha') return 2
  if (style === 'upper-roman') return ONE_LETTER_NUMERALS.includes(value) ? 2 : 1
  return style === 'lower-alpha' && writeLetter(value, 'a') === 'p' && /^\d/.test(text) ? 2 : 1
}

/** Whether a list that begins with `next` would be read as a continuation of the list above it. */
export function continuesList(
  list: Pick<ListMarker, 'style' | 'delimiter'>,
  next: ListMarker,
  sourceMarker = formatListMarker(next, 'first'),
): boolean {
  const continuation = parseListMarker(sourceMarker, list.style)
  if (continuation?.delimiter !== list.delimiter) return false
  const own = parseListMarker(sourceMarker, next.style) ?? next
  return minSpacesAfterMarker(own) >= minSpacesAfterMarker(continuation)
}

export const toListDelimiter = (value: unknown): ListDelimiter =>
  LIST_DELIMITERS.find((delimiter) => delimiter === value) ?? '.'

/** The marker of each nesting depth of an outline; deeper levels repeat the last. */
const OUTLINE_LADDER = [
  { style: 'upper-roman', delimiter: '.' },
  { style: 'upper-alpha', delimiter: '.' },
  { style: 'decimal', delimiter: '.' },
  { style: 'lower-alpha', delimiter: '.' },
  { style: 'lower-roman', delimiter: '.' },
  { style: 'decimal', delimiter: '()' },
  { style: 'lower-alpha', delimiter: '()' },
] as const satisfies readonly Pick<ListMarker, 'style' | 'delimiter'>[]

export const outlineLevel = (depth: number): Pick<ListMarker, 'style' | 'delimiter'> =>
  OUTLINE_LADDER[Math.min(Math.max(depth, 0), OUTLINE_LADDER.length - 1)] ?? OUTLINE_LADDER[0]

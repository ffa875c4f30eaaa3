import type { SyntaxOptions } from './syntaxOptions'

/** A format that is written by equal marks on both sides of a text, which may hold other syntax. */
interface InlineFormat {
  /** The first is the one that the editor writes. */
  readonly marks: readonly [string, ...string[]]
  /** The HTML element that shows it, then others that mean it in foreign HTML. */
  readonly elements: readonly [string, ...string[]]
  /** What allows its marks. In place of such marks the editor writes the element, which is read in any case. */
  readonly option: keyof SyntaxOptions | null
  /** Whether marks count only where a word can begin or end, or wherever no blank parts them from the text. */
  readonly marksCount: 'at words' | 'beside text'
  /** Whether the characters of its marks come in pairs when they are typed. */
  readonly isPaired: boolean
}

/** All that is to know of these formats: whoever reads, edits, shows or writes them takes it from here. */
export const INLINE_FORMATS = {
  del: {
    marks: ['~~', '~'],
    elements: ['del', 's', 'strike'],
    option: null,
    marksCount: 'at words',
    isPaired: true,
  },
  strong: {
    marks: ['**', '__'],
    elements: ['strong', 'b'],
    option: null,
    marksCount: 'at words',
    isPaired: true,
  },
  em: {
    marks: ['*', '_'],
    elements: ['em', 'i'],
    option: null,
    marksCount: 'at words',
    isPaired: true,
  },
  mark: {
    marks: ['=='],
    elements: ['mark'],
    option: 'highlightSyntax',
    marksCount: 'beside text',
    isPaired: false,
  },
} as const satisfies Readonly<Record<string, InlineFormat>>

export type InlineFormatName = keyof typeof INLINE_FORMATS

export const INLINE_FORMAT_ROWS = Object.entries(INLINE_FORMATS) as readonly (readonly [
  InlineFormatName,
  InlineFormat,
])[]

/** What stands before and behind a text to format it. */
export type MarkPair = readonly [string, string]

/** What the editor can write to format a text, the usual marks first. */
export function writtenMarks(name: InlineFormatName): readonly [MarkPair, ...MarkPair[]] {
  const { marks, elements, option }: InlineFormat = INLINE_FORMATS[name]
  const [usual, ...others] = marks
  if (option) return [[`<${elements[0]}>`, `</${elements[0]}>`]]
  return [[usual, usual], ...others.map((mark): MarkPair => [mark, mark])]
}

export const FORMAT_ELEMENTS = INLINE_FORMAT_ROWS.flatMap(([, { elements }]) => elements)

/** The elements that the editor writes as they are, since their marks need an option. */
export const ELEMENTS_IN_MARKDOWN = INLINE_FORMAT_ROWS.flatMap(([, { elements, option }]) =>
  option ? [elements[0]] : [],
)

export const FORMAT_BY_MARK: ReadonlyMap<string, InlineFormatName> = new Map(
  INLINE_FORMAT_ROWS.flatMap(([name, { marks }]) => marks.map((mark) => [mark, name] as const)),
)

/** The characters that the marks of the formats consist of. */
export const markCharacters = (isChosen: (format: InlineFormat) => boolean = () => true): string =>
  INLINE_FORMAT_ROWS.filter(([, format]) => isChosen(format))
    .flatMap(([, { marks }]) => marks.map((mark) => mark.charAt(0)))
    .filter((character, index, all) => all.indexOf(character) === index)
    .join('')

/** What comes in pairs when it is typed: such marks, and those of formulas. */
export const PAIRED_MARKS = `${markCharacters(({ isPaired }) => isPaired)}$`

/** An identifier, classes, and names with their values. */
export type Attributes = readonly [
  id: string,
  classes: readonly string[],
  values: readonly (readonly [name: string, value: string])[],
]

/**
 * The condition is true for every name and is there to spread a union: Named<'Para' | 'Plain', C>
 * becomes two members with one name each, not one member whose t can be either.
 */
type Named<Name extends string, Content> = Name extends unknown
  ? { readonly t: Name; readonly c: Content }
  : never

/** A choice without a value. */
type Choice<Name extends string> = { readonly t: Name }

/**
 * The position gives each item its meaning, so the order must stay. The two numbers are how many
 * rows and columns the cell spans, 1 and 1 for an ordinary cell.
 */
export type Cell = readonly [
  Attributes,
  Choice<'AlignDefault'>,
  rows: number,
  columns: number,
  readonly Element[],
]
export type Row = readonly [Attributes, readonly Cell[]]
export type ColumnAlignment = Choice<'AlignDefault' | 'AlignLeft' | 'AlignCenter' | 'AlignRight'>

/**
 * Each entry of columns pairs an alignment with a width, and that width is either left to the
 * default or given as a number. A body keeps its own heading rows apart from its other rows,
 * besides those in head.
 */
export type TableContent = readonly [
  Attributes,
  caption: readonly [null, readonly Element[]],
  columns: readonly (readonly [ColumnAlignment, Choice<'ColWidthDefault'> | Named<'ColWidth', number>])[],
  head: readonly [Attributes, readonly Row[]],
  bodies: readonly (readonly [
    Attributes,
    headColumns: number,
    headRows: readonly Row[],
    rows: readonly Row[],
  ])[],
  foot: readonly [Attributes, readonly Row[]],
]

export type ListNumbers = readonly [
  start: number,
  style: Choice<'Decimal' | 'LowerAlpha' | 'UpperAlpha' | 'LowerRoman' | 'UpperRoman'>,
  delimiter: Choice<'Period' | 'OneParen' | 'TwoParens'>,
]

/** A source, with what the text says of it, such as the page. */
interface Citation {
  readonly citationId: string
  readonly citationPrefix: readonly Element[]
  readonly citationSuffix: readonly Element[]
}

/** The elements of pandoc's document tree that an export makes or an import rewrites. An import can have others. */
export type Element =
  | { readonly t: 'Space' | 'SoftBreak' | 'LineBreak' | 'HorizontalRule' }
  | Named<'Str', string>
  | Named<'Para' | 'Plain' | 'BlockQuote' | 'Note', readonly Element[]>
  | Named<FormatName | 'SmallCaps', readonly Element[]>
  | Named<'Quoted', readonly [Choice<'DoubleQuote'>, readonly Element[]]>
  | Named<'Cite', readonly [sources: readonly Citation[], readonly Element[]]>
  | Named<'BulletList', readonly (readonly Element[])[]>
  | Named<'OrderedList', readonly [ListNumbers, readonly (readonly Element[])[]]>
  | Named<'Header', readonly [level: number, Attributes, readonly Element[]]>
  | Named<'Div' | 'Span', readonly [Attributes, readonly Element[]]>
  | Named<'Code' | 'CodeBlock', readonly [Attributes, string]>
  | Named<'Table', TableContent>
  | Named<'Figure', readonly [Attributes, caption: readonly [null, readonly Element[]], readonly Element[]]>
  | Named<'Math', readonly [Choice<'InlineMath' | 'DisplayMath'>, tex: string]>
  | Named<'RawInline' | 'RawBlock', readonly [format: string, text: string]>
  | Named<
      'Image' | 'Link',
      readonly [Attributes, readonly Element[], readonly [address: string, title: string]]
    >

export type FormatName = 'Strong' | 'Emph' | 'Underline' | 'Strikeout' | 'Superscript' | 'Subscript'

/**
 * One value shared by all its users. The readonly types keep typed code from changing it in place,
 * so an element with attributes needs a tuple of its own.
 */
export const NO_ATTRIBUTES: Attributes = ['', [], []]

const isBlank = ({ t }: Element): boolean => t === 'Space' || t === 'SoftBreak' || t === 'LineBreak'

/** A text, and the blanks around it. */
export function apartFromBlanks(
  text: readonly Element[],
): Record<'before' | 'inner' | 'after', readonly Element[]> {
  // One past the last item that is not blank. A text of blanks alone gives -1 + 1 = 0, so all of
  // it lands in after.
  const end = text.findLastIndex((item) => !isBlank(item)) + 1
  // With end at 0 the search is skipped and start is 0 too. Otherwise its -1 would make slice(0,
  // -1) put blanks into before that after already holds. For Space, Str, Space, start is 1 and end
  // is 2.
  const start = end && text.findIndex((item) => !isBlank(item))
  return { before: text.slice(0, start), inner: text.slice(start, end), after: text.slice(end) }
}

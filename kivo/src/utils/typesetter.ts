import { errorMessage } from '@quirelle/primitives'
import type Katex from 'katex'

let katex: typeof Katex | null = null

/**
 * What draws formulas; null until it is loaded. A document without formulas does without it.
 *
 * It works in the page, since a key that brings other text into the window, such as Page Down, needs the sizes of its
 * formulas at once: from a worker they would come some frames late, and the text would jump. The library makes elements from
 * a list of its own, without links, pictures or styles of the author, and the limits below end what would take long.
 */
export const getTypesetter = (): typeof Katex | null => katex

export async function loadTypesetter(): Promise<typeof Katex> {
  const { default: library } = await import('katex')
  if (!katex) {
    limitParser(library)
    defineAccents(library)
  }
  katex = library
  return katex
}

/** The library reads letters such as "ç" and "ő" in formulas, too, but has the signs of their accents for texts only. */
function defineAccents(library: typeof Katex): void {
  const defineSymbol: (...values: string[]) => void = Reflect.get(library, '__defineSymbol')
  defineSymbol('math', 'main', 'accent', '¸', '\\c')
  defineSymbol('math', 'main', 'accent', '˝', '\\H')
}

/** More characters and tokens than a full page of formulas has. */
const MOST_CHARACTERS = 30_000
const MOST_TOKENS = 10_000
/** Tokens that are collected as arguments, or put in the place of others by macros, whether or not they are ever read. */
const MOST_COPIES = 200_000
/** Begin the cells of tables and diagrams. Even an empty one makes a dozen elements: as much work as so many copies. */
const CELL_MARKS: ReadonlySet<string> = new Set(['&', '\\\\', '@'])
const COPIES_FOR_CELL = 100
/** The library sets up as many columns as the source asks for, whatever the formula holds. */
const MOST_COLUMNS = 99
/** Elements that nest some thousand deep crash the page, and each part of a formula makes several. */
const DEEPEST = 60
/** Each accent on a letter stands around those before it, and so it nests, too. */
const MOST_ACCENTS = 10

/** How many more tokens may be copied for the current formula. */
let copiesLeft = Number.POSITIVE_INFINITY

function refuse(): void {
  if (katex) throw new katex.ParseError('The formula is too large')
}

/**
 * The macros with which one formula is typeset. With macros of its own a few lines can ask for hours of work; the library
 * looks up every token here, so this is where they are counted.
 */
export function limitedMacros(): Record<string, string> {
  let tokensLeft = MOST_TOKENS
  copiesLeft = MOST_COPIES
  return new Proxy(
    {},
    {
      getOwnPropertyDescriptor(macros, name) {
        if (--tokensLeft < 0) refuse()
        return Reflect.getOwnPropertyDescriptor(macros, name)
      },
    },
  )
}

type Tokens = readonly { readonly text?: string }[]

/** The library does not declare these. */
interface Parser {
  readonly gullet: Expander
  parse(): unknown
  /** The next token that is not a macro. A letter brings its accents along. */
  fetch(): { readonly text: string }
  parseSymbol(): unknown
  parseExpression(...values: unknown[]): unknown
  parseArguments(name: string, ...more: unknown[]): { readonly args: readonly { readonly body?: Tokens }[] }
}
interface Expander {
  readonly lexer: { readonly input: string }
  consumeArg(...values: unknown[]): { readonly tokens: Tokens }
  _getExpansion(name: string): { readonly tokens: Tokens } | null | undefined
  consumeArgs(...values: unknown[]): readonly Tokens[]
}

/**
 * Macros can spell anything, so a formula's source does not show what it asks for: only the parser knows. The library has
 * no option for that, and shows its parser to nobody but a function of the formula.
 */
function limitParser(library: typeof Katex): void {
  const defineFunction: (definition: object) => void = Reflect.get(library, '__defineFunction')
  let isLimited = false
  defineFunction({
    type: 'internal',
    names: ['\\kivo@limit'],
    props: { numArgs: 0 },
    handler({ parser }: { parser: Parser }) {
      if (!isLimited) {
        guardParsing(Object.getPrototypeOf(parser))
        limitColumns(Object.getPrototypeOf(parser))
        limitDepth(Object.getPrototypeOf(parser))
        limitCopies(Object.getPrototypeOf(parser.gullet))
      }
      isLimited = true
      return { type: 'internal' }
    },
  })
  library.renderToString('\\kivo@limit')
}

/**
 * The library has other errors for some mistakes, such as a missing argument. It would not show these in place of the
 * formula, and an export would fail.
 */
function guardParsing(parsers: Parser): void {
  const { parse } = parsers
  parsers.parse = function () {
    if (this.gullet.lexer.input.length > MOST_CHARACTERS) refuse()
    try {
      return parse.call(this)
    } catch (error) {
      if (!katex || error instanceof katex.ParseError) throw error
      throw new katex.ParseError(errorMessage(error))
    }
  }
}

function limitColumns(parsers: Parser): void {
  const { parseArguments } = parsers
  parsers.parseArguments = function (name, ...more) {
    const parsed = parseArguments.call(this, name, ...more)
    if (!/^\\begin\{align(?:ed)?at/.test(name)) return parsed
    const digits = Array.from(parsed.args[0]?.body ?? [], ({ text }) => text)
    if (Number(digits.join('')) > MOST_COLUMNS) refuse()
    return parsed
  }
}

function limitDepth(parsers: Parser): void {
  const { parseExpression, parseSymbol } = parsers
  let depth = 0
  parsers.parseExpression = function (...values) {
    try {
      if (++depth > DEEPEST) refuse()
      return parseExpression.apply(this, values)
    } finally {
      depth -= 1
    }
  }
  parsers.parseSymbol = function () {
    const { text } = this.fetch()
    if (!text.startsWith('\\') && text.length > MOST_ACCENTS) refuse()
    return parseSymbol.call(this)
  }
}

function limitCopies(expanders: Expander): void {
  const { _getExpansion: getExpansion, consumeArg, consumeArgs } = expanders
  /** How often the macro that is being expanded uses its arguments. */
  let uses = 0
  const copy = (count: number) => {
    copiesLeft -= count
    if (copiesLeft < 0) refuse()
  }
  expanders._getExpansion = function (name) {
    const expansion = getExpansion.call(this, name)
    uses = expansion?.tokens.filter(({ text }) => text === '#').length ?? 0
    copy(expansion?.tokens.length ?? 0)
    if (CELL_MARKS.has(name)) copy(COPIES_FOR_CELL)
    return expansion
  }
  expanders.consumeArg = function (...values) {
    const argument = consumeArg.apply(this, values)
    copy(argument.tokens.length)
    return argument
  }
  expanders.consumeArgs = function (...values) {
    const args = consumeArgs.apply(this, values)
    copy(uses * Math.max(0, ...args.map(({ length }) => length)))
    return args
  }
}

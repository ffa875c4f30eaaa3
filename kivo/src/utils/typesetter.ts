import type Katex from 'katex'

let katex: typeof Katex | null = null

/** What draws formulas; null until it is loaded. A document without formulas does without it. */
export const getTypesetter = (): typeof Katex | null => katex

export async function loadTypesetter(): Promise<typeof Katex> {
  const { default: library } = await import('katex')
  if (!katex) limitParser(library)
  katex = library
  return katex
}

/** More tokens than a full page of formulas has. */
const MOST_TOKENS = 10_000
/** Tokens that macros put in the place of others, whether or not they are ever read. */
const MOST_COPIES = 200_000
/** The library sets up as many columns as the source asks for, whatever the formula holds. */
const MOST_COLUMNS = 99
/** Elements that nest some thousand deep crash the page, and each part of a formula makes several. */
const DEEPEST = 60

/** How many more tokens the macros of the current formula may copy. */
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

/** The library does not declare these two. */
interface Parser {
  readonly gullet: Expander
  parseExpression(...values: unknown[]): unknown
  parseArguments(name: string, ...more: unknown[]): { readonly args: readonly { readonly body?: Tokens }[] }
}
interface Expander {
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
  const { parseExpression } = parsers
  let depth = 0
  parsers.parseExpression = function (...values) {
    try {
      if (++depth > DEEPEST) refuse()
      return parseExpression.apply(this, values)
    } finally {
      depth -= 1
    }
  }
}

function limitCopies(expanders: Expander): void {
  const { _getExpansion: getExpansion, consumeArgs } = expanders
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
    return expansion
  }
  expanders.consumeArgs = function (...values) {
    const args = consumeArgs.apply(this, values)
    copy(uses * Math.max(0, ...args.map(({ length }) => length)))
    return args
  }
}

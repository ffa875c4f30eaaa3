import type Katex from 'katex'

let katex: typeof Katex | null = null

/** What draws formulas; null until it is loaded. A document without formulas does without it. */
export const getTypesetter = (): typeof Katex | null => katex

export async function loadTypesetter(): Promise<typeof Katex> {
  katex ??= (await import('katex')).default
  return katex
}

/** More than a page full of formula has. */
const MOST_TOKENS = 10_000
/** The library sets up as many columns as it is told to, whatever the formula holds. */
const MANY_COLUMNS = /align(?:ed)?at\*?\}(?!\s*(?:\{\s*\d{1,2}\s*\}|\d))/

/**
 * The macros with which one formula is typeset. With macros of its own a few lines can ask for hours of work; the library
 * looks up every token here, so this is where they are counted.
 */
export function limitedMacros(formula: string): Record<string, string> {
  let tokensLeft = MANY_COLUMNS.test(formula) ? 0 : MOST_TOKENS
  return new Proxy(
    {},
    {
      getOwnPropertyDescriptor(macros, name) {
        if (katex && --tokensLeft < 0) throw new katex.ParseError('The formula is too large')
        return Reflect.getOwnPropertyDescriptor(macros, name)
      },
    },
  )
}

import type Katex from 'katex'

let katex: typeof Katex | null = null

/** What draws formulas; null until it is loaded. A document without formulas does without it. */
export const getTypesetter = (): typeof Katex | null => katex

export async function loadTypesetter(): Promise<typeof Katex> {
  katex ??= (await import('katex')).default
  return katex
}

import type Prism from 'prismjs'

let prism: typeof Prism | null = null

export async function loadHighlighter(): Promise<typeof Prism> {
  if (!prism) {
    // By itself it would answer messages, and look for code in a page.
    Object.assign(globalThis, { Prism: { manual: true, disableWorkerMessageHandler: true } })
    prism = (await import('prismjs')).default
    // The modules of the grammars add to a highlighter that they look for in the global scope.
    Object.assign(globalThis, { Prism: prism })
  }
  return prism
}

/** The highlighter with the grammar of a language; null while that is not loaded. */
export function highlighterFor(language: string): { prism: typeof Prism; grammar: Prism.Grammar } | null {
  if (!prism || !Object.hasOwn(prism.languages, language)) return null
  const grammar = prism.languages[language]
  // The highlighter keeps some of its functions among the languages.
  return typeof grammar === 'object' ? { prism, grammar } : null
}

/*
 * Turns code into lines of coloured runs: Prism's tokens are walked from the outside in, and a
 * LineWriter cuts their text at line feeds. Without a loaded grammar the code passes through as
 * one string in no colour.
 */
import type Prism from 'prismjs'
import { LineWriter, type ReadLine } from './codeLines'
import { highlighterFor } from './highlighter'

type Tokens = (string | Prism.Token)[]

/** The lines of code in the colours of its language, whose grammar is loaded. */
export function readLines(code: string, language: string): ReadLine[] {
  const lines = new LineWriter()
  const write = (content: Prism.TokenStream, around: string): void => {
    if (typeof content === 'string') lines.add(content, around)
    else if (Array.isArray(content)) for (const token of content) write(token, around)
    else {
      const { type, alias = [] } = content
      write(content.content, `${around && `${around}\n`}${['token', type, alias].flat().join(' ')}`)
    }
  }
  for (const token of tokenize(code, language)) {
    // This comes before the write because holdOpen counts from the current position. If a token of
    // 12 characters has its first line feed as the fifth, that line ends at 5 of 12 and is open.
    if (typeof token !== 'string') lines.holdOpen(token.length)
    write(token, '')
  }
  return lines.end()
}

/** Some grammars do a part of their work in hooks around the reading. */
function tokenize(code: string, language: string): Tokens {
  const highlighter = highlighterFor(language)
  if (!highlighter) return [code]
  const { prism, grammar } = highlighter
  const environment: { code: string; language: string; grammar: Prism.Grammar; tokens: Tokens } = {
    code,
    language,
    grammar,
    tokens: [],
  }
  prism.hooks.run('before-tokenize', environment)
  // Hooks may have replaced the code, so it is taken from the environment again.
  environment.tokens = prism.tokenize(environment.code, grammar)
  prism.hooks.run('after-tokenize', environment)
  return environment.tokens
}

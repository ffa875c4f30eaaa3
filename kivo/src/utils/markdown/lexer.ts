/*
 * Reads a Markdown text into the library's tokens, where `#depth` tells the outermost
 * `blockTokens` call from those made for the inside of containers. The outermost one reads the
 * whole text through `#readAll`, which recovers from a block that fails. It then reads containers
 * with tabs again, and looks for alerts last, when the tokens are final. Inner calls go straight
 * to the library, under the depth limit.
 */
import { Lexer, type MarkedOptions, type Token, type TokensList } from 'marked'
import type { SyntaxOptions } from '../../config/options'
import { restoreCodeTabs, withoutTabsBehindMarkers } from './codeTabs'
import { endListItemsAtFancyMarkers, FancyListTokenizer } from './fancyLists'
import { readGithubAlerts } from './githubAlerts'
import { DEFINITION } from './referenceDefinition'

/** Blocks nested deeper than anybody writes; the library's time and stack grow with every level. */
const DEEPEST_NESTING = 100

const CONTAINERS = new Set(['list', 'blockquote', 'multilineBlockquote', 'footnote'])

class NestingError extends Error {}

/**
 * The library's lexer with the engine's syntax, made unable to fail: a block that exhausts it stays plain text, complete.
 */
export class BlockLexer extends Lexer {
  #depth = 0

  constructor(
    options: MarkedOptions,
    private readonly syntax: SyntaxOptions,
  ) {
    super({ ...options, tokenizer: syntax.fancyLists ? new FancyListTokenizer() : null })
    const { rules } = this.tokenizer
    // Copies, since the library's lexers share their table of block rules: writing `def` into it
    // would change them all.
    this.tokenizer.rules = { ...rules, block: { ...rules.block, def: DEFINITION } }
    if (syntax.fancyLists) endListItemsAtFancyMarkers(this)
  }

  override blockTokens(src: string, tokens?: Token[], lastParagraphClipped?: boolean): Token[]
  override blockTokens(src: string, tokens?: TokensList, lastParagraphClipped?: boolean): TokensList
  override blockTokens(src: string, tokens: Token[] = [], lastParagraphClipped = false): Token[] {
    // Calls for the inside of containers come with a depth from 1 on, so 100 levels pass and the
    // next one throws.
    if (this.#depth > DEEPEST_NESTING) throw new NestingError('Blocks are nested too deeply')
    if (this.#depth === 0) return this.#documentTokens(src, tokens)
    return this.#nested(() => super.blockTokens(src, tokens, lastParagraphClipped))
  }

  #documentTokens(src: string, tokens: Token[]): Token[] {
    this.#readAll(src, tokens)
    // Backwards, because one token may become several, which must not shift those still to be
    // visited.
    for (let index = tokens.length - 1; index >= 0; index--) {
      const token = tokens[index]
      if (token && CONTAINERS.has(token.type) && token.raw.includes('\t'))
        tokens.splice(index, 1, ...this.#withTabs(token))
    }
    if (this.syntax.githubAlerts) readGithubAlerts(tokens, this)
    return tokens
  }

  /** A block whose lines hold tabs, read again where their width matters. */
  #withTabs(token: Token): Token[] {
    const source = withoutTabsBehindMarkers(token.raw)
    const tokens = source === token.raw ? [token] : []
    if (source !== token.raw) this.#readAll(source, tokens)
    restoreCodeTabs(tokens, source, token.raw)
    return tokens
  }

  #readAll(src: string, tokens: Token[]): void {
    let rest = src
    while (rest) {
      const known = tokens.length
      try {
        this.#nested(() => super.blockTokens(rest, tokens))
        rest = ''
      } catch (error) {
        // A stack overflow arrives as a RangeError.
        if (!(error instanceof NestingError || error instanceof RangeError)) throw error
        // Blocks finished before the failure stay in `tokens`; skipping their source leaves `rest`
        // at the block that failed.
        for (const token of tokens.slice(known)) rest = rest.slice(token.raw.length)
        const raw = rest.slice(0, firstParagraphLength(rest))
        tokens.push({ type: 'paragraph', raw, pre: true, text: raw, tokens: this.inline(raw) })
        rest = rest.slice(raw.length)
      }
    }
  }

  #nested<T>(read: () => T): T {
    this.#depth++
    try {
      return read()
    } finally {
      // Also after a throw, so that `#readAll` goes on from the depth at which it began.
      this.#depth--
    }
  }
}

/** How far the text goes before its first blank line. */
function firstParagraphLength(src: string): number {
  // In "ab\n\ncd" the match is at 1, which gives 2. The length is at least 1 unless the text is
  // empty, so the loop in `#readAll` comes to an end.
  const lastCharacter = src.search(/[\s\S]\n[ \t]*(?:\n|$)/)
  return lastCharacter < 0 ? src.length : lastCharacter + 1
}

/*
 * Hands the library a tokenizer that takes a fenced quote whole from the start of the remaining
 * source.
 */
import type { MarkedExtension } from 'marked'
import { readInnerBlocks } from './innerBlocks'

/**
 * Ends at the first closing line that has at least one line, perhaps empty, above it.
 */
const FENCED_QUOTE = /^>>>[ \t]*\n([\s\S]*?)\n>>>[ \t]*(?=\n|$)/

/** Quotes between ">>>" lines. Where they are switched off, their source is one paragraph. */
export const multilineBlockquoteExtension = (enabled: boolean): MarkedExtension => ({
  extensions: [
    {
      name: 'multilineBlockquote',
      level: 'block',
      childTokens: ['tokens'],
      tokenizer(src) {
        const [raw, text] = (src.startsWith('>>>') && FENCED_QUOTE.exec(src)) || []
        if (raw === undefined || text === undefined) return undefined
        // Even when switched off it has to match, or the library would read ">>>" as three nested
        // quotes.
        return enabled
          ? { type: 'multilineBlockquote', raw, text, tokens: readInnerBlocks(this.lexer, text) }
          : { type: 'paragraph', raw, pre: true, text: raw, tokens: this.lexer.inline(raw) }
      },
    },
  ],
})

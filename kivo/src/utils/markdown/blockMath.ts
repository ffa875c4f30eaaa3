/*
 * Teaches marked to read a fenced formula as a single block token.
 */
import type { MarkedExtension } from 'marked'
import { startBelow } from './innerBlocks'

/**
 * The backreference demands the same marker at both ends, and two line feeds must lie between
 * them, so "$$" directly below "$$" doesn't match.
 */
const MATH_BLOCK = /^ {0,3}(\$\$?)\n([\s\S]*?)\n {0,3}\1[ \t]*(?:\n|$)/

/** Formulas between lines of "$$" or "$". */
export const blockMath: MarkedExtension = {
  extensions: [
    {
      name: 'multiplemath',
      level: 'block',
      start: startBelow(/ {0,3}\$\$?(?:\n|$)/),
      tokenizer(src) {
        const [raw, marker, body = ''] = MATH_BLOCK.exec(src) ?? []
        if (raw === undefined) return undefined
        return { type: 'multiplemath', raw, text: body.trim(), displayMode: marker === '$$', mathStyle: '' }
      },
    },
  ],
}

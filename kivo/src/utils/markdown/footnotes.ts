import type { MarkedExtension, Tokens } from 'marked'
import { indentationWidth, removeIndent } from '../indentation'
import { isBlank } from './blanks'
import { readInnerBlocks, startBelow } from './innerBlocks'
import { continuesParagraph } from './paragraph'

const DEFINITION = /^ {0,3}\[\^([^\s^[\]]*[^\s^[\]\\])\]:/

/** The columns by which the lines of a footnote's body are indented. */
const BODY_INDENT = 4

const isIndented = (line: string) => indentationWidth(/^[ \t]*/.exec(line)?.[0] ?? '') >= BODY_INDENT

/** Whether an unindented line goes on with the paragraph above it, as in a quote or a list item. */
const isLazy = (line: string, previous: string) =>
  !isBlank(previous) && !DEFINITION.test(line) && continuesParagraph(previous) && continuesParagraph(line)

/** The lines from the definition to the last one of its body. */
function definitionLines(src: string): string[] {
  const lines: string[] = []
  for (let start = 0; start < src.length; ) {
    const end = src.indexOf('\n', start)
    const line = src.slice(start, end < 0 ? src.length : end)
    const previous = lines.at(-1)
    if (previous !== undefined && !isBlank(line) && !isIndented(line) && !isLazy(line, previous)) break
    lines.push(line)
    if (end < 0) break
    start = end + 1
  }
  while (isBlank(lines.at(-1) ?? '-')) lines.pop()
  return lines
}

/** Definitions, "[^id]: text", whose further lines are indented by four columns. They don't nest. */
export function footnoteExtension(): MarkedExtension {
  let isInFootnote = false
  const startOfDefinition = startBelow(DEFINITION)

  function readBody(read: () => Tokens.Generic['tokens']) {
    isInFootnote = true
    try {
      return read()
    } finally {
      isInFootnote = false
    }
  }

  return {
    extensions: [
      {
        name: 'footnote',
        level: 'block',
        childTokens: ['tokens'],
        start: (src) => (isInFootnote ? undefined : startOfDefinition(src)),
        tokenizer(src) {
          const [marker, identifier] = (!isInFootnote && DEFINITION.exec(src)) || []
          if (marker === undefined) return undefined
          const lines = definitionLines(src)
          const text = lines
            .map((line, index) =>
              index === 0 ? line.slice(marker.length).trimStart() : removeIndent(line, BODY_INDENT),
            )
            .join('\n')
            .replace(/^(?:[ \t]*\n)+/, '')
          const tokens = readBody(() => readInnerBlocks(this.lexer, text))
          return { type: 'footnote', raw: lines.join('\n'), identifier, text, tokens }
        },
      },
    ],
  }
}

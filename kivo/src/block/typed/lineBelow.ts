import type { SyntaxOptions } from '../../config/syntaxOptions'
import { BlockLexer } from '../../utils/markdown/blockLexer'
import type { BlockToken } from '../../utils/markdown/tokens'

/** A quote or an item that holds a text, and so may go on in the line below that. */
export interface OpenBlock {
  /** ">", or the marker of the item. */
  readonly mark: string
  /** The blanks between what the block stands in and its mark. */
  readonly indent: number
  /** The blanks behind the mark. */
  readonly gap: number
}

/** How far in a line stands below open blocks. */
export interface Level {
  /** How many of them hold it. */
  readonly depth: number
  /** Whether it is the next item of a list: that of the open item inside of `depth` others. */
  readonly isNext: boolean
}

/** Where a new block has come to stand. */
export interface LinePlace extends Level {
  readonly type: BlockToken['type']
  /** The column at which a text begins that stands directly in there. */
  readonly column: number
}

/** Stands for the text of a line. */
export const WORD = 'x'
export const QUOTE = '>'

/**
 * Where a line stands that is written below the text in these blocks, the outermost first. Null when it goes on with that
 * text. Of the document, the reader sees only these blocks: how long their lists are makes no difference.
 */
export function placeBelow(
  open: readonly OpenBlock[],
  lines: readonly string[],
  syntax: SyntaxOptions,
): LinePlace | null {
  const margins = marginsOf(open)
  const source = [...linesOf(open, margins), ...lines].join('\n')
  let tokens: readonly BlockToken[] = new BlockLexer(source, syntax).tokens()
  for (const depth of open.keys()) {
    const column = margins[depth]?.length ?? 0
    // Behind its marker, each item has a text of its own.
    const place = open[depth - 1] && open[depth - 1]?.mark !== QUOTE ? 1 : 0
    const last = tokens.at(-1)
    if (!last) return null
    if (tokens.length > place + 1) return { depth, isNext: false, type: last.type, column }
    if (last.type === 'list') {
      if (last.items.length > 1) return { depth, isNext: true, type: last.type, column }
      tokens = last.items[0]?.tokens ?? []
    } else if (last.type === 'blockquote') tokens = last.tokens
    else return null
  }
  const last = tokens.length > 1 ? tokens.at(-1) : undefined
  const column = margins.at(-1)?.length ?? 0
  return last ? { depth: open.length, isNext: false, type: last.type, column } : null
}

/** What lines begin with that stand in none of the blocks, in the first, in the first two and so on. */
export function marginsOf(open: readonly OpenBlock[]): string[] {
  const margins = ['']
  for (const { mark, indent, gap } of open) {
    const marked = ' '.repeat(indent) + mark + ' '.repeat(gap)
    margins.push((margins.at(-1) ?? '') + (mark === QUOTE ? marked : ' '.repeat(marked.length)))
  }
  return margins
}

/**
 * The lines of a file that open these blocks: for each item an empty one and one with its marker, and one for a quote that
 * is the innermost.
 */
const linesOf = (open: readonly OpenBlock[], margins: readonly string[]): string[] =>
  open.flatMap(({ mark, indent, gap }, depth) => {
    const isLast = depth === open.length - 1
    if (mark === QUOTE) return isLast ? [margins[depth + 1] + WORD] : []
    const margin = margins[depth] ?? ''
    return [margin.trimEnd(), margin + ' '.repeat(indent) + mark + ' '.repeat(gap) + WORD]
  })

/*
 * Turns table cells with more than one simple paragraph into a single Plain block. A cell's blocks
 * become lines of inline elements, recursively for lists, quotes and nested tables. Line breaks
 * then join these lines.
 */
import { type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { mapCells } from './cells'
import { linesOf } from './tablesApart'
import { mapLists } from './tree'

const LINE_BREAK: Element = { t: 'LineBreak' }
const text = (c: string): Element => ({ t: 'Str', c })

/** Tables of formats where a cell holds a text and no other block: these become lines of it. */
export const withPlainCells = (blocks: readonly Element[]): readonly Element[] =>
  mapLists(blocks, (list) =>
    list.map((block) => (block.t === 'Table' ? { t: 'Table', c: mapCells(block.c, asText) } : block)),
  )

function asText(blocks: readonly Element[]): readonly Element[] {
  const [first, ...more] = blocks
  // An empty cell or a lone paragraph already fits and is returned unchanged, so a Para stays a
  // Para.
  if (!first || (more.length === 0 && (first.t === 'Plain' || first.t === 'Para'))) return blocks
  return [{ t: 'Plain', c: joined(linesIn(blocks)) }]
}

const joined = (lines: readonly (readonly Element[])[]): readonly Element[] =>
  lines.flatMap((line, index) => (index > 0 ? [LINE_BREAK, ...line] : line))

function linesIn(blocks: readonly Element[]): (readonly Element[])[] {
  return blocks.flatMap((block): (readonly Element[])[] => {
    switch (block.t) {
      case 'Plain':
      case 'Para':
        return [block.c]
      case 'Header': {
        const [, [id], words] = block.c
        // The empty Span carries the heading's id, so that links to it keep a target once the
        // Header is gone.
        const place: readonly Element[] = id ? [{ t: 'Span', c: [[id, [], []], []] }] : []
        return [[...place, { t: 'Strong', c: words }]]
      }
      case 'CodeBlock':
        return block.c[1]
          .split('\n')
          .flatMap((line) => (line.trim() ? [[{ t: 'Code', c: [NO_ATTRIBUTES, line] }]] : []))
      case 'BulletList':
        return block.c.flatMap((item) => marked('•', item))
      case 'OrderedList': {
        const [[start], items] = block.c
        // With a start of 3, the second item is marked "4.".
        return items.flatMap((item, index) => marked(`${start + index}.`, item))
      }
      case 'BlockQuote':
        return linesIn(block.c)
      case 'Div':
        return linesIn(block.c[1])
      case 'Table':
        return linesIn(linesOf(block.c))
      default:
        return []
    }
  })
}

/**
 * Only an item's first line gets the mark, and an item without lines still yields its mark.
 */
function marked(mark: string, item: readonly Element[]): (readonly Element[])[] {
  const [first = [], ...more] = linesIn(item)
  return [[text(mark), { t: 'Space' }, ...first], ...more]
}

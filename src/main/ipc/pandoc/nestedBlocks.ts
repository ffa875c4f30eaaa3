import type { Element } from '#common/pandocTree'
import { withPlainCells } from './plainCells'
import { withPlainNotes, withTablesApart } from './tablesApart'
import { type DocumentTree, mapInside, mapLists } from './tree'

type Rewrite = (list: readonly Element[]) => readonly Element[]

const inside = (blocks: readonly Element[], rewrite: Rewrite): readonly Element[] =>
  blocks.map((block) => mapInside(block, rewrite))

/** Some formats know fewer blocks inside of others than at the top: how a document is rewritten for them. */
const REWRITES: Readonly<Record<string, Rewrite>> = {
  // Directly below a line, a block would be text, and a rule between sections makes the file unreadable.
  rst: (blocks) =>
    inside(blocks, (list) =>
      withParagraphs(list.filter(({ t }) => t !== 'HorizontalRule')).flatMap((block, index, all) =>
        block.t === 'BlockQuote' && all[index - 1]?.t === 'Header' ? [REMARK, block] : block,
      ),
    ),
  // At the end of a quote, a small heading has nothing to stand before, and is left out.
  latex: (blocks) => inside(withPlainNotes(blocks), (list) => list.map(asBoldLine)),
  // Only a line that begins with its stars is a heading, and the first end of a quote ends all of them.
  org: (blocks) =>
    mapLists(
      inside(withPlainCells(blocks), (list) => list.map(asBoldLine)),
      (list) => list.map(withoutInnerQuotes),
    ),
  odt: withTablesApart,
  rtf: withPlainNotes,
  // There the items are HTML, and marks mean something only behind an empty line.
  textile: (blocks) =>
    inside(withPlainCells(blocks), (list) =>
      withParagraphs(list).flatMap((block) =>
        block.t === 'BlockQuote'
          ? [QUOTE_TAG, ...block.c, QUOTE_END]
          : isMarked(block)
            ? [GAP, block, GAP]
            : block,
      ),
    ),
}

/** Headings are directives there, which take an indented text behind them for their own. */
const REMARK: Element = { t: 'RawBlock', c: ['rst', ''] }
const GAP: Element = { t: 'RawBlock', c: ['textile', ''] }
/** Pandoc writes the mark of a quote there, and HTML behind it. */
const QUOTE_TAG: Element = { t: 'RawBlock', c: ['textile', '<blockquote>'] }
const QUOTE_END: Element = { t: 'RawBlock', c: ['textile', '</blockquote>'] }

const isMarked = ({ t }: Element): boolean => t === 'CodeBlock' || t === 'Table' || t === 'Header'

/** A document whose blocks are still read as such where they stand inside of others. */
export function withReadableNesting(document: DocumentTree, target: string): DocumentTree {
  const rewrite = REWRITES[target]
  return rewrite ? { ...document, blocks: rewrite(document.blocks) } : document
}

/** The text of an item is a mere line, unless another block than a list follows it. */
function withParagraphs(list: readonly Element[]): readonly Element[] {
  return list.map((block, index) => {
    const next = list[index + 1]?.t
    const isLine = next === undefined || next === 'BulletList' || next === 'OrderedList'
    return block.t === 'Plain' && !isLine ? { t: 'Para', c: block.c } : block
  })
}

function asBoldLine(block: Element): Element {
  if (block.t !== 'Header') return block
  const [, [id], text] = block.c
  const anchor: readonly Element[] = id ? [{ t: 'Span', c: [[id, [], []], []] }] : []
  return { t: 'Para', c: [...anchor, { t: 'Strong', c: text }] }
}

function withoutInnerQuotes(block: Element): Element {
  if (block.t !== 'BlockQuote') return block
  const unwrap = (list: readonly Element[]) =>
    list.flatMap((inner) => (inner.t === 'BlockQuote' ? inner.c : inner))
  return { t: 'BlockQuote', c: mapLists(block.c, unwrap) }
}

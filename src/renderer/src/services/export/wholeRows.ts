import { type BlockState, ExportMarkdown, MarkdownToState } from 'kivo'

type Syntax = ConstructorParameters<typeof MarkdownToState>[0] &
  ConstructorParameters<typeof ExportMarkdown>[0]

/**
 * A document for pandoc, which drops what a row has beyond the columns of its table. The editor shows that in the last cell,
 * and writes it as text of that cell.
 */
export function withWholeRows(markdown: string, syntax: Syntax): string {
  const blocks = new MarkdownToState(syntax).generate(markdown)
  return blocks.some(hasPipeInCell) ? new ExportMarkdown(syntax).generate(blocks) : markdown
}

function hasPipeInCell(block: BlockState): boolean {
  if (block.name === 'table')
    return block.children.some((row) => row.children.some(({ text }) => text.includes('|')))
  return 'children' in block && block.children.some(hasPipeInCell)
}

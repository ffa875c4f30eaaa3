import { HTML_TAGS, VOID_HTML_TAGS } from '../../config/htmlTags'
import type { KivoOptions } from '../../config/options'
import type { Path } from '../../engine'
import { type BlockState, emptyStates, type TableCellState } from '../../state/blockState'
import { drawnByFence } from '../../state/diagramState'
import { MarkdownToState } from '../../state/markdownToState'
import { parseFenceLine } from '../../utils/fence'
import { columnsOf, tableCells } from '../../utils/markdown/tables'
import { openMarkBehind } from '../../utils/markdown/verbatimBlocks'

/** A block that Enter makes of the line that opens it, and where the caret goes in it. */
interface OpenedBlock {
  readonly state: BlockState
  readonly path: Path
  readonly offset?: number
}

/** A bar at the start, and two more that are not escaped. */
const TABLE_ROW = /^\|(?:\\[^\n]|[^\\|\n])*\|(?:\\[^\n]|[^\\|\n])*\|/
const HTML_TAG = /^<([a-z\d-]+)(?=[\s>])[^<>]*>$/i

/** The block that a paragraph with the caret at a place opens; null when it is plain text. */
export function blockOnEnter(
  text: string,
  options: Pick<KivoOptions, 'texMathDollars' | 'texMathGfm' | 'multilineBlockquote'>,
  caret = 0,
): OpenedBlock | null {
  if (options.multilineBlockquote && /^>>>[ \t]*$/.test(text))
    return {
      state: { ...emptyStates['block-quote'], meta: { style: 'fenced' } },
      path: ['children', 0, 'text'],
    }
  const formula = options.texMathDollars ? mathBlock(text, caret) : null
  return formula ?? codeBlock(text, options, caret) ?? table(text) ?? htmlBlock(text)
}

/**
 * The block that the last line of a text opens when others stand above it. There, a tag is text, and "$$" may end a
 * formula.
 */
export function blockInLastLine(
  text: string,
  options: Parameters<typeof blockOnEnter>[1],
): OpenedBlock | null {
  const start = text.lastIndexOf('\n') + 1
  const opened = start > 0 ? blockOnEnter(text.slice(start), options) : null
  const name = opened?.state.name
  return name === 'html-block' || (name === 'math-block' && text.indexOf('$$') < start) ? null : opened
}

const OF_LINES: ReadonlySet<BlockState['name']> = new Set(['table', 'code-block', 'diagram', 'math-block'])

/** Whether a text ends in a formula of several lines that is still to be closed. */
export function beginsFormula(text: string): boolean {
  return text.includes('\\begin{', text.lastIndexOf('$$')) && openMarkBehind(text) === '$$'
}

/** Whether a text ends in a table, code or the like that its author has typed to the end, with line breaks. */
export function endsInWholeBlock(text: string, options: KivoOptions): boolean {
  if (!/\n[^\n]*(?:\||`{3}|~{3})/.test(text)) return false
  const [above, below] = new MarkdownToState(options).generate(`${text}\n\nx`).slice(-2)
  return above !== undefined && OF_LINES.has(above.name) && below?.name === 'paragraph'
}

/** The first line of a formula may stand behind the mark, with others in its words. */
function mathBlock(text: string, caret: number): OpenedBlock | null {
  const [, line] = /^\$\$[ \t]*((?:[^$\n]|\$[^$\n]+\$)*)$/.exec(text) ?? []
  if (line === undefined || (line && caret < text.length)) return null
  const body = line && `${line}\n`
  return { state: { ...emptyStates['math-block'], text: body }, path: ['text'], offset: body.length }
}

/** Lines below the fence are its code. Behind the last one, its author goes on with another. */
function codeBlock(
  text: string,
  options: Pick<KivoOptions, 'texMathGfm'>,
  caret: number,
): OpenedBlock | null {
  const [firstLine = ''] = text.split('\n', 1)
  const fence = parseFenceLine(firstLine)
  if (!fence) return null
  const { fenceChar, fenceLength } = fence
  const info = fence.info.trim()
  const lines = text.slice(firstLine.length + 1)
  const body = lines && caret === text.length ? `${lines}\n` : lines
  const meta = { type: 'fenced', lang: info, ...(fenceLength > 3 && { fenceLength }), fenceChar } as const
  const state = drawnByFence(info, body, options) ?? { name: 'code-block', meta, text: body }
  return { state, path: ['text'], offset: body === lines ? 0 : body.length }
}

function table(text: string): OpenedBlock | null {
  if (text.includes('\n') || !TABLE_ROW.test(text)) return null
  const header = tableCells(text, columnsOf(text)).map((cell) => cell.text)
  const row = (texts: readonly string[]) => ({
    name: 'table.row' as const,
    children: texts.map(
      (cell): TableCellState => ({ name: 'table.cell', meta: { align: 'none' }, text: cell }),
    ),
  })
  return {
    state: { name: 'table', children: [row(header), row(header.map(() => ''))] },
    path: ['children', 1, 'children', 0, 'text'],
  }
}

function htmlBlock(text: string): OpenedBlock | null {
  const closing = closingOf(text)
  if (!closing) return null
  return {
    state: { name: 'html-block', text: `${text}\n\n${closing}` },
    path: ['text'],
    offset: text.length + 1,
  }
}

/** What ends the element or the comment that a text begins. */
function closingOf(text: string): string | null {
  if (text.startsWith('<!--') && !text.includes('-->')) return '-->'
  const tag = HTML_TAG.exec(text)?.[1]
  return tag && HTML_TAGS.has(tag) && !VOID_HTML_TAGS.has(tag) ? `</${tag}>` : null
}

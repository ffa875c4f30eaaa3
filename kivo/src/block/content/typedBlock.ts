import { HEADING_LEVELS } from '../../config/blockKinds'
import type { KivoOptions } from '../../config/options'
import { withoutBreakMark } from '../../inline/oneLine'
import type { BlockState } from '../../state/blockState'
import { listState } from '../../state/listTokenToState'
import { CODE_INDENT } from '../../utils/indentation'
import { BlockLexer } from '../../utils/markdown/blockLexer'
import type { BlockToken } from '../../utils/markdown/tokens'
import { lineBounds } from '../../utils/range'

/** The box that makes a task of a list item, with what is between its brackets. No file keeps empty lines before it. */
export const TASK_MARKER = /^(?:[ \t]*\n)* {0,3}\[([x ])\] {1,4}/i

/** The block that a line of a text begins, with the lines around it. */
export interface TypedBlock {
  readonly state: BlockState
  readonly before: string
  readonly after: string
  /** Where the block's own text begins in the whole. */
  readonly start: number
}

/** Whose text it is, and whether that stands directly in an item. */
interface Place {
  readonly host: BlockState
  readonly isInItem: boolean
}

/** The next word of a line. What holds a text begins with that: "-" and ">" may still become something else. */
const WORD = 'x'
const MARK = /^ *(?:> *|\S+ {1,4})/
/** Fewer marks below a text may still become a list. */
const UNDERLINE = /[-=]{3}/

/**
 * The block that a line of a text is read as while it is written. Fences, tables, HTML and the like come at Enter, or when the
 * text is left. Null for text.
 */
export function typedBlock(
  text: string,
  place: number,
  { host, isInItem }: Place,
  options: KivoOptions,
): TypedBlock | null {
  const [start, end] = lineBounds(text, place)
  const line = text.slice(start, end)
  const read = (source: string): BlockToken | undefined => new BlockLexer(source, options).tokens().at(-1)
  const above = start > 0 ? withoutBreakMark(text.slice(0, start - 1)) : ''
  const around = { before: above, after: text.slice(end + 1), start }

  const isBelowText = start > 0 && text.slice(...lineBounds(text, start - 1)).trim() !== ''
  const underlined = isBelowText && UNDERLINE.test(line) ? read(`${WORD}\n${line}`) : undefined
  if (underlined?.type === 'heading') {
    const meta = { level: underlined.depth === 1 ? 1 : 2 } as const
    const state = {
      name: 'setext-heading',
      meta,
      syntax: { underline: line },
      text: text.slice(0, start - 1),
    } as const
    return { ...around, state, before: '', start: 0 }
  }

  const box = isInItem && host.name === 'paragraph' ? TASK_MARKER.exec(text)?.[0] : undefined
  if (box)
    return {
      ...around,
      state: { name: 'task-list-item', meta: { checked: false }, children: [] },
      start: box.length,
    }

  const held = read(line + WORD)
  const textStart = start + (MARK.exec(line)?.[0].length ?? 0)
  const rest = text.slice(textStart)
  // In an item or below a text, a word or a number in parentheses is rarely meant as a marker.
  const isMarker =
    held?.type === 'list' && (!held.delimiter || (start === 0 && (!isInItem || held.start === 1)))
  if (held?.type === 'list' && isMarker) {
    const loose = options.preferLooseListItem
    const items = held.items.map(({ orderMarker: _, ...item }) => item)
    const state = listState({ ...held, loose, items }, () => [{ name: 'paragraph', text: rest }])
    return { state, before: above.trim(), after: '', start: textStart }
  }
  if (held?.type === 'blockquote' && !(options.multilineBlockquote ? /^ *>+$/ : /^ *>$/).test(line)) {
    const state = { name: 'block-quote', children: [quoted(rest, host, options)] } as const
    return { state, before: above, after: '', start: textStart }
  }
  if (held?.type === 'code' && held.codeBlockStyle === 'indented' && start === 0) return indentedCode(text)

  const marked = read(line)
  const own = around.after ? withoutBreakMark(line) : line
  if (marked?.type === 'hr') return { ...around, state: { name: 'thematic-break', text: own } }
  if (marked?.type !== 'heading') return null
  const meta = { level: HEADING_LEVELS[marked.depth - 1] ?? 6 }
  return { ...around, state: { name: 'atx-heading', meta, text: own } }
}

/** A heading stays one in a quote. */
function quoted(text: string, host: BlockState, options: KivoOptions): BlockState {
  if (host.name === 'setext-heading') return { ...host, text }
  const child =
    host.name === 'atx-heading' ? typedBlock(text, 0, { host, isInItem: false }, options)?.state : undefined
  return child?.name === 'atx-heading' ? child : { name: 'paragraph', text }
}

/** The first lines of a text, as far as they begin with the margin of code. */
function indentedCode(text: string): TypedBlock {
  const margin = ' '.repeat(CODE_INDENT)
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !line.startsWith(margin))
  const code = end < 0 ? lines : lines.slice(0, end)
  return {
    state: {
      name: 'code-block',
      meta: { type: 'indented', lang: '' },
      text: code.map((line) => line.slice(CODE_INDENT)).join('\n'),
    },
    before: '',
    after: end < 0 ? '' : lines.slice(end).join('\n'),
    start: CODE_INDENT,
  }
}

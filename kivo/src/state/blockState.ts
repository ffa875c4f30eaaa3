import {
  type CellAlignment,
  type DiagramType,
  type FrontMatterMeta,
  frontMatterMeta,
  type GithubAlertMeta,
  type HeadingLevel,
} from '../config/blockKinds'
import type { ListDelimiter, ListStyle } from '../utils/listMarker'

/**
 * A document is a list of these records, one a block. They are plain JSON without undefined fields and are never written
 * to: an edit makes new records along its path and keeps all others, so whatever is derived from a record can be cached
 * by its identity.
 */
export type BlockState =
  | ParagraphState
  | AtxHeadingState
  | SetextHeadingState
  | ThematicBreakState
  | CodeBlockState
  | HtmlBlockState
  | MathBlockState
  | DiagramState
  | FrontMatterState
  | BlockQuoteState
  | GithubAlertState
  | AnyListState
  | AnyListItemState
  | TableState
  | TableRowState
  | TableCellState
  | FootnoteState

export type BlockStateName = BlockState['name']

/** The record of the block with this name. */
export type StateOf<Name extends BlockStateName> = Extract<BlockState, { readonly name: Name }>

export interface ParagraphState {
  readonly name: 'paragraph'
  /** Inline Markdown; soft line breaks are "\n". */
  readonly text: string
  /** Of a text or link definition that stands right below a link definition, without a blank line. */
  readonly meta?: { readonly adjacent: true }
}

export interface AtxHeadingState {
  readonly name: 'atx-heading'
  readonly meta: { readonly level: HeadingLevel }
  /** The whole line as written, with its indentation and both runs of "#". */
  readonly text: string
}

export interface SetextHeadingState {
  readonly name: 'setext-heading'
  readonly meta: { readonly level: 1 | 2 }
  /** The lines above the underline. */
  readonly text: string
  /** The underline exactly as written. */
  readonly syntax: { readonly underline: string }
}

export interface ThematicBreakState {
  readonly name: 'thematic-break'
  /** The rule as written. */
  readonly text: string
}

export type CodeBlockMeta =
  | {
      readonly type: 'fenced'
      /** The whole info string. */
      readonly lang: string
      readonly fenceChar: '`' | '~'
      /** Present only when the fence was longer than three characters. */
      readonly fenceLength?: number
    }
  | { readonly type: 'indented' | 'conflict'; readonly lang: '' }

export interface CodeBlockState {
  readonly name: 'code-block'
  readonly meta: CodeBlockMeta
  readonly text: string
}

export interface HtmlBlockState {
  readonly name: 'html-block'
  readonly text: string
}

export interface MathBlockState {
  readonly name: 'math-block'
  /** Written between "$$" lines, or as a fence named "math". */
  readonly meta: { readonly mathStyle: '' | 'gfm' }
  readonly text: string
}

export interface DiagramState {
  readonly name: 'diagram'
  readonly meta: {
    readonly type: DiagramType
    readonly lang: 'json' | 'yaml'
    /** What stood after the type on the fence line. */
    readonly meta?: string
  }
  readonly text: string
}

export interface FrontMatterState {
  readonly name: 'frontmatter'
  readonly meta: FrontMatterMeta
  readonly text: string
}

export interface BlockQuoteState {
  readonly name: 'block-quote'
  /** Present for a quote between ">>>" lines. */
  readonly meta?: { readonly style: 'fenced' }
  readonly children: readonly BlockState[]
}

export interface GithubAlertState {
  readonly name: 'github-alert'
  readonly meta: GithubAlertMeta
  readonly children: readonly BlockState[]
}

export interface BulletListMeta {
  readonly marker: '-' | '*' | '+'
  /** Whether blank lines separate the items. */
  readonly loose: boolean
}

export interface OrderListMeta {
  /** The number of the first item. */
  readonly start: number
  readonly loose: boolean
  readonly delimiter: ListDelimiter
  /** Absent for decimal numbers. */
  readonly style?: Exclude<ListStyle, 'decimal'>
  /** The items' markers as written, when every item has one. */
  readonly sourceMarkers?: readonly string[]
}

export type TaskListMeta = BulletListMeta | ({ readonly ordered: true } & OrderListMeta)

export interface BulletListState {
  readonly name: 'bullet-list'
  readonly meta: BulletListMeta
  readonly children: readonly ListItemState[]
}

export interface OrderListState {
  readonly name: 'order-list'
  readonly meta: OrderListMeta
  readonly children: readonly ListItemState[]
}

export interface TaskListState {
  readonly name: 'task-list'
  readonly meta: TaskListMeta
  readonly children: readonly TaskListItemState[]
}

export type AnyListState = BulletListState | OrderListState | TaskListState

export interface ListItemState {
  readonly name: 'list-item'
  /** The marker as written, of items read from an ordered list. */
  readonly meta?: { readonly orderMarker: string }
  readonly children: readonly BlockState[]
}

export interface TaskListItemState {
  readonly name: 'task-list-item'
  readonly meta: { readonly checked: boolean; readonly orderMarker?: string }
  readonly children: readonly BlockState[]
}

export type AnyListItemState = ListItemState | TaskListItemState

export interface TableCellState {
  readonly name: 'table.cell'
  readonly meta: { readonly align: CellAlignment }
  readonly text: string
}

export interface TableRowState {
  readonly name: 'table.row'
  readonly children: readonly TableCellState[]
}

export interface TableState {
  readonly name: 'table'
  /** The first row is the header. */
  readonly children: readonly TableRowState[]
}

export interface FootnoteState {
  readonly name: 'footnote'
  readonly meta: { readonly identifier: string }
  readonly children: readonly BlockState[]
}

export const isParagraphState = (state: BlockState): state is ParagraphState => state.name === 'paragraph'

export const isAtxHeadingState = (state: BlockState): state is AtxHeadingState => state.name === 'atx-heading'

export const isSetextHeadingState = (state: BlockState): state is SetextHeadingState =>
  state.name === 'setext-heading'

export type HeadingState = AtxHeadingState | SetextHeadingState

export const isHeadingState = (state: BlockState | undefined): state is HeadingState =>
  state !== undefined && (isAtxHeadingState(state) || isSetextHeadingState(state))

export const isAnyListState = (state: BlockState): state is AnyListState =>
  state.name === 'bullet-list' || state.name === 'order-list' || state.name === 'task-list'

/** The nested blocks of a record; none for blocks that hold text. */
export const childrenOf = (state: BlockState): readonly BlockState[] =>
  'children' in state ? state.children : []

/** Whether two records of one kind differ in nothing but what they hold. */
export const equalProperties = (a: BlockState, b: BlockState): boolean =>
  JSON.stringify(propertiesOf(a)) === JSON.stringify(propertiesOf(b))

const propertiesOf = (state: BlockState): unknown[] => [
  'meta' in state ? state.meta : null,
  'syntax' in state ? state.syntax : null,
]

/** Two lists are of one kind in Markdown when their keys are equal. */
export function markdownListMarker({ meta }: AnyListState): string {
  return 'delimiter' in meta ? `ordered:${meta.style ?? 'decimal'}${meta.delimiter}` : `bullet:${meta.marker}`
}

const emptyParagraph: ParagraphState = { name: 'paragraph', text: '' }
const emptyCell: TableCellState = { name: 'table.cell', meta: { align: 'none' }, text: '' }
const emptyRow: TableRowState = { name: 'table.row', children: [emptyCell, emptyCell] }

/** What a newly inserted block holds, by its name. */
export const emptyStates = {
  paragraph: emptyParagraph,
  'thematic-break': { name: 'thematic-break', text: '---' },
  frontmatter: { name: 'frontmatter', text: '', meta: frontMatterMeta('-') },
  'atx-heading': { name: 'atx-heading', meta: { level: 1 }, text: '# ' },
  table: { name: 'table', children: [emptyRow, emptyRow] },
  'math-block': { name: 'math-block', text: '', meta: { mathStyle: '' } },
  'html-block': { name: 'html-block', text: '<div>\n\n</div>' },
  'code-block': { name: 'code-block', meta: { type: 'fenced', lang: '', fenceChar: '`' }, text: '' },
  'block-quote': { name: 'block-quote', children: [emptyParagraph] },
  'order-list': {
    name: 'order-list',
    meta: { start: 1, loose: true, delimiter: '.' },
    children: [{ name: 'list-item', children: [emptyParagraph] }],
  },
  'bullet-list': {
    name: 'bullet-list',
    meta: { marker: '-', loose: false },
    children: [{ name: 'list-item', children: [emptyParagraph] }],
  },
  'task-list': {
    name: 'task-list',
    meta: { marker: '-', loose: false },
    children: [{ name: 'task-list-item', meta: { checked: false }, children: [emptyParagraph] }],
  },
  diagram: { name: 'diagram', text: '', meta: { lang: 'yaml', type: 'mermaid' } },
} as const satisfies { readonly [Name in BlockStateName]?: StateOf<Name> }

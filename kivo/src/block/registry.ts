/*
 * Ties the block names that records carry to the classes that implement them and hands those
 * classes to `register`. The table's type demands an entry for every `BlockStateName`, and a class
 * whose own `blockName` equals its key, so a forgotten or misplaced class fails type checking.
 * `ScrollPage` has no entry: `scrollpage` is not a name that records carry, and the page is built
 * through its own `create`.
 */
import type { BlockStateName } from '../state/blockState'
import type { BlockClass } from './base/block'
import { register } from './base/blockTypes'
import { AtxHeading } from './commonMark/atxHeading'
import { BlockQuote } from './commonMark/blockQuote'
import { BulletList } from './commonMark/bulletList'
import { CodeBlock } from './commonMark/codeBlock/codeBlock'
import { HtmlBlock } from './commonMark/htmlBlock/htmlBlock'
import { ListItem } from './commonMark/listItem'
import { OrderList } from './commonMark/orderList'
import { Paragraph } from './commonMark/paragraph'
import { SetextHeading } from './commonMark/setextHeading'
import { ThematicBreak } from './commonMark/thematicBreak'
import { DiagramBlock } from './extra/diagram/diagramBlock'
import { Footnote } from './extra/footnote'
import { Frontmatter } from './extra/frontmatter'
import { MathBlock } from './extra/math/mathBlock'
import { GithubAlert } from './gfm/githubAlert'
import { Table } from './gfm/table/table'
import { TableBodyCell } from './gfm/table/tableCell'
import { TableRow } from './gfm/table/tableRow'
import { TaskList } from './gfm/taskList'
import { TaskListItem } from './gfm/taskListItem'

/** The class of each kind of block, by the name that its records carry. */
const BLOCKS: { readonly [Name in BlockStateName]: BlockClass & { readonly blockName: Name } } = {
  paragraph: Paragraph,
  'atx-heading': AtxHeading,
  'setext-heading': SetextHeading,
  'block-quote': BlockQuote,
  'github-alert': GithubAlert,
  'thematic-break': ThematicBreak,
  'order-list': OrderList,
  'list-item': ListItem,
  'bullet-list': BulletList,
  'task-list': TaskList,
  'task-list-item': TaskListItem,
  'code-block': CodeBlock,
  table: Table,
  'table.row': TableRow,
  'table.cell': TableBodyCell,
  'html-block': HtmlBlock,
  'math-block': MathBlock,
  diagram: DiagramBlock,
  frontmatter: Frontmatter,
  footnote: Footnote,
}

/**
 * Importing this module registers nothing by itself. `createBlock` shares a module with `register`
 * and is given just a record, so this has to run before blocks are made.
 */
export function registerBlocks(): void {
  for (const block of Object.values(BLOCKS)) register(block)
}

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

const BLOCKS = [
  Paragraph,
  AtxHeading,
  SetextHeading,
  BlockQuote,
  GithubAlert,
  ThematicBreak,
  OrderList,
  ListItem,
  BulletList,
  TaskList,
  TaskListItem,
  CodeBlock,
  Table,
  TableRow,
  TableBodyCell,
  HtmlBlock,
  MathBlock,
  DiagramBlock,
  Frontmatter,
  Footnote,
]

/** Makes every kind of block known by the name its records carry. */
export function registerBlocks(): void {
  for (const block of BLOCKS) register(block)
}
